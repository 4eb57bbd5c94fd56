/*
 * Keeps the promotions of the marketplace, which operators define and merchants join with their
 * store. Operators save and list promotions of every status, while merchants are shown just those
 * that match OPEN, and joining applies the same condition again. A store's participation is a row
 * in marketplace_promotion_optins, at most one for each promotion and store: joining inserts or
 * revives it, and withdrawing only changes its status. Store ids from a request body pass through
 * storeOfCaller before a query uses them.
 */
import * as z from 'zod'
import { type EdgeCall, HttpError, parseBody, storeOfCaller } from '../edge-function.ts'
import {
  type Actions,
  amount,
  byId,
  deleteFrom,
  description,
  forOperators,
  id,
  name,
  requireMerchant,
  requireRow,
  saveAsOperator,
  saveRecord,
} from './actions.ts'

/**
 * For reading only: joining and withdrawing ask for manage_advertising alone.
 */
const READ = ['view_ecommerce', 'view_advertising', 'manage_advertising']

/** Merchants may join an opt-in promotion from when it is announced until it is over. */
const OPEN = `funding_model = 'opt_in' and status in ('scheduled', 'active')
  and coalesce(end_date >= app.now()::date, true)`

/**
 * These types can't run on the marketplace's row alone. The schema therefore refuses them when the
 * operator funds the promotion, and joining one requires a promotion of the store itself.
 */
const needsOwnPromotion = (type: string) => type === 'bogo' || type === 'bundle'

/**
 * Dates and times may be null but must be present. ISO dates sort as text in calendar order, so
 * '2025-09-30' <= '2025-10-01' holds without parsing; equal dates pass as a promotion of one day,
 * and a null on either side leaves that side open.
 */
const promoSchema = z
  .object({
    name,
    description,
    promo_type: z.enum(['percentage', 'fixed', 'bogo', 'bundle']),
    value: amount,
    min_purchase: amount,
    funding_model: z.enum(['operator', 'opt_in']),
    status: z.enum(['draft', 'scheduled', 'active', 'ended']),
    scope: z.enum(['all', 'category', 'merchant_set']),
    scope_value: z.record(z.string(), z.unknown()),
    start_date: z.iso.date().nullable(),
    end_date: z.iso.date().nullable(),
    start_time: z.iso.time().nullable(),
    end_time: z.iso.time().nullable(),
    operator_funded_cap: amount.nullable(),
  })
  .refine(
    (promo) => promo.funding_model === 'opt_in' || !needsOwnPromotion(promo.promo_type),
    'Operator-funded promos must be percentage or fixed.',
  )
  .refine(
    (promo) => promo.promo_type !== 'percentage' || promo.value <= 100,
    'A percentage can’t exceed 100.',
  )
  .refine(
    ({ start_date, end_date }) => !start_date || !end_date || start_date <= end_date,
    'The end date is before the start date.',
  )

/**
 * The share is a fraction: a quarter is 0.25, and 25 is rejected.
 */
const optInSchema = z.object({
  marketplace_promotion_id: id,
  merchant_promotion_id: id.nullish(),
  cofund_share: z.number().min(0).max(1).default(0),
})

/**
 * Creates without promotionId and updates with it. The id inside the body is optional here, so a
 * client may choose the id of a new promotion; on an update it is the same field that promotionId
 * was read from.
 */
async function savePromotion(call: EdgeCall, promotionId?: string) {
  const { promo, id: newId } = parseBody(call, z.object({ promo: promoSchema, id: id.optional() }))
  return {
    promo: await saveAsOperator(call, 'marketplace_promotions', { ...promo, id: newId }, promotionId),
  }
}

