/*
 * Reads and writes a store's payment, printer, invoice and integration settings. All writes go
 * through one stored procedure, which gets the table's name and the store's id as arguments.
 * Payment settings are read through the settings-cache function, the other three straight from
 * their tables, so only a payment update has that cache to refresh. The reads set the store
 * context before they ask.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type PaymentSettings = Row<'payment_settings'>
export type PrinterSettings = Row<'printer_settings'>
export type InvoiceSettings = Row<'invoice_settings'>
export type IntegrationSettings = Row<'integration_settings'>

/**
 * Limits the generic functions below to these four tables; another table's name does not compile.
 */
type SettingsTable = 'payment_settings' | 'printer_settings' | 'invoice_settings' | 'integration_settings'

/** Writes the given columns of the store's one row of a settings table; the others keep their values. */
export async function upsertStoreSettings<Table extends SettingsTable>(
  table: Table,
  storeId: string,
  settings: RowChanges<Table>,
): Promise<Json> {
  return unwrap(
    await backendClient.rpc('upsert_store_settings', {
      p_table: table,
      p_store_id: storeId,
      p_settings: { ...settings },
    }),
    `Error upserting ${table}:`,
  )
}

/** Null for a store that has none yet. */
export async function getPaymentSettings(storeId: string): Promise<PaymentSettings | null> {
  await setStoreContext(storeId)
  try {
    const answer = await invokeEdgeFunction<{ data?: PaymentSettings | null } | null>('settings-cache', {
      storeId,
      mode: 'get',
    })
    // A failed request is thrown below, so null means that the function answered without settings.
    return answer?.data ?? null
  } catch (error) {
    console.error('Error fetching payment settings via settings-cache:', error)
    throw error
  }
}

/**
 * A failed refresh is logged and not thrown, because updatePaymentSettings calls this after its
 * write has succeeded and should not report that save as failed.
 */
export async function refreshPaymentSettingsCache(storeId: string): Promise<void> {
  await setStoreContext(storeId)
  try {
    await invokeEdgeFunction('settings-cache', { storeId, mode: 'refresh' }, { skipLog: true })
  } catch (error) {
    console.error('Error refreshing payment settings cache:', error)
  }
}

export async function updatePaymentSettings(
  storeId: string,
  settings: RowChanges<'payment_settings'>,
): Promise<Json> {
  // The write has to come first: a refresh before it would fill the cache with the old values. If
  // the write fails, neither cache is touched.
  const storedSettings = await upsertStoreSettings('payment_settings', storeId, settings)
  // Awaited, so that a caller who reads the settings right after the save gets the new ones.
  await refreshPaymentSettingsCache(storeId)
  // Not awaited: the caller gets the stored settings without waiting for this second cache.
  void refreshStoreInfoCache(storeId)
  return storedSettings
}

/**
 * The shared read behind the three lists below; the failure text lets each caller name its own
 * settings in the error.
 */
async function settingsRows<Table extends SettingsTable>(table: Table, storeId: string, failure: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from(table)
    .select('*')
    .match(storeId ? { store_id: storeId } : {})
  // A store without a row gives an empty list, where getPaymentSettings would answer null.
  return unwrap(await rows.order('created_at').limit(DEFAULT_QUERY_CAP), failure)
}

/** A list, the oldest row first, as for the two below; a store has at most one row. */
export function getPrinterSettings(storeId: string): Promise<PrinterSettings[]> {
  return settingsRows('printer_settings', storeId, 'Error fetching printer settings:')
}

/**
 * Changes can be partial: { paper_size: '58mm' } leaves the number of copies alone. No cache is
 * refreshed, as getPrinterSettings reads the table itself.
 */
export function updatePrinterSettings(storeId: string, settings: RowChanges<'printer_settings'>) {
  return upsertStoreSettings('printer_settings', storeId, settings)
}

export function getInvoiceSettings(storeId: string): Promise<InvoiceSettings[]> {
  return settingsRows('invoice_settings', storeId, 'Error fetching invoice settings:')
}

/**
 * Creates the row on the first save, so callers need not check whether the store already has one.
 */
export function updateInvoiceSettings(storeId: string, settings: RowChanges<'invoice_settings'>) {
  return upsertStoreSettings('invoice_settings', storeId, settings)
}

export function getIntegrationSettings(storeId: string): Promise<IntegrationSettings[]> {
  return settingsRows('integration_settings', storeId, 'Error fetching integration settings:')
}

/**
 * Resolves to the procedure's answer as plain Json, not to the typed rows that
 * getIntegrationSettings returns.
 */
export function updateIntegrationSettings(storeId: string, settings: RowChanges<'integration_settings'>) {
  return upsertStoreSettings('integration_settings', storeId, settings)
}
