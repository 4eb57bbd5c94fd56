/*
 * Presents the RFM segmentation of a store's customers as summary cards and as a panel with a
 * segment list. Both read the same distribution query, so refreshing the panel also updates the
 * cards when they are on screen. The scoring itself is done by the service, while this code adds
 * up groups, formats shares and warns when there is little data. Choosing a segment opens a dialog
 * with the actions suggested for it.
 */
import { useQuery } from '@tanstack/react-query'
import { Lightbulb, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import {
  type RfmSegmentDistribution,
  type RfmSegmentShare,
  rfmDistributionQuery,
} from '@/services/customers/customer-rfm'
import { getRfmSegmentActions, type RfmSegment } from '@/services/customers/rfm-segments'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { LoadingState } from '@/ui/loading-state'
import { Notice } from '@/ui/notice'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SegmentBadge } from '../badges'
import { InfoDialog, PanelHeading } from '../panel-parts'
import { StatCardsGrid } from '../stat-cards-grid'

/**
 * The segments behind both high-value cards, the customer count and the revenue.
 */
const HIGH_VALUE: RfmSegment[] = ['Champions', 'Loyal Customers', 'Potential Loyalists']
/**
 * Shares no segment with the high-value group, so nobody is counted in both. Segments in neither
 * list appear in the total alone, so the two groups needn't add up to it.
 */
const AT_RISK: RfmSegment[] = ['At Risk', 'Cannot Lose Them', 'About to Sleep']

/**
 * Fixed explanations for the card at the foot of the panel, independent of the store's data.
 */
const MEASURES = [
  { label: 'Recency:', value: 'How recently a customer made a purchase' },
  { label: 'Frequency:', value: 'How often they make purchases' },
  { label: 'Monetary:', value: 'How much money they spend' },
]

/**
 * Works for counts and revenue alike. A segment missing from the figures counts as 0: with 3
 * Champions, 2 Loyal Customers and no entry for Potential Loyalists, the high-value sum is 5.
 * Without that fallback the sum would become NaN.
 */
const sumOf = (figures: Record<string, number>, segments: RfmSegment[]) =>
  segments.reduce((sum, segment) => sum + (figures[segment] ?? 0), 0)

/**
 * Reads isLoading and data directly, without QueryState, so a failed first load leaves the cards
 * with undefined values and no error message from here.
 */
export function RfmSummary() {
  const { formatPrice } = useCurrency()
  const { data, isLoading } = useQuery(rfmDistributionQuery(useStoreId()))
  // Builds the value and percentage of one card, to be spread in next to its label. With 5 of 40
  // customers in the group, the card shows 5 and "12.5%".
  const group = (segments: RfmSegment[]) => {
    // No sublabel before the data is there, since a percentage would have nothing to rest on.
    if (!data) return { value: undefined }
    const value = sumOf(data.segmentCounts, segments)
    // A store without customers gets "0%" outright, as 0 divided by 0 would print "NaN%".
    return {
      value,
      sublabel: data.totalCustomers ? `${((value / data.totalCustomers) * 100).toFixed(1)}%` : '0%',
    }
  }
  // The revenue is formatted once data exists, so the card has no value until then instead of a
  // price of zero.
  return (
    <StatCardsGrid
      loading={isLoading}
      metrics={[
        { label: 'Total Customers', value: data?.totalCustomers },
        { label: 'High Value', ...group(HIGH_VALUE) },
        { label: 'At Risk', ...group(AT_RISK) },
        { label: 'High Value Revenue', value: data && formatPrice(sumOf(data.segmentRevenue, HIGH_VALUE)) },
      ]}
    />
  )
}

/**
 * Takes the whole distribution as its props, which is why the panel spreads it in. It sits above
 * the segments and doesn't hide them.
 */
function LimitedDataWarning({ totalCustomers, segments }: RfmSegmentDistribution) {
  // Strictly below 10: a store with 9 customers gets the warning, one with 10 doesn't on this
  // ground.
  const areFew = totalCustomers < 10
  const areAlike = segments.every(({ count }) => count <= 1)
  // Either ground is enough for the notice, and each adds its own point to the list, so a very
  // small store can see both.
  if (!areFew && !areAlike) return null
  return (
    <Notice tone="warning" title="Limited Data for RFM Analysis">
      <p>RFM analysis works best with a larger, more diverse customer base. Current limitations:</p>
      <ul className="my-1 list-disc pl-5">
        {areFew && (
          <li>
            You have {formatCount(totalCustomers, 'customer')}. For accurate segmentation, we recommend at
            least <strong>20-50 customers</strong> with purchase history.
          </li>
        )}
        {areAlike && (
          <li>
            Most customers have similar purchase patterns (1 transaction each). RFM scoring requires{' '}
            <strong>varied purchase frequencies</strong> across customers to generate meaningful segments.
          </li>
        )}
      </ul>
      <p>
        <strong>Tip:</strong> As you accumulate more sales data and customers make repeat purchases, the RFM
        segments will become more accurate and actionable.
      </p>
    </Notice>
  )
}

