/*
 * Reports how the errors of generated storefronts stand: totals and rates at the top, then the
 * faults that reach the most storefronts. Small helpers turn a fault into its title, fingerprint
 * and reach badge, and serve both the compact row and the table columns, so the two layouts can't
 * drift apart. When at least one listed fault is shared, a notice follows the list.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import { Badge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { ListSection } from '../list-section'
import type { StorefrontFault } from './quarro-answers'
import { QuarroPage } from './quarro-page'
import { storefrontHealthQuery } from './quarro-service'
import { TwoLines } from './two-lines'

/**
 * The ratio is a fraction of 1, rounded to a whole percent: 0.874 gives 87%, and 0.996 gives 100%.
 * Null is tested explicitly because 0 must show as 0%, not as missing data.
 */
const formatRatioPercent = (ratio: number | null) =>
  ratio === null ? 'No data' : `${Math.round(ratio * 100)}%`
/**
 * One test decides both the warning tone of a badge and the notice under the list, so they agree
 * on what counts as shared: 2 storefronts do, 1 doesn't.
 */
const isShared = (fault: StorefrontFault) => fault.affectedStorefronts > 1
/**
 * The schema turns a missing message into '', which lets the fingerprint take its place as the
 * title.
 */
const titleOf = (fault: StorefrontFault) => fault.sampleMessage || fault.fingerprint
/**
 * Gives '' when there is no message, because titleOf already shows the fingerprint then. TwoLines
 * leaves out an empty detail, so the fingerprint isn't repeated under itself.
 */
const fingerprintOf = (fault: StorefrontFault) =>
  fault.sampleMessage && <span className="font-mono">{fault.fingerprint}</span>
/**
 * The unit is for places without a column header: the compact row reads "12 storefronts", while
 * the table cell shows just 12.
 */
const reachOf = (fault: StorefrontFault, unit = '') => (
  <Badge tone={isShared(fault) ? 'warning' : 'neutral'}>
    {fault.affectedStorefronts.toLocaleString() + unit}
  </Badge>
)

export default function StorefrontHealthPage() {
  // A generator that doesn't serve this report gives null, which QuarroPage answers with the
  // notAvailable text; the function below therefore needs no null check. Nothing here sorts the
  // faults: they are passed on in the order in which they were received.
  const query = useQuery(storefrontHealthQuery)
  return (
    <QuarroPage
      title="Storefront Health"
      description="Errors reported by generated storefronts, grouped so a fault affecting many merchants is visible as one problem rather than many."
      notAvailable="The Quarro this deployment points at does not report storefront errors yet. This page shows real figures as soon as it does."
      query={query}
      skeleton={{ statCards: 4, body: 'table' }}
    >
      {({ autoFixSuccessRate, reopenRate, topFingerprints, ...report }) => (
        <>
          <StatGrid>
            <StatCard
              label="Open errors"
              value={report.totalOpen.toLocaleString()}
              detail={`${report.awaitingReview.toLocaleString()} awaiting review`}
            />
            <StatCard
              label="Fixed (7 days)"
              value={report.fixedLast7Days.toLocaleString()}
              detail={`${report.revertedLast7Days.toLocaleString()} reverted`}
            />
            <StatCard
              label="Automatic fixes that held"
              value={formatRatioPercent(autoFixSuccessRate)}
              detail={autoFixSuccessRate === null ? 'Nothing fixed yet' : 'Of fixes applied'}
            />
            <StatCard
              label="Came back after a fix"
              value={formatRatioPercent(reopenRate)}
              detail={reopenRate === null ? 'Nothing fixed yet' : 'Of errors closed'}
            />
          </StatGrid>
          <ListSection
            title="Faults affecting the most storefronts"
            description="Ordered by how many storefronts each fault touches. A fault spanning many storefronts usually comes from something shared rather than from anything a merchant changed."
          >
            <ResponsiveDataList
              label="Faults"
              items={topFingerprints}
              rowKey={(fault) => fault.fingerprint}
              primary={titleOf}
              secondary={fingerprintOf}
              trailing={(fault) => reachOf(fault, ' storefronts')}
              columns={[
                {
                  key: 'fault',
                  header: 'Fault',
                  mobile: 'hidden',
                  className: 'whitespace-normal',
                  // The same two helpers feed primary and secondary above, so this column is
                  // hidden on mobile, where it would repeat them.
                  cell: (fault) => <TwoLines detail={fingerprintOf(fault)}>{titleOf(fault)}</TwoLines>,
                },
                {
                  key: 'storefronts',
                  header: 'Storefronts',
                  mobile: 'hidden',
                  numeric: true,
                  cell: (fault) => reachOf(fault),
                },
                {
                  key: 'occurrences',
                  header: 'Occurrences',
                  numeric: true,
                  mobile: 'meta',
                  cell: (fault) => fault.occurrences.toLocaleString(),
                },
              ]}
              empty={
                <EmptyState
                  icon={<CircleCheck />}
                  title="No errors reported"
                  description="No generated storefront has reported a fault."
                />
              }
            />
          </ListSection>
          {topFingerprints.some(isShared) && (
            <Notice tone="warning">
              At least one fault is affecting more than one storefront. Those are worth looking at first — a
              single merchant cannot tell that their problem is shared, so nobody reports it as one.
            </Notice>
          )}
        </>
      )}
    </QuarroPage>
  )
}
