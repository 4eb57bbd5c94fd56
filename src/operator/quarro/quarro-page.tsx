/*
 * Gives the generator's pages one frame, so that they need to describe only their loaded content.
 * The checks run in a fixed order: pending, failed, null data, then the children function. Null is
 * a successful answer meaning that the report isn't served, so it gets an empty state and no retry
 * button.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { PageHeader, type PageHeaderProps } from '@/ui/page-header'
import { PageSkeleton, type PageSkeletonProps } from '@/ui/page-skeleton'

interface QuarroPageProps<Data> extends PageHeaderProps {
  /** Its data is null where the generator doesn't serve the report. */
  query: UseQueryResult<Data | null>
  skeleton: PageSkeletonProps
  /**
   * Description for the null case; a page whose query never gives null can leave it out.
   */
  notAvailable?: string
  children: (data: Data) => ReactNode
}

/** A page of the generator's figures: loading, not reachable, not available, or loaded. */
export function QuarroPage<Data>({
  query,
  skeleton,
  notAvailable,
  children,
  ...header
}: QuarroPageProps<Data>) {
  // Pending means no data and no error yet. A query that shows the previous page's rows as
  // placeholder data isn't pending, so paging doesn't bring the skeleton back.
  if (query.isPending) return <PageSkeleton showHeaderAction={false} {...skeleton} />
  return (
    <>
      <PageHeader className="mb-5" {...header} />
      {query.isError ? (
        <Card>
          <FailedState
            title="Quarro is not reachable"
            error={query.error.message || 'Could not reach Quarro'}
            onRetry={() => void query.refetch()}
            retrying={query.isFetching}
          />
        </Card>
      ) : query.data === null ? (
        <Card>
          <EmptyState icon={<Sparkles />} title="Not available on this Quarro" description={notAvailable} />
        </Card>
      ) : (
        <div className="flex flex-col gap-4">{children(query.data)}</div>
      )}
    </>
  )
}
