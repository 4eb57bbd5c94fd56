import { BookOpen, PlugZap, RotateCw } from 'lucide-react'
import { useState } from 'react'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { ProviderCard } from '@/shared/providers/provider-card'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import type { QuickBooksStatus } from '../connector-statuses'
import { useCardError } from '../use-card-error'
import { INTEGRATION_SETTINGS_KEY } from '../use-integration-settings'
import { AccountMappingBox } from './account-mapping-box'
import { QuickBooksFacts } from './quickbooks-facts'
import {
  disconnectQuickBooks,
  MAPPING_KEY,
  QUEUE_KEY,
  saveMapping,
  startQuickBooksConnect,
  syncQuickBooksNow,
  testQuickBooks,
} from './quickbooks-service'

interface QuickBooksCardProps {
  storeId: string
  status: QuickBooksStatus
  startsOpen: boolean
}

export function QuickBooksCard({ storeId, status, startsOpen }: QuickBooksCardProps) {
  const platform = usePlatformDisplayName()
  const { confirmDisconnect, dialog } = useConfirmDialog()
  const [isSwitchedOn, setIsSwitchedOn] = useState(status.connected)
  const { error, clear, reportsAs } = useCardError()
  const connect = useStoreMutation({
    mutationFn: startQuickBooksConnect,
    ...reportsAs('Could not start QuickBooks connect'),
  })
  // It can find that the sign-in has expired, which disconnects the store.
  const test = useStoreMutation({
    mutationFn: testQuickBooks,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    errorToast: false,
  })
  const sync = useStoreMutation({
    mutationFn: syncQuickBooksNow,
    invalidates: [QUEUE_KEY, INTEGRATION_SETTINGS_KEY],
    errorToast: false,
  })
  const save = useStoreMutation({
    mutationFn: saveMapping,
    invalidates: [QUEUE_KEY, MAPPING_KEY],
    ...reportsAs('Could not save mapping'),
  })
  const disconnect = useStoreMutation({
    mutationFn: disconnectQuickBooks,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    onSuccess: () => setIsSwitchedOn(false),
    ...reportsAs('Could not disconnect QuickBooks.'),
  })
  const isBusy = [connect, test, sync, disconnect].some(({ isPending }) => isPending)
  const latest = sync.submittedAt > save.submittedAt ? sync : save

  function run(action: { mutate: () => void }) {
    clear()
    action.mutate()
  }

  async function askToDisconnect() {
    const message = 'New journal entries will stop syncing to QuickBooks. Your QuickBooks data is untouched.'
    if (await confirmDisconnect('QuickBooks', message)) run(disconnect)
  }

  function toggle(isOn: boolean) {
    setIsSwitchedOn(isOn)
    if (isOn && !status.connected) run(connect)
    if (!isOn && status.connected) void askToDisconnect()
  }

  return (
    <>
      <ProviderCard
        title="QuickBooks"
        description="Mirror every sale, refund, and expense into QuickBooks Online, so your books stay in sync."
        icon={BookOpen}
        enabled={isSwitchedOn || status.connected}
        onToggle={toggle}
        startsOpen={startsOpen}
        warning={isSwitchedOn && !status.connected ? 'Not connected' : undefined}
        badge={status.connected ? 'Connected' : undefined}
      >
        {status.connected ? (
          <>
            <QuickBooksFacts storeId={storeId} status={status} />
            <AccountMappingBox
              storeId={storeId}
              isSaving={save.isPending}
              onSave={(mappings) => run({ mutate: () => save.mutate(mappings) })}
            />
            {test.data && <Notice tone="success">{test.data}</Notice>}
            {latest.data && <Notice>{latest.data}</Notice>}
            <div className="flex flex-wrap gap-2">
              <Button icon={<PlugZap />} busy={test.isPending} disabled={isBusy} onClick={() => run(test)}>
                Test connection
              </Button>
              <Button icon={<RotateCw />} busy={sync.isPending} disabled={isBusy} onClick={() => run(sync)}>
                Sync now
              </Button>
              <Button variant="ghost" disabled={isBusy} onClick={askToDisconnect}>
                {isBusy ? 'Working…' : 'Disconnect'}
              </Button>
            </div>
          </>
        ) : (
          <>
            <p className="text-ink-soft text-sm">
              Authorize {platform} to post journal entries into your QuickBooks Online company. Every sale,
              refund, and expense is mirrored automatically — your {platform} books remain the record of
              truth.
            </p>
            <Button
              variant="primary"
              className="self-start"
              busy={connect.isPending}
              onClick={() => run(connect)}
            >
              {connect.isPending ? 'Redirecting…' : 'Connect QuickBooks'}
            </Button>
          </>
        )}
      </ProviderCard>
      {/* Outside the card, whose switch also works while it is folded, and which changes with an expired sign-in. */}
      {error && <Notice tone="danger">{error}</Notice>}
      {test.error && (
        <Notice tone="danger">Connection problem: {getEdgeErrorMessage(test.error, 'Test failed')}</Notice>
      )}
      {latest === sync && sync.error && (
        <Notice tone="danger">Sync problem: {getEdgeErrorMessage(sync.error, 'Sync failed')}</Notice>
      )}
      {dialog}
    </>
  )
}
