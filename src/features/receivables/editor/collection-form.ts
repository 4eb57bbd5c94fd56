/*
 * Holds the form's values, their checks and the conversions to and from the stored collection.
 * Prices and amounts stay text while they are edited; `toFormValues` makes them from a record, and
 * `toDraft` parses them back once the checks have passed. The totals are worked out from the same
 * values, both for display and for the check that an invoice is worth more than 0.
 */
import * as z from 'zod'
import { roundToCents } from '@/foundation/money/money'
import type { CollectionDraft, CollectionWithItems } from '@/services/receivables/receivables-service'
import { taxedTotals } from '@/services/settings/taxed-totals'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { moneyText, parseMoney, parsePrice, priceText } from '@/ui/money-text'

/**
 * The price is the text as typed, and the quantity is null while its field is empty, so
 * half-finished input can be held without being changed.
 */
const lineFields = z.object({
  is_product: z.boolean(),
  variant_id: z.string(),
  description: z.string(),
  quantity: z.number().nullable(),
  unit_price: z.string(),
  image_url: z.string().nullable(),
})

const fields = z.object({
  customer_id: z.string(),
  amount: z.string(),
  description: z.string(),
  collection_type_id: z.string(),
  reference_number: z.string(),
  issue_date: z.string(),
  due_date: z.string(),
  notes: z.string(),
  tax_rate: z.number().nullable(),
  lines: z.array(lineFields),
})

export type EditableLine = z.infer<typeof lineFields>
export type CollectionFormValues = z.infer<typeof fields>
export type CollectionForm = ZodForm<CollectionFormValues, Omit<CollectionDraft, 'id'>>

export const newLine = (is_product: boolean): EditableLine => ({
  is_product,
  variant_id: '',
  description: '',
  quantity: 1,
  // A product brings its own. What is typed after a click would stand behind a "0.00".
  unit_price: is_product ? moneyText(0, 2) : '',
  image_url: null,
})

/**
 * An empty quantity or an unreadable price counts as 0, so totals can be shown while someone is
 * typing.
 */
export const lineTotal = (line: EditableLine) =>
  roundToCents((line.quantity ?? 0) * (parsePrice(line.unit_price) ?? 0))

export function invoiceTotals(
  { lines, tax_rate }: Pick<CollectionFormValues, 'lines' | 'tax_rate'>,
  isTaxIncluded = false,
) {
  // Adds lines that are already rounded, so the sum agrees with the line totals on screen. It is
  // rounded again because adding decimals can leave tiny remainders. A negative tax rate counts as
  // 0.
  const sum = roundToCents(lines.reduce((total, line) => total + lineTotal(line), 0))
  return taxedTotals(sum, Math.max(0, tax_rate ?? 0), isTaxIncluded)
}

/**
 * Collects every problem instead of stopping at the first, each with the path of the field that
 * should show it. Without lines only the plain amount and description matter, and the line checks
 * are skipped.
 */
function check(values: CollectionFormValues, context: z.RefinementCtx): void {
  const fail = (message: string, ...path: (string | number)[]) =>
    context.addIssue({ code: 'custom', message, path })
  if (!values.customer_id) fail('Customer is required', 'customer_id')
  if (!values.due_date) fail('Due date is required', 'due_date')
  if (values.lines.length === 0) {
    const amount = parseMoney(values.amount, 2)
    if (amount === null) fail('Amount is required', 'amount')
    else if (amount <= 0) fail('Amount must be greater than 0', 'amount')
    if (!values.description.trim()) fail('Description is required', 'description')
    return
  }
  for (const [index, line] of values.lines.entries()) {
    // A product line is asked for its product first, since picking one fills in the description.
    // Each field of a line gets one message at most.
    if (line.is_product && !line.variant_id) fail('Pick a product', 'lines', index, 'variant_id')
    else if (!line.description.trim()) fail('Description required', 'lines', index, 'description')
    if ((line.quantity ?? 0) <= 0) fail('Qty must be > 0', 'lines', index, 'quantity')
    else if (line.is_product && !Number.isInteger(line.quantity))
      fail('Whole units only', 'lines', index, 'quantity')
    const price = parsePrice(line.unit_price)
    // A price of 0 is allowed, for instance for a row that only carries text, as long as the whole
    // invoice comes to more than 0.
    if (price === null) fail('Invalid price', 'lines', index, 'unit_price')
    else if (price < 0) fail("Take it off another line's price", 'lines', index, 'unit_price')
  }
  if (invoiceTotals(values).total <= 0) fail('Invoice total must be greater than 0', 'amount')
}

