import clsx from 'clsx'

/** `lines` are the amounts under the payment methods, by label. */
export function CheckoutMock({ lines }: { lines: Record<string, string> }) {
  return (
    <div className="sc-mock">
      <div className="sc-row font-semibold text-base">
        Checkout <span className="lp-mono sc-good">$142.00</span>
      </div>
      <div className="mt-4 grid grid-cols-3 gap-2">
        {['Card', 'Wallet', 'Gift card'].map((method, index) => (
          <div
            key={method}
            className={clsx(
              'sc-tile font-medium text-[13px]',
              index === 0 && 'border-(--lp-blue) bg-(--lp-blue-wash)',
            )}
          >
            <div
              className={clsx(
                'mb-4 h-1.5 w-7 rounded-full',
                index === 0 ? 'bg-(--lp-blue)' : 'bg-(--lp-line-strong)',
              )}
            />
            {method}
          </div>
        ))}
      </div>
      <div className="sc-rules my-2">
        {Object.entries(lines).map(([label, amount]) => (
          <div key={label} className="sc-row">
            <span className="sc-muted">{label}</span>
            <span className="lp-mono">{amount}</span>
          </div>
        ))}
      </div>
      <div className="lp-btn lp-btn--primary pointer-events-none w-full">Pay now · one tap</div>
    </div>
  )
}
