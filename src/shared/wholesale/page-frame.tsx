import type { ReactNode } from 'react'
import { QueryState, type QueryStateProps } from '@/shared/lists/query-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatCard, type StatCardProps, StatGrid } from '@/ui/stat-card'
import { useReadMissing } from '@/ui/use-read-missing'

interface PageFrameProps<Data> extends Pick<QueryStateProps<Data>, 'query' | 'errorTitle' | 'children'> {
  title: string
  description: string
  statCards: number
  /** Nothing that was loaded matches the filters. */
  isMissing?: boolean
  action?: ReactNode
}

/** A wholesale or procurement page: its skeleton or failure, then the heading above its content. */
export function PageFrame<Data>({
  title,
  description,
  statCards,
  isMissing = false,
  action,
  children,
  ...state
}: PageFrameProps<Data>) {
  useReadMissing(isMissing, state.query.refetch)
  return (
    <QueryState {...state} pageTitle={title} loading={<PageSkeleton statCards={statCards} />}>
      {(data) => (
        <div className="flex flex-col gap-4">
          <PageHeader title={title} description={description} actions={action} />
          {children(data)}
        </div>
      )}
    </QueryState>
  )
}

export function Figures({ cards }: { cards: (StatCardProps & { label: string })[] }) {
  return (
    <StatGrid>
      {cards.map((card) => (
        <StatCard key={card.label} {...card} />
      ))}
    </StatGrid>
  )
}

/** Long lists that are not paged scroll in a container, which renders only the visible rows. */
export const heightFor = (rows: readonly unknown[]) => (rows.length > 100 ? '70dvh' : undefined)
