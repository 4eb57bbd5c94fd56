/*
 * Holds the rules of the gift card form: its starting values, the schema that checks them and
 * turns them into column values, and the merging of an edit with what is stored by then.
 * Restrictions go both ways, since restrictionFields spreads the one nested column over five form
 * fields and restrictionsOf packs them again. A usage percentage above 0 sets the number of
 * redemptions and overrides a typed one. On an edit, changesTo keeps what differs from the card as
 * opened, and mergedChanges then settles that against a fresh read.
 */
import * as z from 'zod'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import { validateDateNotPast } from '@/foundation/locale/dates'
import type { GiftCard, GiftCardUsageRestrictions } from '@/services/marketing/gift-cards-service'
import { offerDay } from '@/services/marketing/offer-day'
import { editedFields } from '@/shared/forms/edited-fields'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { moneyAmount, optionalMoneyAmount, requiredText } from '@/shared/forms/schemas'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { moneyText } from '@/ui/money-text'

/**
 * The hour may have one digit, so 9:05 passes, while 24:00 does not.
 */
const TIME = /^([01]?\d|2[0-3]):[0-5]\d$/

/** How many sales it takes to spend all of a card at that share each; null where the percentage doesn't decide it. */
export const redemptionsFor = (percentage: number | null) =>
  percentage && percentage > 0 && percentage <= 100 ? Math.ceil(100 / percentage) : null

/**
 * Testing for a digit first gives null for blank text, where parseInt would give NaN. "2.7"
 * becomes 2, and "-3" stays -3 so that the check for at least 1 can refuse it.
 */
const leadingNumber = (text: string) => (/^\s*[-+]?\d/.test(text) ? Number.parseInt(text, 10) : null)

const fields = (card?: GiftCard) =>
  z.object({
    code: requiredText('Gift card code is required'),
    value: moneyAmount('Value is required', z.number().positive('The value of a gift card must be above 0.')),
    balanceUpdateMode: z.enum(['topup', 'keep', 'replace']),
    type: z.string(),
    recipient: z
      .object({ id: z.string(), name: z.string() })
      .refine(({ name }) => name !== '', 'Recipient name is required'),
    expiry_date: z.string().superRefine((date, context) => {
      // The day is asked for at each check, not when the schema is built, so a form left open past
      // midnight is judged by the new day. The card's own date goes along as the original.
      const rules = { label: 'Expiry date', original: card?.expiry_date, today: offerDay() }
      const message = validateDateNotPast(date, rules)
      if (message) context.addIssue({ code: 'custom', message })
    }),
    status: z.string(),
    minimumPurchase: optionalMoneyAmount('Minimum purchase amount cannot be negative'),
    percentage: z
      .number()
      .nullable()
      .refine(
        (share) => share === null || (share >= 0 && share <= 100),
        'Usage percentage must be between 0 and 100',
      ),
    redemptions: z
      .string()
      .transform(leadingNumber)
      .refine((count) => count === null || count >= 1, 'Maximum redemptions must be at least 1'),
    minimumItems: z.number().min(1, 'Minimum items must be at least 1').nullable(),
    hours: z
      .object({ start: z.string(), end: z.string() })
      .refine(
        ({ start, end }) => (!start && !end) || (TIME.test(start) && TIME.test(end)),
        'Invalid time format. Use HH:MM format.',
      ),
    days: z.array(z.string()),
    categories: z.array(z.string()),
    products: z.array(z.string()),
  })

/**
 * This is the shape after the transforms, in which amounts and redemptions are no longer text.
 */
type Fields = z.output<ReturnType<typeof fields>>

type Restrictions = Pick<Fields, 'categories' | 'products' | 'hours' | 'days' | 'minimumItems'>

/**
 * Missing parts become empty lists, blank hours or null, so that form fields always have a value
 * and two sets can be compared field by field. A stored minimum of 0 counts as none.
 */
const restrictionFields = (restrictions: GiftCard['usage_restrictions'] | undefined): Restrictions => ({
  categories: restrictions?.excluded_categories ?? [],
  products: restrictions?.excluded_products ?? [],
  hours: restrictions?.time_restrictions?.allowed_hours ?? { start: '', end: '' },
  days: restrictions?.time_restrictions?.allowed_days ?? [],
  minimumItems: restrictions?.minimum_items || null,
})

/**
 * Packs the fields into the stored shape, leaving out whatever is empty.
 */
function restrictionsOf({
  categories,
  products,
  hours,
  days,
  minimumItems,
}: Restrictions): GiftCardUsageRestrictions | null {
  const restrictions: GiftCardUsageRestrictions = {}
  if (categories.length > 0) restrictions.excluded_categories = categories
  if (products.length > 0) restrictions.excluded_products = products
  // The start alone decides about the hours, since the schema lets through both times or neither.
  // Spreading an empty string or false adds no key.
  if (hours.start || days.length > 0)
    restrictions.time_restrictions = {
      ...(hours.start && { allowed_hours: hours }),
      ...(days.length > 0 && { allowed_days: days }),
    }
  if (minimumItems) restrictions.minimum_items = minimumItems
  // No restrictions at all is stored as null, not as an empty object.
  return Object.keys(restrictions).length > 0 ? restrictions : null
}