export const operatorPromotionActions = forOperators({
  // A time is cut to hours and minutes, so '09:30:00' is returned as '09:30'.
  list_marketplace_promos: async ({ backend }) => ({
    promos: await backend.database.query(
      `select id, name, description, promo_type, value, min_purchase, funding_model, status, scope, scope_value,
         start_date, end_date, left(start_time::text, 5) as start_time, left(end_time::text, 5) as end_time,
         operator_funded_cap
       from marketplace_promotions order by created_at desc limit 10000`,
    ),
  }),

  create_marketplace_promo: (call) => savePromotion(call),
  // Parsing with byId first makes the id compulsory, which savePromotion by itself does not.
  update_marketplace_promo: (call) => savePromotion(call, parseBody(call, byId).id),

  delete_marketplace_promo: deleteFrom('marketplace_promotions'),

  // Withdrawn stores are listed too, with their status.
  list_promo_optins: async (call) => ({
    optins: await call.backend.database.query(
      `select o.*, s.store_name as merchant_name
       from marketplace_promotion_optins o join stores s on s.id = o.merchant_store_id
       where o.marketplace_promotion_id = $1 order by s.store_name`,
      [parseBody(call, z.object({ marketplace_promotion_id: id })).marketplace_promotion_id],
    ),
  }),
})

export const merchantPromotionActions: Actions = {
  async list_available_marketplace_promos(call) {
    // Only the check matters here: the list doesn't depend on the store, so no store id is needed.
    await requireMerchant(call, READ)
    const promos = await call.backend.database.query(
      `select id, name, description, promo_type, value, min_purchase, status, start_date, end_date
       from marketplace_promotions where ${OPEN} order by start_date nulls first, name`,
    )
    return { promos }
  },

  // Not limited by OPEN, so a store still sees what it joined after the promotion is over, and
  // what it withdrew from.
  my_optins: async (call) => ({
    optins: await call.backend.database.query(
      'select * from marketplace_promotion_optins where merchant_store_id = $1 order by created_at',
      [await storeOfCaller(call, call.body.merchant_store_id, ...READ)],
    ),
  }),

  async optin_marketplace_promo(call) {
    const storeId = await storeOfCaller(call, call.body.merchant_store_id, 'manage_advertising')
    const { marketplace_promotion_id, merchant_promotion_id, cofund_share } = parseBody(call, optInSchema)
    const { database } = call.backend
    // One query answers three questions: whether the promotion is open (else there is no row),
    // whether the store may advertise, and whether the chosen promotion is the store's own. own_id
    // is null when none was chosen, and also when it is deleted or belongs to another store.
    const [promo] = await database.query<{ promo_type: string; may: boolean; own_id: string | null }>(
      `select promo_type, app.may_advertise($2) as may,
         (select id from promotions where id = $3 and store_id = $2 and deleted_at is null) as own_id
       from marketplace_promotions where id = $1 and ${OPEN}`,
      [marketplace_promotion_id, storeId, merchant_promotion_id ?? null],
    )
    if (!promo) throw new HttpError('not_open', 'This promotion is not open to join.', 409)
    if (!promo.may)
      throw new HttpError('not_a_seller', 'Only active sellers of the marketplace can join.', 403)
    // A chosen promotion that wasn't found is refused, not dropped silently. With none chosen, a
    // percentage or fixed promotion goes on with a null own_id, while a bogo or bundle stops here.
    if (!promo.own_id && (merchant_promotion_id || needsOwnPromotion(promo.promo_type))) {
      throw new HttpError('invalid_promotion', 'Pick one of your store promotions.')
    }
    // Joining again, also after a withdrawal, reuses the row and makes it active. It overwrites
    // both other values, so a second call without cofund_share sets the share back to 0.
    const [optin] = await database.query(
      `insert into marketplace_promotion_optins
         (marketplace_promotion_id, merchant_store_id, merchant_promotion_id, cofund_share)
       values ($1, $2, $3, $4)
       on conflict (marketplace_promotion_id, merchant_store_id)
       do update set merchant_promotion_id = $3, cofund_share = $4, status = 'active' returning *`,
      [marketplace_promotion_id, storeId, promo.own_id, cofund_share],
    )
    return { optin }
  },

  async withdraw_optin(call) {
    const optInId = parseBody(call, byId).id
    const { database } = call.backend
    // The store is read from the opt-in and not from the body, so that the permission is checked
    // for the store that owns the row.
    const rows = await database.query(
      'select merchant_store_id from marketplace_promotion_optins where id = $1',
      [optInId],
    )
    await storeOfCaller(call, requireRow(rows, 'Opt-in').merchant_store_id, 'manage_advertising')
    // The row is kept, and the upsert of a later joining finds it again.
    return {
      optin: await saveRecord(database, 'marketplace_promotion_optins', { status: 'withdrawn' }, optInId),
    }
  },
}
