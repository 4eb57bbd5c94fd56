/*
 * Shows the marketplace promotions a store can join, one card each, with the store's standing or
 * an opt-in button. The query delivers promotions already paired with the store's opt-in, and that
 * pairing decides what a card's footer holds. Joining goes through the opt-in dialog and
 * withdrawing through a confirmation; both mutations name `PROMO_KEYS` for invalidation, so the
 * cards take their new state from the query rather than from local state.
 */
import { useQuery } from '@tanstack/react-query'
import { Tag } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatWindow } from '@/services/placements/ad-vocabulary'
import type { MarketplacePromoOptIn, MarketplacePromotion } from '@/services/placements/merchandising-client'
import { QueryState } from '@/shared/lists/query-state'
import { AdvertisingGate } from '@/shared/placements/advertising-gate'
import { wordsOf } from '@/shared/placements/choices'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { OptInDialog } from './opt-in-dialog'
import { formatPromoValue, needsOwnPromotion } from './promo-rules'
import { marketplacePromosQuery, PROMO_KEYS, withdrawPromoOptIn } from './promos-service'

/**
 * `cofund_share` is a fraction: 'active' with 0.25 reads "Active · 25% co-fund", and a share of 0
 * drops the suffix. Rounding hides floating-point noise, since 0.29 * 100 is 28.999999999999996.
 */
const standingOf = ({ status, cofund_share }: MarketplacePromoOptIn) =>
  `${status === 'active' ? 'Active' : 'Opted in'}${cofund_share > 0 ? ` · ${Math.round(cofund_share * 100)}% co-fund` : ''}`

/**
 * `children` fill the footer. They come out empty for a promotion not joined when the user may not
 * manage advertising, and `empty:hidden` then removes the bar with its border.
 */
function PromoCard({ promo, children }: { promo: MarketplacePromotion; children: ReactNode }) {
  return (
    <li className="flex flex-col gap-3 rounded-xl border border-line bg-surface p-4 text-sm">
      <h2 className="font-semibold text-ink">{promo.name}</h2>
      <div className="flex flex-wrap gap-1.5">
        <Badge tone="brand">{formatPromoValue(promo)}</Badge>
        <Badge>{wordsOf(promo.status)}</Badge>
      </div>
      {promo.description && <p className="text-ink-soft">{promo.description}</p>}
      <div className="flex flex-col gap-0.5 text-ink-faint text-xs">
        <p>{`Window: ${formatWindow(promo.start_date, promo.end_date)}`}</p>
        {promo.min_purchase > 0 && <p>{`Minimum purchase: ${promo.min_purchase}`}</p>}
        {needsOwnPromotion(promo) && <p>Requires one of your own store promotions to join.</p>}
      </div>
      <div className="mt-auto flex items-center justify-end gap-3 border-line-soft border-t pt-3 empty:hidden">
        {children}
      </div>
    </li>
  )
}

function MarketplacePromos() {
  const query = useQuery(marketplacePromosQuery(useStoreId()))
  // Guards the buttons only: without this permission the cards and the store's standing still
  // show.
  const canManage = usePermissions().hasPermission(PERMISSIONS.MANAGE_ADVERTISING)
  // The promotion whose dialog is open, or null. Clearing it unmounts the dialog, so its form
  // starts from the defaults next time.
  const [joining, setJoining] = useState<MarketplacePromotion | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  // `pendingInput` is compared with each card's opt-in id, so only the card being withdrawn shows
  // as busy.
  const withdraw = useStoreMutation({
    mutationFn: withdrawPromoOptIn,
    invalidates: PROMO_KEYS,
    errorToast: 'Could not withdraw',
  })
  // Takes the id of the opt-in, not of the promotion. Once the list is read again, the withdrawn
  // opt-in is filtered out and the card offers "Opt in" once more.
  const askToWithdraw = async (id: string) => {
    const isConfirmed = await confirm({
      title: 'Withdraw from promotion',
      message: 'Your products leave this marketplace promotion.',
      confirmLabel: 'Withdraw',
      tone: 'danger',
      undo: 'You can join again while it is open.',
    })
    if (isConfirmed) withdraw.mutate(id)
  }
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Marketplace Promos"
        description="Join marketplace-wide promotions run by the operator. Co-fund your share where required."
      />
      <QueryState
        query={query}
        errorTitle="Failed to load marketplace promotions"
        empty={
          <EmptyState
            icon={<Tag />}
            title="No marketplace promotions open right now"
            description="When the operator runs an opt-in promotion, it’ll show up here."
          />
        }
      >
        {(offers) => (
          <ul className="grid gap-4 md:grid-cols-2 xl:grid-cols-3">
            {offers.map(({ promo, optIn }) => (
              <PromoCard key={promo.id} promo={promo}>
                {optIn ? (
                  <>
                    <p className="mr-auto font-medium text-success-ink">{standingOf(optIn)}</p>
                    {canManage && (
                      <Button
                        busy={withdraw.pendingInput === optIn.id}
                        onClick={() => askToWithdraw(optIn.id)}
                      >
                        Withdraw
                      </Button>
                    )}
                  </>
                ) : (
                  canManage && <Button onClick={() => setJoining(promo)}>Opt in</Button>
                )}
              </PromoCard>
            ))}
          </ul>
        )}
      </QueryState>
      {joining && <OptInDialog promo={joining} onClose={() => setJoining(null)} />}
      {dialog}
    </div>
  )
}

/**
 * The list is a component of its own so that its hooks, and with them the query, run only when the
 * gate renders its children.
 */
export default function MarketplacePromosPage() {
  return (
    <AdvertisingGate
      subject="marketplace promotions"
      unavailable={{
        title: 'Marketplace promotions aren’t available',
        description:
          'Marketplace-wide promotions are only offered on marketplaces that have advertising turned on.',
      }}
    >
      <MarketplacePromos />
    </AdvertisingGate>
  )
}