/** The form's own words for an invoice, which follow its lines. */
const OWN_DESCRIPTION = /^(Invoice — \d+ item\(s\))?$/

/**
 * The generated description is renewed with each save: "Invoice — 2 item(s)" becomes "Invoice — 3
 * item(s)" after another line, while words of the user's own are only trimmed. For an invoice the
 * amount is just what the hidden field holds, 0 for a new one; the total isn't put in here.
 */
export const toDraft = ({ lines, ...values }: CollectionFormValues): Omit<CollectionDraft, 'id'> => ({
  ...values,
  amount: parseMoney(values.amount, 2) ?? 0,
  description:
    lines.length > 0 && OWN_DESCRIPTION.test(values.description.trim())
      ? `Invoice — ${lines.length} item(s)`
      : values.description.trim(),
  collection_type_id: values.collection_type_id || null,
  issue_date: values.issue_date || null,
  items: lines.map((line) => ({
    ...line,
    variant_id: line.variant_id || null,
    quantity: line.quantity ?? 0,
    unit_price: parsePrice(line.unit_price) ?? 0,
  })),
})

/**
 * The order matters: the checks need the typed texts, which the draft no longer has.
 */
export const collectionSchema = fields.superRefine(check).transform(toDraft)

type Taxed = Pick<CollectionWithItems, 'amount' | 'tax_rate' | 'tax_amount'>

/** The invoice's own rate. Where none was stored, the shortest one that gives the same total. */
export function taxRateOf({ amount, tax_rate, tax_amount: tax }: Taxed): number | null {
  // A stored 0 also gives null, which leaves the tax field blank.
  if (tax_rate !== null) return tax_rate || null
  const subtotal = roundToCents(amount - tax)
  if (subtotal <= 0 || tax <= 0) return null
  const exact = (tax / subtotal) * 100
  const rounded = [0, 1, 2, 3, 4].map((digits) => Number(exact.toFixed(digits)))
  // Tries whole percents first, then up to four decimals. A total of 11.59 with 1.60 tax leaves
  // 9.99, and 1.60 / 9.99 is about 16.016 %. Since 16 % of 9.99 rounds to 1.60 again, 16 is taken.
  // If none matches, the unrounded rate is.
  return rounded.find((rate) => roundToCents((subtotal * rate) / 100) === tax) ?? exact
}

/**
 * Null becomes an empty text for the fields, which `toDraft` undoes for the type, the issue date
 * and the variant. A record without an issue date opens with today's.
 */
export const toFormValues = (today: string, collection?: CollectionWithItems): CollectionFormValues => ({
  customer_id: collection?.customer_id ?? '',
  amount: collection ? moneyText(collection.amount, 2) : '',
  description: collection?.description ?? '',
  collection_type_id: collection?.collection_type_id ?? '',
  reference_number: collection?.reference_number ?? '',
  issue_date: collection?.issue_date ?? today,
  due_date: collection?.due_date ?? '',
  notes: collection?.notes ?? '',
  tax_rate: collection ? taxRateOf(collection) : null,
  lines: (collection?.line_items ?? []).map((item) => ({
    is_product: item.is_product,
    variant_id: item.variant_id ?? '',
    description: item.description,
    quantity: item.quantity,
    unit_price: priceText(item.unit_price),
    image_url: item.image_url,
  })),
})
