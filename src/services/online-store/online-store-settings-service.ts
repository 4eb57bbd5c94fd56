/*
 * Manages a store's online ordering settings, its weekly opening hours and the dated exceptions to
 * them. Settings live on the store's own row, while hours and exceptions have tables of their own.
 * Each method sets the store context before its request. Whether the store is open and whether an
 * order is large enough are decided by backend functions, so callers share one answer.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { serverNow } from '@/foundation/runtime/server-clock'
import { formatDate, formatTime, getDayName } from '@/services/online-store/opening-hours'

/**
 * The settings type is inferred from this string, and that type limits what updateStoreSettings
 * accepts. A new setting therefore has to be listed here before it can be read or changed.
 */
const COLUMNS =
  'online_store_enabled, online_store_status, closure_message, timezone, min_delivery_amount, min_pickup_amount, small_order_fee, small_order_threshold, accept_orders_when_closed, allow_order_scheduling, max_advance_order_days'

export type OnlineStoreSettings = Awaited<ReturnType<typeof getStoreSettings>>
export type OperatingHoursSlot = Row<'store_operating_hours'>
/**
 * The store is left out because the service supplies it from its own argument.
 */
export type NewSlot = Omit<NewRow<'store_operating_hours'>, 'store_id'>
export type ClosureException = Row<'store_closure_exceptions'>

const hours = () => backendClient.from('store_operating_hours')
const exceptions = () => backendClient.from('store_closure_exceptions')

/**
 * Stands outside the service object so that OnlineStoreSettings can be derived from it without
 * depending on the service, whose updateStoreSettings takes that type.
 */
async function getStoreSettings(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.from('stores').select(COLUMNS).eq('id', storeId).single())
}

/** When and from what amount a store takes online orders. */
export const OnlineStoreSettingsService = {
  getStoreSettings,

  async updateStoreSettings(storeId: string, changes: Partial<OnlineStoreSettings>) {
    await setStoreContext(storeId)
    return unwrap(
      await backendClient.from('stores').update(changes).eq('id', storeId).select(COLUMNS).single(),
    )
  },

  async getOperatingHours(storeId: string): Promise<OperatingHoursSlot[]> {
    await setStoreContext(storeId)
    // Inactive slots are left out. A day can have several slots, such as 09:00 to 12:00 and 18:00
    // to 02:00, so slot_number orders them within the day.
    const activeHours = hours().select().match({ store_id: storeId, is_active: true })
    return unwrap(await activeHours.order('day_of_week').order('slot_number').limit(DEFAULT_QUERY_CAP))
  },

  /** Replaces the whole week, or nothing. */
  async setOperatingHours(storeId: string, slots: NewSlot[]): Promise<OperatingHoursSlot[]> {
    await setStoreContext(storeId)
    // The whole week goes in one function call, which Postgres runs in a single transaction.
    // Separate delete and insert requests could leave the store without hours if the second
    // failed.
    return unwrap(await backendClient.rpc('set_operating_hours', { p_store_id: storeId, p_slots: slots }))
  },

  async addOperatingHourSlot(storeId: string, slot: NewSlot): Promise<OperatingHoursSlot> {
    await setStoreContext(storeId)
    // store_id comes after the spread, so the argument wins even if the slot object carries a
    // store_id at run time.
    return unwrap(
      await hours()
        .insert({ ...slot, store_id: storeId })
        .select()
        .single(),
    )
  },

  async deleteOperatingHours(id: string, storeId: string): Promise<void> {
    await setStoreContext(storeId)
    unwrap(await hours().delete().match({ id, store_id: storeId }))
  },

  async getClosureExceptions(storeId: string): Promise<ClosureException[]> {
    await setStoreContext(storeId)
    // Past exceptions are not filtered out: active rows of any date are returned, earliest first,
    // up to the cap.
    const activeExceptions = exceptions().select().match({ store_id: storeId, is_active: true })
    return unwrap(await activeExceptions.order('exception_date').limit(DEFAULT_QUERY_CAP))
  },

  async addClosureException(storeId: string, fields: Omit<NewRow<'store_closure_exceptions'>, 'store_id'>) {
    await setStoreContext(storeId)
    // As an upsert, adding an exception whose primary key exists updates that row, whereas
    // addOperatingHourSlot inserts and fails on a duplicate key.
    return unwrap(
      await exceptions()
        .upsert({ ...fields, store_id: storeId })
        .select()
        .single(),
    )
  },

  async updateClosureException(id: string, storeId: string, changes: RowChanges<'store_closure_exceptions'>) {
    await setStoreContext(storeId)
    // Both id and store must match, and single() makes a miss an error rather than a silent no-op.
    return unwrap(await exceptions().update(changes).match({ id, store_id: storeId }).select().single())
  },

  async deleteClosureException(id: string, storeId: string): Promise<void> {
    await setStoreContext(storeId)
    unwrap(await exceptions().delete().match({ id, store_id: storeId }))
  },

  // The default is worked out anew at each call, from serverNow rather than directly from the
  // device's clock. A given time should carry its offset or a Z, as the default does, so that it
  // names one exact moment.
  async checkStoreIsOpen(storeId: string, time = new Date(serverNow()).toISOString()) {
    await setStoreContext(storeId)
    return unwrap(
      await backendClient.rpc('check_store_is_open', { store_id_param: storeId, check_time_param: time }),
    )
  },

  // Only asks for a verdict. It neither adds the small-order fee to the total nor stops an order,
  // which is left to the caller.
  async validateOrderThreshold(storeId: string, total: number, orderType: 'delivery' | 'pickup') {
    await setStoreContext(storeId)
    return unwrap(
      await backendClient.rpc('validate_order_threshold', {
        store_id_param: storeId,
        order_total_param: total,
        order_type_param: orderType,
      }),
    )
  },

  getDayName,
  formatTime,
  formatDate,
}

export const onlineStoreSettingsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'online-store-settings'], queryFn: () => getStoreSettings(storeId) })

/**
 * The service's writes do not touch the query cache, so after a change of hours the caller has to
 * invalidate this key to show the new week.
 */
export const operatingHoursQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'operating-hours'],
    queryFn: () => OnlineStoreSettingsService.getOperatingHours(storeId),
  })

export const closureExceptionsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'closure-exceptions'],
    queryFn: () => OnlineStoreSettingsService.getClosureExceptions(storeId),
  })