/**
 * Expects a percentage from 0 to 100, not a fraction, as it doubles as the bar's CSS width. The
 * text is rounded and the bar isn't: 33.333 prints "33.3%". The bar is hidden from screen readers
 * because the number beside it says the same.
 */
function Share({ percentage }: RfmSegmentShare) {
  return (
    <span className="inline-flex items-center gap-2 tabular-nums">
      <span aria-hidden="true" className="h-1.5 w-28 overflow-hidden rounded-full bg-ink/8">
        <span className="block h-full bg-brand-600" style={{ width: `${percentage}%` }} />
      </span>
      {percentage.toFixed(1)}%
    </span>
  )
}

/**
 * Segments without customers are left out and the rest run from the largest to the smallest. The
 * filter makes a new array first, and that matters: sort works in place and would otherwise
 * reorder the cached query data that other components read.
 */
export function RfmAnalysisPanel() {
  const { formatPrice } = useCurrency()
  const query = useQuery(rfmDistributionQuery(useStoreId()))
  // Changes the description alone. Nothing here removes wholesale customers from the figures.
  const sellsWholesale = useB2BEnabled()
  // Keeps the name and not the row, as the badge and the suggested actions are both looked up by
  // name. The dialog thus stays open and correct when a refresh brings new counts.
  const [openedSegment, setOpenedSegment] = useState<RfmSegment>()
  // Used for the desktop column and for the mobile heading of a row.
  const badge = ({ name }: RfmSegmentShare) => <SegmentBadge segment={name} />
  // React Query keeps the last data when a refetch fails. Dropping it on error hands QueryState a
  // failure without data, so old figures don't pass for current ones. The refresh button follows
  // isFetching, which is also true for refetches in the background, where isLoading would stay
  // false.
  return (
    <QueryState
      query={query.isError ? { ...query, data: undefined } : query}
      loading={<LoadingState>Loading RFM Analysis...</LoadingState>}
      errorTitle="Failed to load RFM analysis. Please try again."
      errorDescription=""
    >
      {(distribution: RfmSegmentDistribution) => (
        <div className="flex flex-col gap-4">
          <PanelHeading
            title="RFM Analysis"
            description={`Customer segmentation based on Recency, Frequency, and Monetary value${
              sellsWholesale ? '. Who buys only wholesale is left out.' : ''
            }`}
            action={
              <Button icon={<RefreshCw />} busy={query.isFetching} onClick={() => query.refetch()}>
                Refresh
              </Button>
            }
          />
          <LimitedDataWarning {...distribution} />
          <div className="text-sm">
            <h3 className="font-medium text-ink">Customer Segments</h3>
            <p className="text-ink-soft">Click a segment to view recommendations</p>
          </div>
          <ResponsiveDataList
            label="Customer segments"
            items={distribution.segments.filter(({ count }) => count > 0).sort((a, b) => b.count - a.count)}
            rowKey={({ name }) => name}
            columns={[
              { key: 'segment', header: 'Segment', mobile: 'hidden', cell: badge },
              {
                key: 'count',
                header: 'Customers',
                mobile: 'hidden',
                numeric: true,
                // Hidden on mobile, where the trailing text joins count and revenue.
                cell: ({ count }) => count,
              },
              {
                key: 'revenue',
                header: 'Revenue',
                mobile: 'hidden',
                numeric: true,
                cell: ({ revenue }) => formatPrice(revenue),
              },
              { key: 'share', header: 'Share', cell: (segment) => <Share {...segment} /> },
            ]}
            primary={badge}
            trailing={({ count, revenue }) => `${count} · ${formatPrice(revenue)}`}
            onRowClick={({ name }) => setOpenedSegment(name)}
            actionsHeader="Actions"
            actions={({ name }) => (
              <IconButton
                size="sm"
                label="View recommendations for this segment"
                icon={<Lightbulb />}
                onClick={() => setOpenedSegment(name)}
              />
            )}
            empty={<EmptyState title="No segments with customers yet" />}
          />
          <Card title="What is RFM Analysis?">
            <div className="flex flex-col gap-3 text-ink-soft text-sm">
              <p>
                RFM (Recency, Frequency, Monetary) analysis is a marketing technique that segments customers
                based on:
              </p>
              <DetailList items={MEASURES} />
              <p>
                Each customer receives a score of 1-5 for each metric, allowing you to identify your most
                valuable customers and those who need attention.
              </p>
            </div>
          </Card>
          {openedSegment && (
            <InfoDialog
              size="sm"
              title="Marketing Recommendations"
              description={<SegmentBadge segment={openedSegment} />}
              onClose={() => setOpenedSegment(undefined)}
            >
              <ol className="list-decimal space-y-2 pl-5">
                {getRfmSegmentActions(openedSegment).map((action) => (
                  <li key={action}>{action}</li>
                ))}
              </ol>
            </InfoDialog>
          )}
        </div>
      )}
    </QueryState>
  )
}
