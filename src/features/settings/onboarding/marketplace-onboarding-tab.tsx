/*
 * Gathers what a seller needs for the marketplace: the listing review, the payout account and the
 * way to the bank details. The payout account is read twice, first as stored and then live, and
 * the live answer replaces the stored one when it arrives. The card derives its state from that
 * account, and its button asks for an onboarding link and sends the browser there.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, TriangleAlert } from 'lucide-react'
import { Link } from 'react-router'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button, buttonStyles } from '@/ui/button'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { Notice } from '@/ui/notice'
import { SectionHeading } from '../section-heading'
import { SectionSkeleton } from '../section-skeleton'
import { ListingReviewCard } from './listing-review-card'
import {
  createPayoutOnboardingLink,
  livePayoutAccountQuery,
  type PayoutAccountStatus,
  storedPayoutAccountQuery,
} from './seller-service'

/**
 * The wording for the three states a payout account can be in; PayoutAccountCard picks one by key.
 */
const STATES = {
  ready: { title: 'Connected and ready', badge: 'Active', tone: 'success', action: 'Manage payout account' },
  incomplete: {
    title: 'Onboarding incomplete',
    badge: 'Pending',
    tone: 'warning',
    action: 'Complete onboarding',
  },
  none: { title: 'Not connected', badge: 'Inactive', tone: 'neutral', action: 'Connect payout account' },
} as const

/**
 * Null and false both read as "Not yet", so an unknown value is never shown as enabled.
 */
const enabled = (isOn: boolean | null) =>
  isOn ? <span className="text-success-ink">Enabled</span> : 'Not yet'

function PayoutAccountCard({ account }: { account: PayoutAccountStatus }) {
  const { account_id, status, charges_enabled, payouts_enabled } = account
  // Both flags must be true; an account that can take payments but not pay out is still
  // incomplete.
  const isReady = charges_enabled && payouts_enabled
  // Readiness is tested before the account id. With an id, charges on and payouts off, the result
  // is 'incomplete'; with no id and neither flag set, it is 'none'.
  const { title, badge, tone, action } = STATES[isReady ? 'ready' : account_id ? 'incomplete' : 'none']
  // The toast is off because the card shows the error itself, in a notice above the button. On
  // success the page leaves for the returned URL; the current address goes along with the request.
  const open = useStoreMutation({ mutationFn: createPayoutOnboardingLink, errorToast: false })
  return (
    <Card
      title={
        <span className="flex items-center gap-2 [&>svg]:size-4">
          {isReady ? (
            <CircleCheck className="text-success-ink" />
          ) : (
            <TriangleAlert className="text-warning-ink" />
          )}
          {title}
        </span>
      }
      description={
        status
          ? `Status: ${status}`
          : 'The marketplace pays you out itself. Connect an account if it asks you to.'
      }
      actions={<Badge tone={tone}>{badge}</Badge>}
    >
      <div className="flex flex-col gap-4">
        {account_id && (
          <DetailList
            items={[
              { label: 'Accept payments', value: enabled(charges_enabled) },
              { label: 'Receive payouts', value: enabled(payouts_enabled) },
            ]}
          />
        )}
        {open.error && <Notice tone="danger">{open.error.message}</Notice>}
        <Button
          className="self-start"
          busy={open.isPending}
          onClick={() => open.mutate(location.href, { onSuccess: (url) => location.assign(url) })}
        >
          {open.isPending ? 'Opening…' : action}
        </Button>
      </div>
    </Card>
  )
}

export function MarketplaceOnboardingTab() {
  const storeId = useStoreId()
  const storedAccount = useQuery(storedPayoutAccountQuery(storeId))
  // Waits for the stored account: while that is loading, or if it has no account id, enabled is
  // false and no live lookup is made.
  const livePayoutAccount = useQuery({
    ...livePayoutAccountQuery(storeId),
    enabled: Boolean(storedAccount.data?.account_id),
  })
  // The stored query alone controls loading and errors here. Its account is drawn at once and
  // stays on screen while the live lookup runs, is switched off or fails without data, because
  // live data is used just when present.
  return (
    <div className="flex flex-col gap-4">
      <SectionHeading
        title="Marketplace Onboarding"
        description="What you need to sell on the marketplace."
      />
      <ListingReviewCard />
      <QueryState
        query={storedAccount}
        loading={<SectionSkeleton cards={1} />}
        errorTitle="Failed to load onboarding status"
      >
        {(account) => <PayoutAccountCard account={livePayoutAccount.data ?? account} />}
      </QueryState>
      <Card
        title="Bank account"
        description="The marketplace transfers your earnings by hand, to the bank account that your invoices name."
      >
        <Link className={buttonStyles()} to="/collections?tab=invoice-settings&section=payment-instructions">
          Open invoice settings
        </Link>
      </Card>
    </div>
  )
}
