import { useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { PaymentSettingsForm } from '@/services/settings/payment-settings'
import { getPaymentSettings, type PaymentSettings } from '@/services/settings/store-settings-service'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { toPaymentForm, withStoredCredentials } from './payment-form'
import { storePaymentForm } from './store-payment-form'
import { useProviderTests } from './use-provider-tests'

/** The open store's payment settings, as its merchant edits and tries them. */
export function usePaymentSettingsForm() {
  const { store, storeId, hasStore, isLoading: storeLoading } = useCurrentStore()
  const { currencyCode } = useCurrency()
  const storeCurrency = (currencyCode || 'USD').toUpperCase()
  const stored = useStoreQuery(['payment-settings'], getPaymentSettings, { staleTime: 0, gcTime: 0 })
  /** What was edited, until it is saved. */
  const [draft, setDraft] = useState<PaymentSettingsForm | null>(null)
  /** The row that the draft was made from, with what this window has saved since. */
  const [known, setKnown] = useState<PaymentSettings | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  const form = draft ?? toPaymentForm(stored.data ?? null)
  const tests = useProviderTests(storeId, form.mpesa)

  const write = useStoreMutation({
    mutationFn: async (id, edited: PaymentSettingsForm) => {
      const base = known ?? stored.data ?? null
      const written = await storePaymentForm(id, edited, storeCurrency, base)
      const read = await stored.refetch()
      setKnown(base ? { ...base, ...written } : (read.data ?? null))
      return read
    },
    onSuccess: ({ data, error }, edited) => {
      if (!error) setDraft((now) => withStoredCredentials(now ?? edited, data ?? null))
    },
    errorToast: false,
  })
  // A failed re-read is shown beside the success: the settings are stored all the same.
  const failure = write.error ?? write.data?.error

  const setForm = (edited: PaymentSettingsForm) => {
    setDraft(edited)
    setKnown((row) => row ?? stored.data ?? null)
  }

  const save = async () => {
    const isMeant = await confirm({
      title: 'Save changes to payment settings?',
      message: 'Your payment methods and processor configuration will be updated.',
      confirmLabel: 'Save',
    })
    if (isMeant) write.mutate(form)
  }

  return {
    form,
    setForm,
    loading: stored.isLoading,
    loadError: stored.isError && !stored.data ? stored.error.message || 'Failed to load settings' : null,
    reload: stored.refetch,
    saving: write.isPending,
    success: write.isSuccess,
    error: failure ? getErrorMessage(failure, 'Failed to save settings') : null,
    settingsId: stored.data?.id ?? null,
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
