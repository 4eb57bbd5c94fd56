import { defineSchedule, defineStoreSchedule } from '../jobs/schedule.ts'

/** Activates scheduled promotions and campaigns on their start date, a day on the store's clocks as at the till. */
export const startScheduledOffers = defineSchedule({
  name: 'marketing.start-scheduled',
  every: 'minute',
  run: async ({ backend }) => {
    const due = `status = 'scheduled' and app.store_day(store_id) between start_date and end_date
      and deleted_at is null`
    await backend.database.query(`update promotions set status = 'active' where ${due}`)
    await backend.database.query(`update campaigns set status = 'active' where ${due}`)
  },
})

/**
 * Emits for each promotion and gift card whose last day was yesterday. They keep their status, since the date may still be
 * put off.
 */
export const emitEndedOffers = defineStoreSchedule({
  name: 'marketing.emit-ended',
  stores: `exists (select from promotions p where p.store_id = s.id) or exists (select from gift_cards g where g.store_id = s.id)`,
  run: async (storeId, { backend }) => {
    const endedYesterday = `app.store_day($1) - 1 and store_id = $1 and status = 'active' and environment = 'production'
      and deleted_at is null`
    await backend.database.query(
      `select app.emit(store_id, 'promotion.deactivated', jsonb_build_object('id', id, 'name', name, 'type', type,
         'value', value, 'status', status, 'start_date', start_date, 'end_date', end_date))
       from promotions where end_date = ${endedYesterday}
       union all
       select app.emit(store_id, 'gift_card.expired', jsonb_build_object('id', id, 'type', type, 'value', value,
         'balance', balance, 'customer_id', customer_id, 'expiry_date', expiry_date))
       from gift_cards where expiry_date = ${endedYesterday}`,
      [storeId],
    )
  },
})
