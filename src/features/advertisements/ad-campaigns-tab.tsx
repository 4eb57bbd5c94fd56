/*
 * Lists the store's ad campaigns and lets users who may manage advertising start a new one. The
 * campaigns come from a query keyed by store, and QueryState is given the error title, the empty
 * state and the list to show for it. One button builder serves both the section header and the
 * empty state, and both buttons open the same dialog through a shared flag.
 */
import { useQuery } from '@tanstack/react-query'
import { Megaphone, Plus } from 'lucide-react'
import { useState } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { type AdCampaign, adCampaignsQuery } from './ads-service'
import { CampaignDialog } from './campaign-dialog'
import { TabSection } from './tab-section'

/**
 * Builds the small print under a campaign. A null budget puts false into the list and the filter
 * drops it, so no stray separator is left. A budget of 0 is not null and still shows as a cap of
 * $0, and missing product ids count as 0 products.
 */
const factsOf = ({ promoted_product_ids, total_budget, created_at }: AdCampaign, zone: string) =>
  [
    formatCount(promoted_product_ids?.length ?? 0, 'product'),
    total_budget !== null && `Budget cap $${total_budget.toLocaleString()}`,
    `Created ${formatStoreDate(created_at, zone)}`,
  ]
    .filter(Boolean)
    .join(' · ')

export function AdCampaignsTab() {
  const query = useQuery(adCampaignsQuery(useStoreId()))
  const zone = useStoreTimezone()
  const canManage = usePermissions().hasPermission(PERMISSIONS.MANAGE_ADVERTISING)
  // The dialog is mounted while this is true, so closing it unmounts it and the next opening
  // starts with fresh state.
  const [isCreating, setIsCreating] = useState(false)
  // Without the permission this returns false, which React renders as nothing, so the header and
  // the empty state both go without the button.
  const newCampaign = (variant?: 'primary') =>
    canManage && (
      <Button variant={variant} icon={<Plus />} onClick={() => setIsCreating(true)}>
        New campaign
      </Button>
    )
  return (
    <TabSection
      title="My campaigns"
      description="A campaign holds the products and creative you want to promote."
      action={newCampaign('primary')}
    >
      <QueryState
        query={query}
        errorTitle="Failed to load campaigns"
        empty={
          <EmptyState
            icon={<Megaphone />}
            title="No campaigns yet"
            description="Create a campaign, then book it into a sponsored slot."
            action={newCampaign()}
          />
        }
      >
        {(campaigns) => (
          <ul className="divide-y divide-line-soft rounded-xl border border-line bg-surface text-sm">
            {campaigns.map((campaign) => (
              <li key={campaign.id} className="flex items-center gap-3 p-4">
                <ProductPicture url={campaign.creative.image_url ?? null} className="w-12" />
                <div className="min-w-0">
                  <p className="truncate font-medium text-ink">{campaign.name}</p>
                  {campaign.creative.headline && (
                    <p className="text-ink-soft">{campaign.creative.headline}</p>
                  )}
                  <p className="text-ink-faint text-xs">{factsOf(campaign, zone)}</p>
                </div>
              </li>
            ))}
          </ul>
        )}
      </QueryState>
      {isCreating && <CampaignDialog onClose={() => setIsCreating(false)} />}
    </TabSection>
  )
}
