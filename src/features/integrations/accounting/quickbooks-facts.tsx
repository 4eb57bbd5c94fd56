import { useQuery } from '@tanstack/react-query'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Badge } from '@/ui/badge'
import { DetailList } from '@/ui/detail-list'
import { Notice } from '@/ui/notice'
import type { QuickBooksStatus } from '../connector-statuses'
import { queueQuery } from './quickbooks-service'

const QUEUE_STATES = [
  ['sent', 'success'],
  ['pending', 'neutral'],
  ['skipped', 'warning'],
  ['failed', 'danger'],
] as const

export function QuickBooksFacts({ storeId, status }: { storeId: string; status: QuickBooksStatus }) {
  const platform = usePlatformDisplayName()
  const timeZone = useStoreTimezone()
  const { queue = {}, problem } = useQuery(queueQuery(storeId)).data ?? {}
  const states = QUEUE_STATES.filter(([state]) => queue[state])
  return (
    <>
      <div className="text-sm">
        <p className="font-medium text-success-ink">
          {status.realmId ? `Connected — company ${status.realmId}.` : 'Connected.'}
        </p>
        <p className="mt-1 text-ink-soft">
          Journal entries post to QuickBooks automatically, a minute after each sale, refund, or expense. Your{' '}
          {platform} books stay the record of truth — this is a one-way copy for your accountant. Opening
          balances are no entries: type them in there.
        </p>
      </div>
      <DetailList
        className="max-w-sm"
        items={[
          { label: 'Connected', value: formatStoreDateTime(status.connectedAt, timeZone) },
          { label: 'Last sync', value: formatStoreDateTime(status.lastSyncAt, timeZone) },
        ]}
      />
      {states.length > 0 && (
        <div className="flex flex-wrap gap-2">
          {states.map(([state, tone]) => (
            <Badge key={state} tone={tone}>{`${queue[state]} ${state}`}</Badge>
          ))}
        </div>
      )}
      {problem && (
        <Notice tone="warning" title="Some entries are not in QuickBooks yet">
          {`${problem.replace(/\.?$/, '.')} Those that wait are sent again by themselves; those that failed, with “Sync now”.`}
        </Notice>
      )}
    </>
  )
}
