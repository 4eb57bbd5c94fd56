import * as z from 'zod'
import { addIssues, requiredText } from '@/shared/forms/schemas'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { isExplained, NOT_EXPLAINED } from '@/shared/returns/return-reasons'
import type { ReturnableSaleItem } from '../new-return-service'

/** What is broken doesn't go back on the shelf unless staff say so. */
export const usualCondition = (reason: string) =>
  reason === 'damaged' || reason === 'defective' ? reason : 'sellable'

const lineSchema = z.object({
  sold: z.custom<ReturnableSaleItem>(),
  quantity_returned: z
    .number()
    .nullable()
    .transform((quantity) => quantity ?? 1),
  condition: z.string(),
  media: z.array(z.string()),
  unit_codes: z.array(z.string()),
})

type Units = Pick<z.input<typeof lineSchema>, 'sold' | 'quantity_returned'>

/** Of a line set to 0, the customer keeps everything. */
export const isComingBack = ({ quantity_returned }: Pick<Units, 'quantity_returned'>) =>
  quantity_returned !== 0

/** Only part of a line's units comes back, and the till scanned which ones the customer has. */
export const mustChooseUnits = ({ sold, quantity_returned }: Units) =>
  sold.unit_codes.length > 0 &&
  isComingBack({ quantity_returned }) &&
  (quantity_returned ?? 1) < sold.returnable_quantity

function unitsMessage({ unit_codes, ...line }: z.output<typeof lineSchema>) {
  if (!mustChooseUnits(line)) return false
  const { sold, quantity_returned } = line
  // Some units may have been sold without a scan.
  const least = quantity_returned - (sold.returnable_quantity - sold.unit_codes.length)
  const isComplete = unit_codes.length >= least && unit_codes.length <= quantity_returned
  return !isComplete && `Choose ${quantity_returned}, as many as come back`
}

export const returnSchema = z
  .object({
    return_type: z.string(),
    reason_code: requiredText('Select a reason'),
    reason_description: z.string(),
    notes: z.string(),
    items: z.array(lineSchema).min(1, 'Add at least one item'),
  })
  .refine(isExplained, NOT_EXPLAINED)
  .superRefine(({ items }, context) =>
    addIssues(
      context,
      Object.fromEntries(items.map((line, index) => [`items.${index}.unit_codes`, unitsMessage(line)])),
    ),
  )

export type ReturnForm = ZodForm<z.input<typeof returnSchema>, z.output<typeof returnSchema>>
export type ReturnFormLine = z.input<typeof lineSchema>

export const lineAmount = ({ sold, quantity_returned }: ReturnFormLine) =>
  sold.unit_price * (quantity_returned ?? 1)
