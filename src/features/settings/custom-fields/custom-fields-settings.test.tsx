// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { afterAll, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import { openShop } from '../../../../backend/testing/shops.ts'

const backend = await openTestApp()
afterAll(() => backend.close())
const shop = await openShop(backend, 'Corner')
// `vi.doMock` is not hoisted as `vi.mock` is, so these factories may use `shop`, which exists only
// after the awaits above.
vi.doMock('@/foundation/store/use-store', () => ({
  useStoreId: () => shop.id,
  useCurrentStore: () => ({ storeId: shop.id }),
}))
vi.doMock('@/foundation/auth/use-permissions', () => ({
  usePermissions: () => ({ hasAnyPermission: () => true, loading: false }),
}))
vi.doMock('@/foundation/deployment/use-branding', () => ({ usePlatformDisplayName: () => 'Platform' }))
/**
 * Loaded after the mocks on purpose: a static import would run before them and bring in the real
 * hooks.
 */
const { CustomFieldsSettings } = await import('./custom-fields-settings.tsx')

test('only fields of the store’s own can be edited and deleted', async () => {
  actAs(backend, shop.token)
  // One definition for each owner scope, with the scope doubling as name and label, so that a
  // button's label tells whose field it belongs to.
  await backend.database.query(
    `insert into custom_field_definitions (store_id, entity_type, field_name, field_label, field_type, owner_scope)
     select $1, 'products', scope, scope, 'text', scope from unnest(array['store', 'agency', 'marketplace']) scope`,
    [shop.id],
  )
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <CustomFieldsSettings />
    </QueryClientProvider>,
  )
  const controls = () =>
    [...document.querySelectorAll('button')]
      .map((button) => button.getAttribute('aria-label') ?? '')
      .filter((label) => /^(Edit|Delete) /.test(label))
  await vi.waitFor(() => expect(controls()).toContain('Edit store'))
  // The wait above proves that the list has loaded. Comparing sets ignores order and repeats, but
  // an "Edit agency" would still fail.
  expect(new Set(controls())).toEqual(new Set(['Edit store', 'Delete store']))
})
