/*
 * Shows paid campaign results as three totals above a list with one row per campaign. While the
 * query is pending a skeleton stands in, and with no data an invitation to connect replaces the
 * whole panel. An empty array still counts as data: the totals then show zero and the list shows
 * its own empty text. The totals are added up here from the same campaigns that fill the rows.
 */
import { useQuery } from '@tanstack/react-query'
import { Megaphone } from 'lucide-react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { getCurrencySymbol } from '@/foundation/money/currencies'
import { formatMoney } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { EmptyState } from '@/ui/empty-state'
import { PageSkeleton } from '@/ui/page-skeleton'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { paidCampaignsQuery } from './analytics-service'

interface AdResult {
  spend: number
  value: number
}

/**
 * Spend 200 and value 500 give "2.50×". Zero spend gives "0.00×", where a plain division would
 * print Infinity or NaN.
 */
const roas = ({ spend, value }: AdResult) => `${(spend > 0 ? value / spend : 0).toFixed(2)}×`
/**
 * A campaign without spend has no ratio to show, so its row gets a dash; the total card calls
 * `roas` directly and shows "0.00×".
 */
const campaignRoas = (campaign: AdResult) => (campaign.spend > 0 ? roas(campaign) : '—')

export function PaidAcquisitionPanel() {
  const store = useCurrency()
  const { mayOpen } = usePermissions()
  const { data: campaigns, isPending } = useQuery(paidCampaignsQuery(useStoreId()))
  if (isPending) return <PageSkeleton />
  if (!campaigns)
    return (
      <EmptyState
        icon={<Megaphone />}
        title="Connect Google Ads on the Integrations page to see paid-acquisition performance here."
        description={!mayOpen('/integrations') && 'An owner or administrator can open that page.'}
      />
    )

  // The first campaign's currency is applied to all the amounts and sums, which are added without
  // conversion, so the campaigns need to share one currency. An empty list has no code, and its
  // zero totals use the store's own format.
  const code = campaigns[0]?.currency
  const formatPrice = (amount: number) =>
    code ? formatMoney(amount, { code, symbol: getCurrencySymbol(code) }) : store.formatPrice(amount)
  const spend = campaigns.reduce((sum, campaign) => sum + campaign.spend, 0)
  const value = campaigns.reduce((sum, campaign) => sum + campaign.value, 0)
  return (
    <>
      <StatGrid className="lg:grid-cols-3">
        <StatCard label="Ad spend (30d)" value={formatPrice(spend)} detail="across paid channels" />
        <StatCard label="Attributed value" value={formatPrice(value)} />
        <StatCard label="ROAS" value={roas({ spend, value })} detail="revenue per $1 spent" />
      </StatGrid>
      <p className="text-ink-soft text-sm">
        Paid-acquisition spend folded into your store's own numbers. As you add more ad channels, they appear
        here alongside Google — one blended view of what you spend and what it earns.
      </p>
      <ResponsiveDataList
        label="Campaigns"
        items={campaigns}
        rowKey={(row) => row.position}
        primary={(row) => row.name}
        trailing={campaignRoas}
        empty={<EmptyState title="No paid-ad activity in this window." />}
        columns={[
          { key: 'name', header: 'Campaign', mobile: 'hidden', cell: (row) => row.name },
          { key: 'spend', header: 'Spend', numeric: true, cell: (row) => formatPrice(row.spend) },
          { key: 'value', header: 'Attributed value', numeric: true, cell: (row) => formatPrice(row.value) },
          { key: 'roas', header: 'ROAS', numeric: true, mobile: 'hidden', cell: campaignRoas },
        ]}
      />
    </>
  )
}
