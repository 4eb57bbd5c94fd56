/*
 * Reads and writes the logo versions of a store, one row for each store and slot. Every call sets
 * the store context before it touches the table and also names the store in its query or row.
 * After a write the cached store info is refreshed in the background.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

/**
 * Leaves out `updated_at`, which the list doesn't select.
 */
export type StoreLogoVariant = Omit<Row<'store_logo_variants'>, 'updated_at'>
type Variant = StoreLogoVariant['variant']

export interface LogoVariantSlot {
  /**
   * Equals the `variant` column of the slot's row; rows are found by it.
   */
  key: Variant
  label: string
  hint: string
}

// biome-ignore format: one slot a line.
export const LOGO_VARIANT_SLOTS: LogoVariantSlot[] = [
  { key: 'primary', label: 'Primary', hint: 'The main lockup, used when nothing more specific fits.' },
  { key: 'light_bg', label: 'For light backgrounds', hint: 'Usually dark ink. Used on white and pale pages.' },
  { key: 'dark_bg', label: 'For dark backgrounds', hint: 'Usually light ink. Used on dark headers and banners.' },
  { key: 'icon', label: 'Icon only', hint: 'The symbol alone, roughly square — the only form legible at badge size.' },
  { key: 'wordmark', label: 'Wordmark', hint: 'The name set as type, with no symbol.' },
  { key: 'monochrome', label: 'Single colour', hint: 'For a busy photograph or a watermark.' },
]

async function listStoreLogoVariants(storeId: string): Promise<StoreLogoVariant[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('store_logo_variants')
      .select('id, store_id, variant, url, r2_key, usage_note')
      .eq('store_id', storeId)
      .order('variant'),
  )
}

/**
 * The store's id leads the key, so the lists of two stores are cached apart.
 */
export const logoVariantsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'logo-variants'], queryFn: () => listStoreLogoVariants(storeId) })

/** Replaces the slot's whole row, with the guidance that was written for the earlier image. */
export async function upsertStoreLogoVariant(
  storeId: string,
  variant: Variant,
  url: string,
  r2Key: string | null = null,
): Promise<void> {
  await setStoreContext(storeId)
  // The note is set to null outright. Left out, an upsert onto an existing row could leave the old
  // note beside the new image.
  const row = { store_id: storeId, variant, url, r2_key: r2Key, usage_note: null }
  // The conflict target makes a second upload for the same slot update its row instead of adding
  // another.
  unwrap(
    await backendClient
      .from('store_logo_variants')
      .upsert({ ...row, updated_at: new Date().toISOString() }, { onConflict: 'store_id,variant' }),
  )
  // Not awaited: the row is saved by now, and the caller needn't wait for the cache.
  void refreshStoreInfoCache(storeId)
}

export async function updateLogoGuidance(
  storeId: string,
  { id, usage_note }: Pick<StoreLogoVariant, 'id' | 'usage_note'>,
): Promise<void> {
  await setStoreContext(storeId)
  const changes = { usage_note, updated_at: new Date().toISOString() }
  // Matched on the store as well as the id, so an id from another store finds nothing. `single`
  // then makes an error of the missing row instead of reporting a save.
  unwrap(
    await backendClient
      .from('store_logo_variants')
      .update(changes)
      .match({ id, store_id: storeId })
      .select('id')
      .single(),
  )
  void refreshStoreInfoCache(storeId)
}

/** The image stays in storage: mails that were sent still show it. */
export async function deleteStoreLogoVariant(storeId: string, variant: Variant): Promise<void> {
  await setStoreContext(storeId)
  // The store and slot together name the row, so its id isn't needed.
  unwrap(await backendClient.from('store_logo_variants').delete().match({ store_id: storeId, variant }))
  void refreshStoreInfoCache(storeId)
}
