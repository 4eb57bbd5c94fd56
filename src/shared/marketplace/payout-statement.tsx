interface PayoutStatementProps {
  payout: { lines: { label: string; amount: number }[]; net_payout: number }
  money: (amount: number) => string
}

/** What a payout is made of, line by line. Older payouts have no lines, only their total. */
export function PayoutStatement({ payout, money }: PayoutStatementProps) {
  return (
    <table className="w-full max-w-md text-sm tabular-nums">
      <tbody>
        {payout.lines.map(({ label, amount }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two corrections may have the same reason, and rows hold no state.
          <tr key={`${index} ${label}`}>
            <th scope="row" className="py-1 pr-6 text-left font-normal text-ink-soft">
              {label}
            </th>
            <td className="whitespace-nowrap py-1 text-right">{money(amount)}</td>
          </tr>
        ))}
      </tbody>
      <tfoot>
        <tr className="border-line border-t font-medium">
          <th scope="row" className="py-1 pr-6 text-left">
            Total
          </th>
          <td className="whitespace-nowrap py-1 text-right">{money(payout.net_payout)}</td>
        </tr>
      </tfoot>
    </table>
  )
}
