/*
 * Lists a shopper's saved addresses as cards and lets them add, edit or delete one. The list comes
 * from a query keyed by the profile's id, and both deletion here and saving in the dialog
 * invalidate that same key, so the cards follow what the backend holds. A single piece of state
 * decides whether the address dialog is shown and what it starts with. Deletion goes through a
 * confirmation first.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Skeleton } from '@/ui/skeleton'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { SECTION_TITLE } from '../frame/shop-styles'
import { AddressDialog } from './address-dialog'
import {
  type MarketplaceCustomer,
  type MarketplaceCustomerAddress,
  shopperAddressesQuery,
  shopperProfileService,
} from './shopper-profile-service'

export function AddressesTab({ profile }: { profile: MarketplaceCustomer }) {
  const query = useQuery(shopperAddressesQuery(profile.id))
  // Null keeps the dialog closed. An object without an id opens it for a new address, and a listed
  // address, which has its id, opens it for editing. Closing sets null again, which unmounts the
  // dialog, so the next opening starts with a fresh form.
  const [editedAddress, setEditedAddress] = useState<Partial<MarketplaceCustomerAddress> | null>(null)
  const { confirmDelete, dialog } = useConfirmDialog()
  // One mutation serves all the cards. Its pendingInput is the id being deleted, which is how only
  // the card concerned shows its button as busy.
  const deletion = useAppMutation({
    mutationFn: shopperProfileService.deleteAddress,
    invalidates: [shopperAddressesQuery(profile.id).queryKey],
    errorToast: 'Failed to delete address',
  })

  // A new address starts with the profile's name and phone. The default box is ticked only when
  // the list has loaded and is empty: with two addresses, or while the data is still undefined,
  // the comparison gives false and the box starts clear.
  const addNew = () =>
    setEditedAddress({
      full_name: profile.full_name,
      phone: profile.phone,
      is_default: query.data?.length === 0,
    })
  // Nothing is sent unless the confirmation resolves to a truthy answer. It calls mutate rather
  // than mutateAsync, so a failure is left to the mutation's own error toast and does not reject
  // the promise that the click handler ignores.
  async function remove({ id }: MarketplaceCustomerAddress) {
    if (await confirmDelete('this address', { noun: 'address', permanent: true })) deletion.mutate(id)
  }

  return (
    <>
      <div className="mb-5 flex items-center justify-between gap-3">
        <h2 className={SECTION_TITLE}>Saved Addresses</h2>
        <Button variant="primary" icon={<Plus />} onClick={addNew}>
          Add New
        </Button>
      </div>
      <QueryState query={query} loading={<Skeleton className="h-44" />} errorTitle="Failed to load addresses">
        {(addresses) => (
          <ul className="grid grid-cols-1 gap-4 sm:grid-cols-2">
            {addresses.map((address) => (
              <li key={address.id} className="wrap-anywhere flex flex-col rounded-xl border border-line p-5">
                <p className="flex items-center justify-between gap-2 text-ink-soft text-sm">
                  {address.label || 'Home'}
                  {address.is_default && <Badge tone="brand">Default</Badge>}
                </p>
                <p className="mt-1 font-semibold text-ink">{address.full_name}</p>
                <div className="mt-1 mb-4 text-ink-soft text-sm leading-6">
                  <p>{[address.address_line1, address.address_line2].filter(Boolean).join(', ')}</p>
                  <p>{[address.city, address.country].filter(Boolean).join(', ')}</p>
                  <p>{address.phone}</p>
                </div>
                <div className="mt-auto flex gap-2">
                  <Button onClick={() => setEditedAddress(address)}>Edit</Button>
                  <Button
                    variant="ghost"
                    busy={deletion.pendingInput === address.id}
                    onClick={() => remove(address)}
                  >
                    Delete
                  </Button>
                </div>
              </li>
            ))}
          </ul>
        )}
      </QueryState>
      {editedAddress && (
        <AddressDialog
          customerId={profile.id}
          address={editedAddress}
          onClose={() => setEditedAddress(null)}
        />
      )}
      {dialog}
    </>
  )
}
