/*
 * Draws a checkout that only looks interactive: the pay button is a plain `div` that ignores the
 * pointer, and the first method is always the highlighted one. Callers supply just the rows below
 * the methods.
 */
import clsx from 'clsx'

/** `lines` are the amounts under the payment methods, by label. */
export function CheckoutMock({ lines }: { lines: Record<string, string> }) {
  // The total is fixed text and isn't summed from `lines`, so other amounts leave it at $142.00.
  // Rows follow the key order of the object.
  return (
    <div className="show-mock">
      <div className="show-row font-semibold text-base">
        Checkout <span className="lp-mono show-good">$142.00</span>
      </div>
      <div className="mt-4 grid grid-cols-3 gap-2">
        {['Card', 'Wallet', 'Gift card'].map((method, index) => (
          <div
            key={method}
            className={clsx(
              'lp-tile font-medium text-[13px]',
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
      <div className="show-rules my-2">
        {Object.entries(lines).map(([label, amount]) => (
          <div key={label} className="show-row">
            <span className="show-muted">{label}</span>
            <span className="lp-mono">{amount}</span>
          </div>
        ))}
      </div>
      <div className="lp-btn lp-btn--primary pointer-events-none w-full">Pay now · one tap</div>
    </div>
  )
}
