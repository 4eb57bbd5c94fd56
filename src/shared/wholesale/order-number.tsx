/** An order's number, with the buyer's note and why it ended. */
export function OrderNumber({
  po_number,
  note,
  cancellation_reason,
}: {
  po_number: string
  note: string | null
  cancellation_reason: string | null
}) {
  return (
    <>
      {po_number}
      {[note, cancellation_reason].map(
        (text, index) =>
          text && (
            <p
              key={['note', 'reason'][index]}
              className="wrap-anywhere max-w-72 whitespace-normal font-normal text-ink-soft text-xs"
            >
              {text}
            </p>
          ),
      )}
    </>
  )
}
