/*
 * Shows how a store's products would be pushed to one channel. Depending on the preview it renders
 * a loading skeleton, a retry message, an empty message, or a card with totals, feed settings and
 * a table of items. Rows show the item's issues and raw payload, and their fix button passes the
 * item up through onFix; loading and retrying are also left to the parent.
 */
import { PackageSearch } from 'lucide-react'
import {
  type ChannelPreview,
  type ChannelPreviewItem,
  channelLabel,
} from '@/services/integrations/sales-channels'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { TableSkeleton } from '@/ui/table-skeleton'
import { FixButton } from './fixes/fix-button'

/**
 * Only the rejected status counts as needing fixes; other statuses show as Ready.
 */
const statusOf = ({ status }: ChannelPreviewItem) =>
  status === 'rejected' ? <Badge tone="danger">Needs fixes</Badge> : <Badge tone="success">Ready</Badge>

/**
 * The three columns hidden on mobile are repeated below as the list's primary, secondary and
 * trailing content, so a change to one of them usually belongs in both places.
 */
const COLUMNS: DataListColumn<ChannelPreviewItem>[] = [
  {
    key: 'sku',
    header: 'SKU',
    mobile: 'hidden',
    className: 'whitespace-nowrap font-medium text-ink',
    cell: ({ sku }) => sku,
  },
  { key: 'name', header: 'Name', mobile: 'hidden', cell: ({ name }) => name },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
  {
    key: 'issues',
    header: 'Issues',
    cell: ({ errors }) =>
      errors.length ? (
        <span className="whitespace-normal text-danger-ink">
          {errors.map(({ message }) => message).join(', ')}
        </span>
      ) : (
        '—'
      ),
  },
  {
    key: 'payload',
    header: 'Payload',
    // Payloads are pretty-printed JSON inside a closed details element; a missing one shows a
    // dash.
    cell: ({ payload }) =>
      payload ? (
        <details>
          <summary className="cursor-pointer text-brand-700">View</summary>
          <pre className="mt-2 max-h-64 max-w-[min(28rem,60vw)] overflow-auto rounded-md bg-canvas p-2 text-left text-xs">
            {JSON.stringify(payload, null, 2)}
          </pre>
        </details>
      ) : (
        '—'
      ),
  },
]

interface PreviewTabProps {
  provider: string
  preview: ChannelPreview | null | undefined
  isLoading: boolean
  onRetry: () => void
  onFix: (item: ChannelPreviewItem) => void
}

export function PreviewTab({ provider, preview, isLoading, onRetry, onFix }: PreviewTabProps) {
  // The skeleton needs an undefined preview. During a refetch an existing preview stays on screen,
  // and a null one keeps the retry message with its button busy.
  if (preview === undefined && isLoading) return <TableSkeleton />
  // Covers null as well as an undefined preview once loading has ended.
  if (!preview) {
    return (
      <EmptyState
        title="Couldn't load preview"
        description={`We couldn't generate a preview for ${channelLabel(provider)} right now.`}
        action={
          <Button busy={isLoading} onClick={onRetry}>
            Retry
          </Button>
        }
      />
    )
  }
  const { summary, config, items } = preview
  if (items.length === 0) {
    return (
      <EmptyState
        icon={<PackageSearch />}
        title="No products to preview"
        description="Add online-enabled products to see how they'd be pushed."
      />
    )
  }
  return (
    <Card
      flush
      title={
        <>
          {summary.total} products · <span className="text-success-ink">{summary.ready} ready</span> ·{' '}
          <span className="text-warning-ink">{summary.rejected} need fixes</span>
        </>
      }
      description={`Currency: ${config.target_currency || '—'} · Feed label: ${config.feed_label || '—'} · Content language: ${config.content_language || '—'}`}
    >
      <ResponsiveDataList
        label="Preview"
        items={items}
        columns={COLUMNS}
        rowKey={({ variant_id, sku }) => variant_id ?? sku}
        primary={({ sku }) => sku}
        secondary={({ name }) => name}
        trailing={statusOf}
        actionsHeader="Fix"
        actions={(item) => <FixButton item={item} onFix={onFix} />}
      />
    </Card>
  )
}
