/*
 * Explains two-way inventory sync for one Shopify source and lets the user test the connection,
 * reconnect and choose the synced location. The test answer drives much of the dialog: it fills
 * the result notice, brings fresh locations, and makes the Reconnect button appear when it is
 * negative. Saving a location invalidates the list of sources.
 */
import { Check, TriangleAlert } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { type IngestionSource, SOURCES_KEY } from '../catalog-sync-service'
import {
  type ShopifyLocation,
  type ShopifyTestAnswer,
  setSyncedLocation,
  testShopifyConnection,
} from './shopify-service'
import { useShopifyConnect } from './use-shopify-connect'

/**
 * Shown as text for the user to compare with Shopify's consent page. The request in
 * startShopifyConnect carries no scopes, so editing this list changes the dialog alone.
 */
const SCOPES = ['read_products', 'write_products', 'read_inventory', 'write_inventory', 'read_locations']
/**
 * The scopes whose state is reported after a test, with their labels. The keys must match those of
 * the answer's capabilities, because TestResult looks them up by name.
 */
const SHOPIFY_SYNC_CAPABILITIES = {
  read_products: 'Read products & catalog',
  read_locations: 'Read inventory locations',
  write_inventory: 'Write inventory back to your store',
}

function Topic({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-1.5 text-ink-soft">
      <h3 className="font-semibold text-ink">{title}</h3>
      {children}
    </section>
  )
}

/**
 * A scope that is false or absent in capabilities is marked as needing a reconnect, even if the
 * test as a whole was ok. For example, an answer with just read_products set to true gives one
 * tick and two warnings. Without capabilities in the answer, as after a failed request, the notice
 * has no scope list.
 */
function TestResult({ ok, shop, shop_domain, error, capabilities }: ShopifyTestAnswer) {
  return (
    <Notice
      tone={ok ? 'success' : 'warning'}
      title={
        ok ? `Connected to ${shop || shop_domain || 'your store'}` : error || 'Connection needs attention'
      }
    >
      {capabilities &&
        Object.entries(SHOPIFY_SYNC_CAPABILITIES).map(([scope, label]) => (
          <span key={scope} className="flex items-center gap-1.5">
            {capabilities[scope] ? (
              <Check aria-hidden="true" className="size-4 shrink-0" />
            ) : (
              <TriangleAlert aria-hidden="true" className="size-4 shrink-0" />
            )}
            {label} ({scope}){!capabilities[scope] && ' — reconnect to enable'}
          </span>
        ))}
    </Notice>
  )
}

interface TwoWaySyncDialogProps {
  /**
   * The source as listed by the caller. Its synced_location_id is the reference for what counts as
   * a change of location.
   */
  source: IngestionSource
  /** Known right after connecting; a test brings them too. */
  locations: ShopifyLocation[]
  onClose: () => void
}

export function TwoWaySyncDialog({ source, locations: knownLocations, onClose }: TwoWaySyncDialogProps) {
  const platform = usePlatformDisplayName()
  const { reconnect, isPending: isReconnecting } = useShopifyConnect()
  // Holds an id rather than a location object, so the choice survives when a test replaces the
  // list. It starts with the location now synced, or empty when there is none.
  const [pickedId, setPickedId] = useState(source.synced_location_id ?? '')
  // Kept without a toast because the answer is shown in the dialog itself.
  const test = useStoreMutation({ mutationFn: testShopifyConnection })
  // On success the dialog closes and the sources are loaded again, which brings the new location
  // name into the list. On failure it stays open with the choice kept.
  const save = useStoreMutation({
    mutationFn: setSyncedLocation,
    invalidates: [SOURCES_KEY],
    successToast: (_, { name }) => ({
      title: 'Synced location updated',
      description: name ? `Now syncing "${name}".` : 'Saved.',
    }),
    errorToast: 'Could not save location',
    onClose,
  })
  // A test's locations take precedence over those known from connecting. If the test returns no
  // locations field, as after a failed request, the known ones stay in use; an empty array does
  // replace them.
  const locations = test.data?.locations ?? knownLocations
  // Undefined when nothing is picked or the picked id isn't in the current list. The save button
  // is then disabled, as it is when the pick equals the synced location: with A synced and A and B
  // offered, it is enabled just for B.
  const pickedLocation = locations.find(({ id }) => id === pickedId)

  // The picker needs at least two locations, since with one there is nothing to choose. With none
  // at all the text asks for a connection test, which is what loads them.
  return (
    <Dialog
      title="How two-way inventory sync works"
      size="lg"
      onClose={onClose}
      bodyClassName="flex flex-col gap-4 text-sm"
      footer={
        <>
          <Button busy={test.isPending} onClick={() => test.mutate(source.id)}>
            {test.isPending ? 'Testing…' : 'Test connection'}
          </Button>
          {test.data?.ok === false && (
            <Button variant="primary" busy={isReconnecting} onClick={() => reconnect(source)}>
              Reconnect
            </Button>
          )}
          <Button onClick={onClose}>Close</Button>
        </>
      }
    >
      {test.data && <TestResult {...test.data} />}
      <p>
        {platform} and your connected store share one stock count per product, kept in step in real time. A
        sale in your store reaches {platform} within seconds through inventory webhooks, and a sale in{' '}
        {platform} (point of sale or online) is pushed back. Cost of goods and inventory are posted to your
        books as stock moves on either side. What your store takes for its own sales is not: enter it by a
        journal entry. Goods of an order that is cancelled or returned there come back into stock, but are
        posted as a delivery: Reference says how to correct that.
      </p>
      <Topic title="To keep it working">
        <ul className="list-disc pl-5">
          <li>Stay connected, and don't uninstall the app in your store.</li>
          <li>Use the same SKU on both sides.</li>
          <li>Reconnect when the notice "reconnect for two-way sync" shows.</li>
          <li>The hourly catalog sync runs as a safety-net behind the real-time updates.</li>
        </ul>
      </Topic>
      <Topic title="Permissions this needs in your store">
        <p>When you connect, grant these scopes so sync + accounting work end to end:</p>
        <code className="text-xs">{SCOPES.join(', ')}</code>
      </Topic>
      <Topic title="Multi-location stores">
        <p>
          {platform} syncs a single location. Other locations are left untouched.
          {!locations.length && ' Test the connection to choose another.'}
        </p>
        {locations.length > 1 && (
          <div className="flex flex-col gap-2 sm:flex-row">
            <Select
              aria-label="Location to sync"
              placeholder="Choose location to sync…"
              options={locations.map(({ id, name }) => ({ value: id, label: name }))}
              value={pickedId}
              onValueChange={setPickedId}
            />
            <Button
              busy={save.isPending}
              disabled={!pickedLocation || pickedLocation.id === source.synced_location_id}
              onClick={() => pickedLocation && save.mutate({ ...pickedLocation, sourceId: source.id })}
            >
              {save.isPending ? 'Saving…' : 'Use this location'}
            </Button>
          </div>
        )}
        {locations.length > 1 && (
          <p>
            The earlier location keeps its counts. Only products that {platform} listed in your store move to
            the new one.
          </p>
        )}
        {source.synced_location_name && <p>Currently syncing: {source.synced_location_name}</p>}
      </Topic>
    </Dialog>
  )
}
