import type { TransactionModel } from 'avatax/lib/models/TransactionModel.js'
import type { Backend } from '../backend.ts'
import { avalaraAccountOf } from './account.ts'
import { MANUAL_TAX, type TaxDocument, taxAnswerOf } from './tax-document.ts'

/** Idempotent: a document of the same code is replaced. */
async function commit(backend: Backend, storeId: string, document: TaxDocument) {
  const account = await avalaraAccountOf(backend, storeId)
  if (!account) return MANUAL_TAX
  const createTransactionModel = { ...document, commit: true }
  return taxAnswerOf(
    await account.post<TransactionModel>('transactions/createoradjust', { createTransactionModel }),
  )
}

/** Records a sale with the tax that was charged. */
export async function recordSale(backend: Backend, storeId: string, saleId: string): Promise<void> {
  const [sale] = await backend.database.query<{ document: TaxDocument; tax: number }>(
    `select d.document, s.tax_amount::float8 as tax
     from app.tax_documents d join sales s on s.id = d.sale_id where s.id = $1 and s.store_id = $2`,
    [saleId, storeId],
  )
  if (!sale) return
  await commit(backend, storeId, {
    ...sale.document,
    type: 'SalesInvoice',
    code: `pos:${saleId}`,
    taxOverride: { type: 'TaxAmount', taxAmount: sale.tax, reason: 'Charged as quoted' },
  })
}

interface StoredReturn {
  sale_id: string
  document: TaxDocument
  today: string
  added_tax: number
  items: { product: string; quantity: number; amount: number }[]
}

const RETURN = `
select d.sale_id, d.document, (now() at time zone app.store_time_zone(s.id))::date::text as today,
  sum(i.added_tax)::float8 as added_tax,
  json_agg(json_build_object('product', v.product_id, 'quantity', greatest(1, i.quantity_returned), 'amount', i.return_amount - i.added_tax)) as items
from returns r join stores s on s.id = r.store_id
join app.tax_documents d on d.sale_id = (app.first_purchase(r)).sale_id
join return_items i on i.return_id = r.id and i.item_status = 'approved' and i.return_amount <> 0
left join sale_items l on l.id = i.source_item_id
left join product_variants v on v.id = l.inventory_id
where r.id = $1 and r.store_id = $2 and r.status = 'processed'
group by d.sale_id, s.id`

/** Reverses the tax of a processed return, from the stored items and under its sale's address and tax codes. */
export async function recordReturn(backend: Backend, storeId: string, returnId: string) {
  const [storedReturn] = await backend.database.query<StoredReturn>(RETURN, [returnId, storeId])
  if (!storedReturn) return MANUAL_TAX
  const { discount, ...sale } = storedReturn.document
  return commit(backend, storeId, {
    ...sale,
    type: 'ReturnInvoice',
    code: `return:${returnId}`,
    referenceCode: `pos:${storedReturn.sale_id}`,
    date: storedReturn.today,
    lines: storedReturn.items.map(({ product, quantity, amount }, index) => ({
      // Goods that the customer got in an exchange are not on the sale.
      ...(sale.lines.find(({ itemCode }) => itemCode === product) ?? { ...sale.lines[0], itemCode: product }),
      number: String(index + 1),
      quantity,
      amount: -amount,
    })),
    // Where prices include the tax, Avalara works it out at the rates of the day of the sale.
    taxOverride: storedReturn.added_tax
      ? { type: 'TaxAmount', taxAmount: -storedReturn.added_tax, reason: 'Return' }
      : { type: 'TaxDate', taxDate: sale.date, reason: 'Return' },
  })
}
