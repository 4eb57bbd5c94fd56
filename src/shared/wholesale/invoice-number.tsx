/**
 * Shows the invoice number, with the order number below it unless that is null or empty.
 */
export const InvoiceNumber = ({
  invoice_number,
  po_number,
}: {
  invoice_number: string
  po_number: string | null
}) => (
  <>
    {invoice_number}
    {po_number && <p className="font-normal text-ink-soft text-xs">{`for ${po_number}`}</p>}
  </>
)
