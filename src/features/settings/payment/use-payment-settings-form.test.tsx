// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterAll, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import { openShop } from '../../../../backend/testing/shops.ts'

/**
 * Both tests share this backend and shop, so the second one starts from what the first has stored.
 */
const backend = await openTestApp()
afterAll(() => backend.close())
const shop = await openShop(backend, 'Corner')
// `doMock` is not hoisted, so the factory can use the `shop` made above. It affects later imports
// only, which is why the hook is imported dynamically after the mocks.
vi.doMock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: shop.id }) }))
vi.doMock('@/foundation/money/use-currency', () => ({ useCurrency: () => ({ currencyCode: 'KES' }) }))
// Answers yes at once, so `save` goes straight on to the write.
vi.doMock('@/ui/use-confirm-dialog', () => ({ useConfirmDialog: () => ({ confirm: async () => true }) }))
const { updatePaymentSettings } = await import('@/services/settings/store-settings-service')
const { usePaymentSettingsForm } = await import('./use-payment-settings-form.ts')

/**
 * Each render of `Page` puts the hook's newest result here. Read it again after every `act`, as a
 * copy taken earlier keeps the old form.
 */
let settings: ReturnType<typeof usePaymentSettingsForm>
function Page() {
  settings = usePaymentSettingsForm()
  return null
}

test('after a save the form shows what another window has switched on since', async () => {
  actAs(backend, shop.token)
  await updatePaymentSettings(shop.id, { cash: true })
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Page />
    </QueryClientProvider>,
  )
  await vi.waitFor(() => expect(settings.loading).toBe(false))
  const mpesa = { ...settings.form.mpesa, testPhoneNumber: '254700000001' }
  await act(async () => settings.setForm({ ...settings.form, mpesa, minimumAmount: '5' }))
  // Goes past the hook, as another window would. The open form still shows Stripe as it was
  // loaded, and the save must not write that back.
  await updatePaymentSettings(shop.id, { stripe: true })
  await act(() => settings.save())
  // `save` does not wait for the write, so the test has to.
  await vi.waitFor(() => expect(settings.success).toBe(true))
  expect(settings.form).toMatchObject({
    minimumAmount: '5',
    enabled: { stripe: true },
    mpesa: { testPhoneNumber: '254700000001' },
  })
})

test('the settings count as edited only while something differs from what is stored', async () => {
  actAs(backend, shop.token)
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Page />
    </QueryClientProvider>,
  )
  await vi.waitFor(() => expect(settings.loading).toBe(false))
  const { minimumAmount } = settings.form
  await act(async () => settings.setForm({ ...settings.form, minimumAmount: '7' }))
  expect(settings.formState.isDirty).toBe(true)
  // Puts back the value that was read, in a new object: the form must be compared by content for
  // this to count as unedited.
  await act(async () => settings.setForm({ ...settings.form, minimumAmount }))
  expect(settings.formState.isDirty).toBe(false)
})