/** Pass the card when it is being edited. */
export const giftCardSchema = (card?: GiftCard) =>
  fields(card).transform((typed) => ({
    code: typed.code,
    value: typed.value,
    balanceUpdateMode: typed.balanceUpdateMode,
    type: typed.type,
    issued_to: typed.recipient.name,
    customer_id: typed.recipient.id || null,
    expiry_date: typed.expiry_date,
    status: typed.status,
    minimum_purchase_amount: typed.minimumPurchase ?? 0,
    maximum_usage_percentage: card ? typed.percentage : typed.percentage || null,
    max_redemptions: redemptionsFor(typed.percentage) ?? typed.redemptions,
    usage_restrictions: restrictionsOf(typed),
  }))

/**
 * The input is what the fields hold while typing, with money as text; the output is what is saved,
 * under column names.
 */
type GiftCardFormInput = z.input<ReturnType<typeof giftCardSchema>>
export type GiftCardFormValues = z.output<ReturnType<typeof giftCardSchema>>
export type GiftCardForm = ZodForm<GiftCardFormInput, GiftCardFormValues>

/**
 * Amounts and limits of 0 appear as blank fields, and a blank minimum purchase is turned back into
 * 0 by the schema. A new card starts without a value, so one has to be typed.
 */
export function startingValues(card?: GiftCard): GiftCardFormInput {
  return {
    code: card?.code ?? '',
    value: card ? moneyText(card.value, 2) : '',
    balanceUpdateMode: 'topup',
    type: card?.type ?? 'standard',
    recipient: { id: card?.customer_id ?? '', name: card?.issued_to ?? '' },
    expiry_date: card?.expiry_date ?? '',
    status: card?.status ?? 'active',
    minimumPurchase: card?.minimum_purchase_amount ? moneyText(card.minimum_purchase_amount, 2) : '',
    percentage: card?.maximum_usage_percentage || null,
    redemptions: String(card?.max_redemptions || ''),
    ...restrictionFields(card?.usage_restrictions),
  }
}

/** The value is also written when it is to replace the balance. */
export const changesTo = (card: Partial<GiftCard>, { balanceUpdateMode, ...fields }: GiftCardFormValues) => ({
  ...editedFields(fields, card, ['issued_to', 'customer_id']),
  ...(balanceUpdateMode === 'replace' && { value: fields.value }),
  balanceUpdateMode,
})

/** One column holds them all, and a colleague may have changed others since the form loaded them. */
export function mergedRestrictions(
  stored: GiftCard['usage_restrictions'] | undefined,
  seen: GiftCard['usage_restrictions'],
  edited: GiftCard['usage_restrictions'],
): GiftCard['usage_restrictions'] {
  // A three-way merge: what is stored now, what the form was opened with, and what it holds at
  // saving. Comparing the last two shows what this editor really changed.
  const now = restrictionFields(stored)
  const before = restrictionFields(seen)
  const after = restrictionFields(edited)
  const selection = (name: 'categories' | 'products' | 'days') =>
    mergedSelection(now[name], before[name], after[name])
  // The order matters. Stored values come first, the editor's changed fields cover them, and the
  // merged lists come last, because a changed list would otherwise replace the stored one whole
  // and lose a colleague's additions. The hours count as one field, so start and end stay a pair.
  return restrictionsOf({
    ...now,
    ...editedFields(after, before),
    categories: selection('categories'),
    products: selection('products'),
    days: selection('days'),
  })
}

/**
 * The balance moves by the difference of a new value to the stored one, or is reset to the value that the form shows: had
 * a colleague topped the card up meanwhile, it would fall again, so whoever saves is asked.
 */
export async function mergedChanges(
  card: GiftCard,
  values: GiftCardFormValues,
  readAgain: () => Promise<GiftCard>,
): Promise<ReturnType<typeof changesTo>> {
  const changes = changesTo(card, values)
  // The reset is passed as a field of its own, because a reset to an unchanged value would
  // otherwise look like no edit. With 100 on opening, 150 stored by now and replace chosen, the
  // user is asked although nobody retyped the value.
  const { value } = await mergedEdits(
    { value: values.value, isReset: values.balanceUpdateMode === 'replace' },
    { value: card.value, isReset: false },
    async () => ({ value: (await readAgain()).value, isReset: false }),
    ['value', 'isReset'],
  )
  // Here the value was not edited, or the stored one was preferred. The key is removed so that the
  // update doesn't write the old amount.
  if (value === undefined) delete changes.value
  if (changes.usage_restrictions === undefined) return changes
  // Reads once more instead of reusing the read above, since a question to the user may have stood
  // open for a while. An edit that leaves the restrictions alone skips this.
  const { usage_restrictions } = await readAgain()
  return {
    ...changes,
    usage_restrictions: mergedRestrictions(
      usage_restrictions,
      card.usage_restrictions,
      values.usage_restrictions,
    ),
  }
}
