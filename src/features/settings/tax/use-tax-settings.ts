/*
 * Keeps a store's tax settings together with the edits made to them, for a screen that has its own
 * save and reset. The stored row comes from a query, the edits lie beside it in `changes`, and
 * `settings` is the two merged. Saving sends the merged values, puts the answer in the cache and
 * only then lets go of the edits, so the old values don't flash up in between.
 */
import { PostgrestError } from '@supabase/postgrest-js'
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import {
  createTaxSettings,
  getTaxSettings,
  type TaxSettings,
  updateTaxSettings,
} from '@/services/settings/tax-settings-service'
import { toast } from '@/ui/toast'

/** A store that has none gets these. */
const FIRST_SETTINGS = {
  default_country: null,
  default_tax_rate: 0,
  prices_include_tax: false,
  tax_rounding_method: 'round_total',
  auto_calculate_tax: false,
  display_tax_breakdown: true,
  require_tax_exemption_certificate: false,
}

/**
 * Limits edits to the keys of `FIRST_SETTINGS`, so the store id can't be among them.
 */
type TaxChanges = Partial<Pick<TaxSettings, keyof typeof FIRST_SETTINGS>>

/**
 * Loading can write: a store without a row gets one created here, so callers receive settings in
 * either case.
 */
async function loadTaxSettings(storeId: string): Promise<TaxSettings> {
  const stored = await getTaxSettings(storeId)
  return stored ?? createTaxSettings({ ...FIRST_SETTINGS, store_id: storeId })
}

const fail = (description: string) => toast({ title: 'Error', description, variant: 'destructive' })

/** The open store's tax settings, as they are being edited. */
export function useTaxSettings() {
  const { storeId } = useCurrentStore()
  const queryClient = useQueryClient()
  // Nothing is kept for later: the data counts as stale at once and is dropped when no component
  // uses it. With `retry: false` a failed load gives one message, not one for each attempt.
  const stored = useStoreQuery(
    ['tax-settings'],
    (id) =>
      loadTaxSettings(id).catch((error) => {
        fail('Failed to load tax settings')
        // Has to throw again after the message, or the query would count as successful with no
        // data.
        throw new PostgrestError(error)
      }),
    { staleTime: 0, gcTime: 0, retry: false },
  )
  // Holds just the edited fields. With a stored rate of 20 and a change to 5, `changes` is `{
  // default_tax_rate: 5 }` and the merged settings show 5 beside the other stored values.
  const [changes, setChanges] = useState<TaxChanges>({})
  const [saving, setSaving] = useState(false)
  const settings = stored.data && { ...stored.data, ...changes }

  const save = async () => {
    if (!storeId || !settings) return
    setSaving(true)
    try {
      // The fields are named one by one, so the id of the row and other stored columns are not
      // sent back.
      const saved = await updateTaxSettings(storeId, {
        default_country: settings.default_country,
        default_tax_rate: settings.default_tax_rate,
        prices_include_tax: settings.prices_include_tax,
        tax_rounding_method: settings.tax_rounding_method,
        auto_calculate_tax: settings.auto_calculate_tax,
        display_tax_breakdown: settings.display_tax_breakdown,
        require_tax_exemption_certificate: settings.require_tax_exemption_certificate,
      })
      // A refetch still under way could bring the settings from before the save and overwrite the
      // answer, so it is stopped before the cache is written.
      await queryClient.cancelQueries({ queryKey: [storeId, 'tax-settings'] })
      queryClient.setQueryData([storeId, 'tax-settings'], saved)
      // What was changed while the answer was on its way is yet to be saved.
      setChanges((now) => (now === changes ? {} : now))
      toast({
        title: 'Settings Saved',
        description: 'Tax settings have been updated successfully',
        variant: 'success',
      })
    } catch {
      // `changes` is left alone here, so the edits stay on screen for another try.
      fail('Failed to save tax settings')
    }
    setSaving(false)
  }
  const reset = () => {
    setChanges({})
    void stored.refetch()
    toast({ title: 'Settings Reset', description: 'Tax settings have been reset to saved values' })
  }
  return {
    settings,
    // The till may have left "none yet" in the cache.
    loading: !stored.data && stored.isFetching,
    reload: stored.refetch,
    hasChanges: Object.keys(changes).length > 0,
    // Makes a new object at each call, which is what the identity check in `save` goes by to
    // notice edits made meanwhile.
    change: (more: TaxChanges) => setChanges({ ...changes, ...more }),
    saving,
    save,
    reset,
  }
}
