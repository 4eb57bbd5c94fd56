/*
 * Keeps the merchant's edits as a draft over the stored row and saves them without undoing what
 * another window has changed. Until the first edit the form follows the query; from then on it
 * comes from the draft. Each draft carries the row that it was made from, which serves to find
 * unsaved edits, to discard them and to pick the columns to write. After a save the row is read
 * again and merged into the draft.
 */
import { useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import type { RowChanges } from '@/foundation/backend/records'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { PaymentMethod } from '@/services/payments/payment-methods'
import type { PaymentSettingsForm } from '@/services/settings/payment-settings'
import { getPaymentSettings } from '@/services/settings/store-settings-service'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { hasTestKeys, toPaymentForm, withStoredCredentials } from './payment-form'
import { storePaymentForm } from './store-payment-form'
import { useProviderTests } from './use-provider-tests'

interface Draft {
  form: PaymentSettingsForm
  known: RowChanges<'payment_settings'> | null
  /**
   * Set when the form on screen is the one that was saved. The next edit makes a draft without it.
   */
  isSaved?: boolean
}

/** The open store's payment settings, as its merchant edits and tries them. */
export function usePaymentSettingsForm() {
  const { store, storeId, hasStore, isLoading: storeLoading } = useCurrentStore()
  const { currencyCode } = useCurrency()
  const storeCurrency = (currencyCode || 'USD').toUpperCase()
  // With both times at zero, each opening reads the row anew and nothing old is kept after
  // leaving.
  const storedSettings = useStoreQuery(['payment-settings'], getPaymentSettings, { staleTime: 0, gcTime: 0 })
  /** What was edited, and the row that it was made from, with what this window has saved since. */
  const [draft, setDraft] = useState<Draft | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  const form = draft?.form ?? toPaymentForm(storedSettings.data ?? null)
  const tests = useProviderTests(storeId, form)
  const known = toPaymentForm(draft ? draft.known : (storedSettings.data ?? null))
  // What was changed back by hand is as stored.
  const isDirty = draft !== null && !draft.isSaved && JSON.stringify(form) !== JSON.stringify(known)

  const write = useStoreMutation({
    mutationFn: async (id, edited: PaymentSettingsForm) => {
      const written = await storePaymentForm(
        id,
        edited,
        storeCurrency,
        draft?.known ?? storedSettings.data ?? null,
      )
      // By default `refetch` resolves with its error instead of throwing, so a failed re-read does
      // not make the save itself fail.
      return { written, read: await storedSettings.refetch() }
    },
    onSuccess: ({ written, read: { data, error } }, edited) =>
      setDraft((now) => {
        // Without a draft the form follows the query, which has just been read again.
        if (!now) return null
        const known = { ...now.known, ...written }
        // Each edit brings a new form object, so the same object means that nothing was typed
        // while the save ran.
        const isSaved = now.form === edited
        if (error || !data) return { ...now, known, isSaved }
        // Later typing is kept, and so is the old `known` for what was not written. If `data` took
        // its place, a switch turned on elsewhere would differ from this form's old value and the
        // next save would turn it off again.
        if (!isSaved) return { form: withStoredCredentials(now.form, data), known }
        // Another window may have changed the rest. The test phone number is never stored.
        const form = toPaymentForm(data)
        // Taken over from the saved form, as the row has none to give. `isSaved` then keeps this
        // number from counting as an unsaved edit.
        const { testPhoneNumber } = edited.mpesa
        return { form: { ...form, mpesa: { ...form.mpesa, testPhoneNumber } }, known: data, isSaved }
      }),
    errorToast: false,
  })
  // A failed re-read is shown beside the success: the settings are stored all the same.
  const failure = write.error ?? write.data?.read.error

  // The first edit fixes the row to compare with; later edits keep it even if the query has newer
  // data by then.
  const setForm = (edited: PaymentSettingsForm) =>
    setDraft((now) => ({ form: edited, known: now?.known ?? storedSettings.data ?? null }))

  const save = async () => {
    const isMeant = await confirm({
      title: 'Save changes to payment settings?',
      message: 'Your payment methods and processor configuration will be updated.',
      confirmLabel: 'Save',
    })
    // Sends the form as it was when `save` was called. `mutate` returns at once, and the outcome
    // shows in `success` and `error`.
    if (isMeant) write.mutate(form)
  }

  return {
    form,
    setForm,
    loading: storedSettings.isLoading,
    loadError:
      storedSettings.isError && !storedSettings.data
        ? storedSettings.error.message || 'Failed to load settings'
        : null,
    reload: storedSettings.refetch,
    success: write.isSuccess,
    error: failure ? getErrorMessage(failure, 'Failed to save settings') : null,
    hasTestKeys: (method: PaymentMethod) => hasTestKeys(form, known, method),
    isSwitchSaved: (method: PaymentMethod) =>
      form.enabled[method] === known.enabled[method] && form.inStore[method] === known.inStore[method],
    formState: { isDirty },
    isSubmitting: write.isPending,
    // Goes back to the row that the draft was made from, together with what has been saved since,
    // not to a newer one in the query.
    discard: () => setDraft((now) => now && { form: toPaymentForm(now.known), known: now.known }),
    settingsId: storedSettings.data?.id ?? null,
    storeId,
    storeLoading,
    hasStore,
    storeCurrency,
    storeCountry: store?.country?.trim() ?? '',
    save,
    ...tests,
    confirmDialog: dialog,
  }
}
