/*
 * Lets operators set up ad slots and their rate cards, and shows them bookings and revenue. Saving
 * a slot and saving a card both check that an auction doesn't mix currencies, since either change
 * could bring that about. Switching a slot off also ends its ads through a database function.
 * Revenue is added up per currency and never converted.
 */
import * as z from 'zod'
import { HttpError, parseBody } from '../edge-function.ts'
import {
  amount,
  asOperator,
  description,
  forOperators,
  id,
  name,
  onDuplicate,
  requireRow,
  saveAsOperator,
  saveRecord,
} from './actions.ts'

const pricingModel = z.enum(['cpd', 'cpm', 'cpc'])
const windowDays = z.int().min(1).max(3650)

/**
 * A blank disclosure label becomes "Sponsored", so a slot saved here has a label. An auction_type
 * left out is priced as second price when a place is booked.
 */
const slotSchema = z.object({
  id: id.optional(),
  slot_key: name,
  name,
  description,
  channel: z.enum(['homepage', 'category', 'search', 'product_detail', 'featured_merchants']),
  placement_kind: z.enum(['product', 'merchant']),
  capacity: z.int().min(1).max(1000),
  context_scope: z.enum(['global', 'category', 'search_term']),
  pricing_models: z.array(pricingModel).min(1).max(3),
  contention_strategy: z.enum(['first_come', 'auction']),
  auction_type: z.enum(['second_price', 'first_price']).nullish(),
  disclosure_label: z
    .string()
    .trim()
    .max(60)
    .transform((label) => label || 'Sponsored'),
  is_active: z.boolean(),
})

/**
 * Equal limits are allowed: 7 and 7 sells windows of exactly seven days. Without a floor price an
 * auction accepts any bid above zero.
 */
const rateCardSchema = z
  .object({
    id: id.optional(),
    slot_id: id,
    tier: z.enum(['default', 'bronze', 'silver', 'gold']),
    pricing_model: pricingModel,
    unit_rate: amount,
    currency: z.string().regex(/^[A-Z]{3}$/, 'The currency is a code of three letters, such as USD.'),
    min_window_days: windowDays,
    max_window_days: windowDays,
    floor_price: amount.nullish(),
    is_active: z.boolean(),
  })
  .refine((card) => card.min_window_days <= card.max_window_days, 'The min window exceeds the max window.')

const mixedCurrencies = () =>
  new HttpError('mixed_currencies', 'Bids are compared, so an auction’s rate cards share one currency.')

/** A bid is not revenue until it has won. */
const EARNED = `b.status in ('active', 'ended')`

export const operatorAdActions = forOperators({
  async upsert_slot(call) {
    const { slot } = parseBody(call, z.object({ slot: slotSchema }))
    const { database } = call.backend
    // An inactive slot, or one that isn't an auction, may keep cards in several currencies, so the
    // check also has to run when such a slot is switched on or becomes an auction.
    if (slot.is_active && slot.contention_strategy === 'auction') {
      // Having without group by treats the cards as one group: active cards in USD and EUR count 2
      // and give a row, while a single currency gives none. A new slot without an id matches no
      // cards and passes.
      const [isMixed] = await database.query(
        'select from ad_rate_cards where slot_id = $1 and is_active having count(distinct currency) > 1',
        [slot.id ?? null],
      )
      if (isMixed) throw mixedCurrencies()
    }
    return asOperator(call, async (inside) => {
      const savedSlot = await saveRecord(inside, 'ad_slots', slot).catch(
        onDuplicate('Another slot already has this slot key.'),
      )
      // Must follow the save, so that the function finds the slot already switched off.
      if (!slot.is_active) await inside.query('select app.end_stopped_ads()')
      return { slot: savedSlot }
    })
  },

  async upsert_rate_card(call) {
    const { rate_card: card } = parseBody(call, z.object({ rate_card: rateCardSchema }))
    const { database } = call.backend
    // Compares the card with the slot's other active cards. The card itself is left out, so a
    // slot's only card can change its currency. A new card has a null id, and "is distinct from"
    // still compares it with the others, where <> would give null and hide the conflict.
    const slots = await database.query<{ mixes_currencies: boolean }>(
      `select s.contention_strategy = 'auction' and exists (
         select from ad_rate_cards r
         where r.slot_id = s.id and r.is_active and r.currency <> $2 and r.id is distinct from $3) as mixes_currencies
       from ad_slots s where s.id = $1`,
      [card.slot_id, card.currency, card.id ?? null],
    )
    // requireRow comes first, so an unknown slot is refused even for an inactive card. An inactive
    // card may have any currency, but is checked once it is saved as active.
    if (requireRow(slots, 'Slot').mixes_currencies && card.is_active) throw mixedCurrencies()
    return { rate_card: await saveAsOperator(call, 'ad_rate_cards', card) }
  },

  async list_bookings(call) {
    const { slot_id, status } = parseBody(call, z.object({ slot_id: id.optional(), status: name.optional() }))
    // A filter left out arrives as null, which makes its comparison null and coalesce turn it into
    // true, so all rows pass. The status "completed" is accepted as another word for "ended".
    const bookings = await call.backend.database.query(
      `select b.id, b.slot_id, b.merchant_store_id, b.starts_at, b.ends_at, b.pricing_model, b.unit_rate, b.currency,
         b.amount_paid, b.budget, b.spent, b.status, jsonb_build_object('name', s.name) as slot,
         jsonb_build_object('store_name', m.store_name) as merchant
       from ad_bookings b join ad_slots s on s.id = b.slot_id join stores m on m.id = b.merchant_store_id
       where coalesce(b.slot_id = $1, true) and coalesce(b.status = $2, true)
       order by b.created_at desc limit 10000`,
      [slot_id ?? null, status === 'completed' ? 'ended' : (status ?? null)],
    )
    return { bookings }
  },

  /** Nothing converts currencies: `ad_revenue` is the largest total, and the others come beside it. */
  async revenue_summary({ backend: { database } }) {
    // An active booking whose window starts tomorrow counts as pending, not as active. Statuses
    // outside both groups appear only in the total, so the two needn't add up to it.
    const [counts] = await database.query(
      `select count(*) as total, count(*) filter (where status = 'active' and starts_at <= app.now()) as active,
         count(*) filter (where status in ('pending_payment', 'bid_placed')
           or (status = 'active' and starts_at > app.now())) as pending
       from ad_bookings`,
    )
    // Sorted by plain number, whatever the currency. With 900 USD and 300 EUR, ad_revenue is 900
    // and other_currencies holds the EUR row.
    const [largest, ...other_currencies] = await database.query<{ currency: string; amount: number }>(
      `select currency, sum(amount_paid) as amount from ad_bookings b where ${EARNED} group by 1 order by 2 desc`,
    )
    // Grouped by currency too, so a slot that earned in two currencies has two rows.
    const by_slot = await database.query(
      `select b.slot_id, s.name, s.slot_key, b.currency, sum(b.amount_paid) as revenue
       from ad_bookings b join ad_slots s on s.id = b.slot_id where ${EARNED}
       group by 1, 2, 3, 4 order by revenue desc, s.name`,
    )
    // Before anything is earned there is no largest row, and the answer is 0 in USD.
    return {
      ad_revenue: largest?.amount ?? 0,
      currency: largest?.currency ?? 'USD',
      other_currencies,
      bookings: { ...counts, by_slot },
    }
  },
})
