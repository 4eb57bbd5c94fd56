/*
 * Presents sourcing as three tabs: supplier listings, the store's quote requests and its escrow
 * orders. One query loads all three lists, so they appear together, or a single error stands in
 * for them. The panel owns the selected tab and the listing being asked about, and hands callbacks
 * to the child lists so that their empty states and a sent request can lead to another tab.
 */
import { useQuery } from '@tanstack/react-query'
import { Truck } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Badge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { EmptyState } from '@/ui/empty-state'
import { TabPanel, Tabs } from '@/ui/tabs'
import { EscrowList } from './escrow-list'
import { RequestQuoteDialog } from './request-quote-dialog'
import { SourcingRequestsList } from './sourcing-requests-list'
import { type SourcingListing, sourcingAmount, sourcingQuery } from './sourcing-service'

/**
 * `orders` is also written by EscrowList under the `sourcing` search parameter when a buyer
 * returns from payment, so renaming that value or the parameter means changing both places.
 */
const TABS = [
  { value: 'browse', label: 'Browse Suppliers' },
  { value: 'requests', label: 'My Requests' },
  { value: 'orders', label: 'My Orders' },
] as const

/**
 * Tiers need an entry here and in the badge tones below. One that is missing from both shows its
 * raw value in the badge's default tone.
 */
const SUPPLIER_TIER_LABELS: Record<string, string> = {
  verified_documents: 'Verified',
  verified_transacted: 'Trusted',
}
const SUPPLIER_TIER_BADGES: Record<string, Tone> = {
  verified_documents: 'brand',
  verified_transacted: 'success',
}

export function SourcingPanel() {
  const query = useQuery(sourcingQuery(useStoreId()))
  const [tab, setTab] = useTabParam(TABS, 'sourcing')
  // Keeps the whole listing rather than its id, since the dialog needs its title, supplier, price
  // and minimum. Setting it mounts a fresh dialog, and null removes it, along with the form's
  // values and request id.
  const [asking, setAsking] = useState<SourcingListing | null>(null)
  return (
    <QueryState query={query} errorTitle="Failed to load sourcing">
      {({ listings, rfqs, escrows }) => (
        <Tabs label="Sourcing" items={TABS} value={tab} onValueChange={setTab}>
          <TabPanel value="browse">
            {listings.length === 0 && (
              <EmptyState
                icon={<Truck />}
                title="No verified suppliers yet"
                description="Suppliers can't list their goods here themselves yet. Stores that sell to yours are under My Suppliers."
              />
            )}
            <div className="grid gap-3 sm:grid-cols-2 xl:grid-cols-3">
              {listings.map((listing) => (
                <ListingCard key={listing.id} listing={listing} onAsk={() => setAsking(listing)} />
              ))}
            </div>
            {asking && (
              <RequestQuoteDialog
                listing={asking}
                onSubmitted={() => setTab('requests')}
                onClose={() => setAsking(null)}
              />
            )}
          </TabPanel>
          <TabPanel value="requests">
            <SourcingRequestsList rfqs={rfqs} onBrowse={() => setTab('browse')} />
          </TabPanel>
          <TabPanel value="orders">
            <EscrowList escrows={escrows} onShowRequests={() => setTab('requests')} />
          </TabPanel>
        </Tabs>
      )}
    </QueryState>
  )
}

/**
 * Optional facts are left out instead of shown blank: no badge without a tier, and no separator
 * when the supplier's name or country is missing.
 */
function ListingCard({ listing, onAsk }: { listing: SourcingListing; onAsk: () => void }) {
  // Only null hides the lead time. A value of 0 still shows as `0 days`, which a plain truthiness
  // test would drop.
  const { supplier_tier: tier, lead_time_days: days } = listing
  return (
    <article className="flex flex-col gap-3 rounded-xl border border-line bg-surface p-4 text-sm">
      <div>
        <div className="flex items-start justify-between gap-2">
          <h2 className="font-semibold">{listing.title}</h2>
          {tier && (
            <Badge className="shrink-0" tone={SUPPLIER_TIER_BADGES[tier]}>
              {SUPPLIER_TIER_LABELS[tier] ?? tier}
            </Badge>
          )}
        </div>
        <p className="text-ink-faint text-xs">
          {[listing.supplier_display_name, listing.supplier_country].filter(Boolean).join(' · ')}
        </p>
      </div>
      {listing.description && <p className="line-clamp-2 text-ink-soft">{listing.description}</p>}
      <DetailList
        className="mt-auto tabular-nums"
        items={[
          { label: 'Wholesale price', value: sourcingAmount(listing.currency, listing.unit_price) },
          { label: 'Min. order', value: `${listing.moq.toLocaleString()} units` },
          ...(days === null ? [] : [{ label: 'Lead time', value: `${days} days` }]),
        ]}
      />
      <Button onClick={onAsk}>Request a quote</Button>
    </article>
  )
}
