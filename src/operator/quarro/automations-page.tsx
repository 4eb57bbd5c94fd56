/*
 * Summarises the proposals raised automatically for storefronts and what became of them. A single
 * query supplies the whole report: stat cards at the top, a warning if proposals have gone stale,
 * and two tallies below. Both tallies are turned into the same pair of key and count, so one small
 * component can render either of them.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { titleCaseWords } from '@/foundation/text/words'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { ListSection } from '../list-section'
import { QuarroPage } from './quarro-page'
import { automationsQuery } from './quarro-service'

/**
 * The shape that Object.entries gives, so the counts by status fit without conversion, while the
 * categories are mapped into it.
 */
type Tally = [key: string, proposals: number]

/**
 * The key is kept raw in the data and made readable only for display, so it can still serve as the
 * row key.
 */
const nameOf = ([key]: Tally) => titleCaseWords(key)
const proposalsOf = ([, proposals]: Tally) => proposals.toLocaleString()
/**
 * Colours the figure only above zero, so a count of 0 looks like any ordinary number.
 */
const worrying = (count: number) => (
  <span className={count > 0 ? 'text-warning-ink' : ''}>{count.toLocaleString()}</span>
)

/**
 * Both columns are hidden on mobile, where the name and the count are shown through primary and
 * trailing. The keys identify the rows, so they must not repeat within one tally.
 */
function Proposals({
  title,
  by,
  rows,
  empty,
}: {
  title: string
  by: string
  rows: Tally[]
  empty: ReactNode
}) {
  return (
    <ListSection title={title}>
      <ResponsiveDataList
        label={title}
        items={rows}
        rowKey={([key]) => key}
        primary={nameOf}
        trailing={proposalsOf}
        columns={[
          { key: 'name', header: by, mobile: 'hidden', className: 'text-ink', cell: nameOf },
          { key: 'proposals', header: 'Proposals', mobile: 'hidden', numeric: true, cell: proposalsOf },
        ]}
        empty={empty}
      />
    </ListSection>
  )
}

export default function QuarroAutomationsPage() {
  const query = useQuery(automationsQuery)
  // Accepted adds up three separate counts: with 12 automatic, 30 by merchants and 5 unattributed
  // it shows 47. Its detail line names only the first two, so the parts read 12 and 30, and the
  // paragraph at the bottom accounts for the other 5. That paragraph appears only when there are
  // some. The remaining fields stay together in report. An empty byStatus object gives no entries,
  // and an empty topCategories no rows, so each tally falls back to its own empty state.
  return (
    <QuarroPage
      title="Quarro Automations"
      description="Proposals raised automatically for merchant storefronts, and whether they are being acted on."
      notAvailable="The Quarro this deployment points at does not report automation activity yet. This page shows real figures as soon as it does."
      query={query}
      skeleton={{ statCards: 4, body: 'table' }}
    >
      {({ autoAppliedCount, merchantApprovedCount, unattributedAcceptedCount, ...report }) => (
        <>
          <StatGrid>
            <StatCard
              label="Apps with automation on"
              value={report.appsEnabled.toLocaleString()}
              detail={`${report.appsWithAutoApply.toLocaleString()} applying changes automatically`}
            />
            <StatCard
              label="Waiting too long"
              value={worrying(report.staleCount)}
              detail="Notified once, never acted on"
            />
            <StatCard
              label="Overdue for a scan"
              value={worrying(report.appsOverdueForScan)}
              detail="Including never scanned"
            />
            <StatCard
              label="Accepted"
              value={(autoAppliedCount + merchantApprovedCount + unattributedAcceptedCount).toLocaleString()}
              detail={`${autoAppliedCount.toLocaleString()} automatic · ${merchantApprovedCount.toLocaleString()} by merchant`}
            />
          </StatGrid>
          {report.staleCount > 0 && (
            <Notice tone="warning">
              {report.staleCount.toLocaleString()} proposals have been waiting past the reminder window. Each
              one is a change that was built and previewed but never accepted or dismissed — if this number
              keeps climbing, merchants are not seeing the notifications.
            </Notice>
          )}
          <div className="grid gap-4 lg:grid-cols-2">
            <Proposals
              title="By status"
              by="Status"
              rows={Object.entries(report.byStatus)}
              empty={
                <EmptyState
                  title="No proposals yet"
                  description="Nothing has been raised for any storefront."
                />
              }
            />
            <Proposals
              title="Most common categories"
              by="Category"
              rows={report.topCategories.map(({ category, count }) => [category, count])}
              empty={
                <EmptyState title="Nothing to show" description="No proposals have been categorised yet." />
              }
            />
          </div>
          {unattributedAcceptedCount > 0 && (
            <p className="text-ink-soft text-xs">
              {unattributedAcceptedCount.toLocaleString()} accepted proposals predate the record of who
              accepted them, so they are counted separately rather than assigned to either side.
            </p>
          )}
        </>
      )}
    </QuarroPage>
  )
}
