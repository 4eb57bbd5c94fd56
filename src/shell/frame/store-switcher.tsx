/*
 * Lets the person move to another of their stores, or explains how to get one when there is none
 * to move to. The current store is shown as a card without a handler, and the others are reached
 * through a searchable list. A choice runs through open, which asks mayLeave first, and then
 * through a mutation that calls onClose once the switch has succeeded. While it is pending, an
 * overlay on the document body covers the window.
 */
import { Store as StoreIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { Link } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import type { Store } from '@/foundation/backend/records'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useStoreSwitcher } from '@/foundation/store/use-store'
import { useRoleLabels } from '@/shared/rights/use-role-label'
import { buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { SearchableSelect, type SelectOption } from '@/ui/searchable-select'
import { Spinner } from '@/ui/spinner'
import { mayLeave } from '@/ui/use-leave-guard'
import { StoreCard } from './store-card'

/**
 * The role is expected as a label ready to show: code A1 with the role Owner reads "Code: A1 ·
 * Owner", and without a role the separator goes too. A missing business type or role is dropped
 * from the search words.
 */
function optionOf(store: Store, role: string | null): SelectOption {
  return {
    value: store.id,
    label: store.store_name,
    description: `Code: ${store.store_code}${role ? ` · ${role}` : ''}`,
    keywords: [store.store_code, store.business_type, role].flatMap((word) => word || []),
    icon: <StoreIcon aria-hidden="true" />,
  }
}

function Heading({ children }: { children: ReactNode }) {
  return <h3 className="mb-2 font-medium text-ink-soft text-sm">{children}</h3>
}

/** The open store and the way to every other one of the signed-in person. */
export function StoreSwitcher({ onClose }: { onClose: () => void }) {
  const { currentStore, stores, switchToStore } = useStoreSwitcher()
  const { getUserRoleInStore } = useAuth()
  // Gives a function instead of one label, as the options are built in a loop, where a hook can't
  // be called for each store.
  const labelOf = useRoleLabels()
  // The dialog closes on success alone. After a failure it stays open, so another store can be
  // chosen or the same one tried again.
  const switchStore = useAppMutation({
    mutationFn: (storeId: string) => switchToStore(storeId),
    onSuccess: () => onClose(),
    errorToast: false,
    // With the error toast turned off, the console is the one place where this component reports a
    // failed switch.
    onError: (error) => console.error('Failed to switch store:', error),
  })
  // Without a current store this stays empty, and the texts below fall to the wording for those
  // who aren't owners.
  const currentRole = currentStore && getUserRoleInStore(currentStore.id)

  // The open store is not among theirs once they have been removed from it: then even a single one is a way out.
  if (stores.every(({ id }) => id === currentStore?.id)) {
    // An empty list arrives here as well, since every holds for it. With A as the one store in the
    // list and B open it doesn't hold, and the list below is shown.
    return (
      <EmptyState
        className="py-8"
        icon={<StoreIcon />}
        title="Single Store Setup"
        description={`You currently have access to one store. ${
          currentRole === 'owner'
            ? 'Create additional stores or get invited to others to see them here.'
            : 'Ask a store owner to create additional stores or get invited to others.'
        }`}
        action={
          currentRole === 'owner' && (
            <Link to="/register/owner" className={buttonStyles()}>
              Create a store
            </Link>
          )
        }
      />
    )
  }

  // Choosing the store that is already open just closes the dialog. For another one mayLeave has
  // to agree before anything is sent, and if it doesn't, the dialog stays as it is.
  const open = (storeId: string) => {
    if (storeId === currentStore?.id) onClose()
    else if (mayLeave()) switchStore.mutate(storeId)
  }
  return (
    <div className="flex flex-col gap-5">
      {currentStore && (
        <section>
          <Heading>Current Store</Heading>
          <StoreCard store={currentStore} isSelected userRole={currentRole} />
        </section>
      )}
      <section>
        <Heading>{`Switch Store (${stores.length})`}</Heading>
        <SearchableSelect
          aria-label="Store"
          autoFocus
          value={currentStore?.id}
          onChange={open}
          options={stores.map((store) => {
            // The stored role can differ from store to store, and so can its label, hence both
            // lookups take the store's id. A store without a role passes the empty value on to
            // optionOf.
            const role = getUserRoleInStore(store.id)
            return optionOf(store, role && labelOf(store.id, role))
          })}
          placeholder="Select a store to switch to"
          searchPlaceholder="Search stores by name or code…"
          emptyText="No stores match your search"
        />
      </section>
      {switchStore.isPending &&
        createPortal(
          <div className="fixed inset-0 z-60 grid place-items-center bg-ink/20">
            <p role="status" className="flex items-center gap-3 rounded-lg bg-surface px-5 py-4 shadow-pop">
              <Spinner />
              Switching stores...
            </p>
          </div>,
          document.body,
        )}
    </div>
  )
}
