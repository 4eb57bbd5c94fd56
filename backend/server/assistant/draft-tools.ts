/*
 * Lets the model propose promotions, gift cards, pricing rules and search rules. A tool's schema
 * checks the fields one by one, and `check` adds the rules that span several of them. What passes
 * goes to `draft`, which stores it through the database with the caller's permissions and records
 * an action on the inquiry. The action's summary tells the merchant on which page the proposal
 * waits.
 */
import * as z from 'zod'
import { getCurrencySymbol } from '../../../src/foundation/money/currencies.ts'
import { formatMoney } from '../../../src/foundation/money/money.ts'
import { HttpError } from '../edge-function.ts'
import { defineTool, type Inquiry, queryAsCaller } from './tool.ts'

const name = z.string().trim().min(1).max(120)
const amount = z.number().positive().max(1e9)
const day = z.iso.date().optional()
const rationale = z.string().trim().min(1).max(600).describe('Why you propose it; the approver reads this')

/**
 * A failed check ends the tool before anything is stored. The reason is worded for the model,
 * which gets it back as the tool's result and can call again with better input.
 */
function check(isSound: boolean, reason: string): void {
  if (!isSound) throw new HttpError('invalid_draft', reason)
}

/**
 * ISO days have a fixed width with the year first, so comparing them as text also orders them by
 * time: month 09 sorts before month 10. Equal days pass as a period of one day, and a missing end
 * is not compared.
 */
const checkPeriod = (first?: string, last?: string) =>
  check(!first || !last || first <= last, 'The end lies before the start.')

/** As a merchant would type it. The till reads the digits, so a symbol with a dot, such as "Rs.", would be misread. */
function amountText(value: number, code: string): string {
  const symbol = getCurrencySymbol(code)
  return formatMoney(
    value,
    { code, symbol: symbol.includes('.') ? code : symbol },
    { decimals: Number.isInteger(value) ? 0 : 2 },
  )
}

/**
 * A key is used three times: as the kind given to the database, in the action's type, and to look
 * up the wording here. Renaming one therefore changes more than this table.
 */
const KINDS = {
  promotions: { noun: 'promotion', page: 'Marketing, Promotions' },
  gift_cards: { noun: 'gift card', page: 'Gift Cards' },
  pricing_rules: { noun: 'pricing rule', page: 'Dynamic Pricing' },
  search_rules: { noun: 'search rule', page: 'Recommendations, Search Rules' },
}

async function draft(
  inquiry: Inquiry,
  kind: keyof typeof KINDS,
  { rationale, ...fields }: Record<string, unknown>,
) {
  // `queryAsCaller` puts the store's id in `$1`, so the values here start at `$2`. The rationale
  // travels apart from the other fields. `JSON.stringify` leaves out undefined ones, so an omitted
  // date is an absent key and not a null.
  const [storedProposal] = await queryAsCaller<{ id: string }>(
    inquiry,
    'select app.assistant_draft($1, $2, $3::text::jsonb, $4) as id',
    kind,
    JSON.stringify(fields),
    rationale,
  )
  const { noun, page } = KINDS[kind]
  const action = {
    type: `draft_${kind}`,
    id: String(storedProposal?.id),
    summary: `A ${noun} is drafted and waits for approval under ${page}.`,
  }
  // Comes after the query, so a draft that failed is not reported as done and does not count
  // towards the tool loop's limit on writes.
  inquiry.actions.push(action)
  return action
}

const draftPromotion = defineTool({
  name: 'draft_promotion',
  description:
    'Drafts a discount on the whole cart: a percentage (`discount`) or an amount (`fixed`). Without dates it runs for two weeks from today. To mark down certain products, draft a pricing rule.',
  permissions: ['view_campaigns'],
  writes: true,
  input: z.object({
    name,
    type: z.enum(['discount', 'fixed']),
    value: amount,
    min_purchase: amount.optional(),
    start_date: day,
    end_date: day,
    rationale,
  }),
  async run(input, inquiry) {
    // Only a percentage has this ceiling: 120 is refused as a `discount` but passes as a `fixed`
    // amount.
    check(input.type === 'fixed' || input.value <= 100, 'A percentage is at most 100.')
    checkPeriod(input.start_date, input.end_date)
    // The stored value is text that carries its own unit: 15 becomes "15%" for a percentage. It is
    // spread after `input` below, so that it replaces the number there.
    const value = input.type === 'fixed' ? amountText(input.value, inquiry.currency) : `${input.value}%`
    return draft(inquiry, 'promotions', { ...input, value })
  },
})

const draftGiftCard = defineTool({
  name: 'draft_gift_card',
  description:
    'Drafts one gift card, for a customer of the store (`customer_id`) or for a name (`issued_to`).',
  permissions: ['view_gift_cards'],
  writes: true,
  input: z.object({
    value: amount,
    type: z.enum(['standard', 'loyalty', 'promotional']).default('promotional'),
    customer_id: z.guid().optional(),
    issued_to: name.optional(),
    minimum_purchase_amount: amount.optional(),
    expiry_date: day,
    rationale,
  }),
  run: (input, inquiry) => draft(inquiry, 'gift_cards', input),
})

const draftPricingRule = defineTool({
  name: 'draft_pricing_rule',
  description:
    'Drafts a rule that lowers online prices, and never raises them: a percentage off, an amount off or a fixed price.',
  permissions: ['view_pricing_rules'],
  writes: true,
  input: z.object({
    name,
    rule_type: z.enum(['percentage', 'fixed_amount', 'fixed_price']),
    discount_value: amount,
    applies_to: z.enum(['all', 'product', 'category']),
    target_ids: z.array(z.guid()).max(50).default([]).describe('Empty for `all`'),
    start_date: day,
    end_date: day,
    rationale,
  }),
  async run(input, inquiry) {
    check(input.rule_type !== 'percentage' || input.discount_value <= 100, 'A percentage is at most 100.')
    // Compares two booleans, so it refuses both mismatches: `all` with targets, and `product` or
    // `category` without any.
    check(
      (input.applies_to === 'all') === !input.target_ids.length,
      'A rule has targets unless it is for all.',
    )
    checkPeriod(input.start_date, input.end_date)
    // The value stays a number here, unlike a promotion's, because `rule_type` is stored beside it
    // and says how to read it.
    return draft(inquiry, 'pricing_rules', input)
  },
})

const draftSearchRule = defineTool({
  name: 'draft_search_rule',
  description:
    'Drafts a rule that shows products first (`pin`), higher (`boost`) or last (`bury`) in a storefront search.',
  permissions: ['manage_discovery'],
  writes: true,
  input: z.object({
    query_pattern: name,
    match_type: z.enum(['contains', 'exact']).default('contains'),
    action: z.enum(['pin', 'boost', 'bury']),
    target_product_ids: z.array(z.guid()).min(1).max(20),
    starts_on: day,
    ends_on: day,
    rationale,
  }),
  async run(input, inquiry) {
    checkPeriod(input.starts_on, input.ends_on)
    return draft(inquiry, 'search_rules', input)
  },
})

export const DRAFT_TOOLS = [draftPromotion, draftGiftCard, draftPricingRule, draftSearchRule]
