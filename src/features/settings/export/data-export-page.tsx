/*
 * Offers the data export on a page of its own, for the store named in the address or otherwise the
 * current one. The store is looked up among the user's memberships, and only its owner gets the
 * export. The tab below reads its store from the context, so the page wraps it in one that carries
 * the chosen store.
 */
import { Database } from 'lucide-react'
import { useSearchParams } from 'react-router'
import { NoStore } from '@/foundation/auth/no-store'
import { useAuth } from '@/foundation/auth/use-auth'
import { StoreContext, useStore } from '@/foundation/store/use-store'
import { isStoreOwner } from '@/foundation/users/auth-user'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { DataExportSettingsTab } from './data-export-settings-tab'

/** The export outside the settings, which nobody can open while the store is suspended. */
export default function DataExportPage() {
  const { user } = useAuth()
  const context = useStore()
  const [parameters] = useSearchParams()
  const storeId = parameters.get('store') ?? context.currentStore?.id
  // Stays undefined for a store the user does not belong to, which leads to the owner notice under
  // the general title.
  const store = user?.stores.find((membership) => membership.store_id === storeId)?.store
  if (!storeId) return <NoStore />
  const mayExport = user && store && isStoreOwner(user, store.id)
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-6">
      <PageHeader title={store ? `Data of ${store.store_name}` : 'Data export'} />
      {mayExport ? (
        <StoreContext value={{ ...context, currentStore: store }}>
          <DataExportSettingsTab />
        </StoreContext>
      ) : (
        <EmptyState
          icon={<Database />}
          title="Only a store’s owner can export its data"
          description="Sign in with the account that owns the store."
        />
      )}
    </div>
  )
}
