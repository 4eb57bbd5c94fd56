/*
 * Lists the products that channels have rejected, grouped into one card per channel. The
 * rejections come from their own query, while the item handed to the fix button is looked up in
 * the previews passed in, because the button and dialog work from a preview item's errors. A
 * chosen item goes to the parent together with its channel.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type ChannelPreviewItem, SALES_CHANNELS } from '@/services/integrations/sales-channels'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { type ChannelItemStatus, type ChannelPreviews, rejectionsQuery } from './channels-service'
import { FixButton } from './fixes/fix-button'

/**
 * One line per reason, with the field in front and the code behind when present, as in image:
 * Missing (required).
 */
function reasonsOf({ reasons }: ChannelItemStatus) {
  if (reasons.length === 0) return '—'
  return reasons.map(({ field, message, code }) => (
    <span key={`${field} ${message}`} className="block whitespace-normal">
      {field && `${field}: `}
      <span className="text-danger-ink">{message}</span>
      {code && <span className="text-xs"> ({code})</span>}
    </span>
  ))
}

interface RejectionsTabProps {
  storeId: string
  previews: ChannelPreviews | undefined
  onFix: (item: ChannelPreviewItem, provider: string) => void
}

export function RejectionsTab({ storeId, previews, onFix }: RejectionsTabProps) {
  const timeZone = useStoreTimezone()
  // Used by the column and by the secondary line, so both show the time in the store's time zone.
  const checkedAt = (row: ChannelItemStatus) => formatStoreDateTime(row.last_checked_at, timeZone)
  const columns: DataListColumn<ChannelItemStatus>[] = [
    {
      key: 'sku',
      header: 'SKU',
      mobile: 'hidden',
      className: 'font-medium text-ink',
      cell: ({ sku }) => sku,
    },
    { key: 'reasons', header: 'Reasons', cell: reasonsOf },
    { key: 'checked', header: 'Last checked', mobile: 'hidden', cell: checkedAt },
  ]
  return (
    <QueryState
      query={useQuery(rejectionsQuery(storeId))}
      errorTitle="Failed to load rejections."
      empty={
        <EmptyState
          icon={<CircleCheck />}
          title="No rejected items"
          description="Products rejected by a channel will appear here, with the reasons to fix."
        />
      }
    >
      {(rejections) =>
        SALES_CHANNELS.map(({ value, label }) => {
          // Cards follow the order of SALES_CHANNELS, not that of the rejections. The fix button
          // further down matches by SKU: it stays a dash while the previews are loading, when the
          // preview has no such SKU, or when that item has no missing field that can be fixed.
          const rows = rejections.filter(({ provider }) => provider === value)
          // Without this a channel would get a card saying 0 rejected.
          if (rows.length === 0) return null
          return (
            <Card
              key={value}
              flush
              title={label}
              actions={<Badge tone="danger">{rows.length} rejected</Badge>}
            >
              <ResponsiveDataList
                label={`Rejected by ${label}`}
                items={rows}
                columns={columns}
                maxHeight="60dvh"
                rowKey={({ id }) => id}
                primary={({ sku }) => sku}
                secondary={(row) => `Last checked ${checkedAt(row)}`}
                actionsHeader="Fix"
                actions={(row) => (
                  <FixButton
                    item={previews?.[value]?.items.find(({ sku }) => sku === row.sku)}
                    onFix={(item) => onFix(item, value)}
                  />
                )}
              />
            </Card>
          )
        })
      }
    </QueryState>
  )
}
