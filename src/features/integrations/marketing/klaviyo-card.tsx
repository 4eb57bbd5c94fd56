/*
 * Connects, tests, syncs and disconnects a store's Klaviyo account from one card. The status prop
 * decides whether the card shows the connection or the ways to connect; local state holds only the
 * switch, the chosen method and the open dialog. Mutations that can change the status invalidate
 * the integration settings, which is how a new status reaches the card. A permission check follows
 * a saved key and a completed sign-in, and its result stays in the check mutation, where the card
 * and the dialog both read it.
 */
import { Megaphone } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { ProviderCard } from '@/shared/providers/provider-card'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { RadioGroup } from '@/ui/radio-group'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import type { KlaviyoStatus } from '../connector-statuses'
import { useCardError } from '../use-card-error'
import { INTEGRATION_SETTINGS_KEY } from '../use-integration-settings'
import { KlaviyoConnectDialog } from './klaviyo-connect-dialog'
import { KlaviyoConnection } from './klaviyo-connection'
import { KlaviyoKeyForm } from './klaviyo-key-form'
import { KlaviyoPermissionCheckDialog } from './klaviyo-permission-check-dialog'
import {
  backfillKlaviyo,
  checkKlaviyo,
  disconnectKlaviyo,
  saveKlaviyoKey,
  startKlaviyoConnect,
} from './klaviyo-service'

const METHODS = [
  { value: 'oauth', label: 'Connect with Klaviyo' },
  { value: 'api_key', label: 'Use a private key' },
]

interface KlaviyoCardProps {
  storeId: string
  status: KlaviyoStatus
  startsOpen: boolean
  /**
   * Acknowledged through onConsumedJustConnected once the check for the new connection has been
   * started.
   */
  justConnected: boolean
  onConsumedJustConnected: () => void
}

export function KlaviyoCard({
  storeId,
  status,
  startsOpen,
  justConnected,
  onConsumedJustConnected,
}: KlaviyoCardProps) {
  const platform = usePlatformDisplayName()
  // Separate from status.connected so that the card can be on before a connection exists; that
  // combination shows the 'Not connected' warning.
  const [isSwitchedOn, setIsSwitchedOn] = useState(status.connected)
  const [method, setMethod] = useState(status.authMode ?? 'oauth')
  // A single value for both dialogs, so the connect and permission dialogs cannot be open
  // together.
  const [dialog, setDialog] = useState<'connect' | 'permissions' | null>(null)
  // True only for a check repeated from inside the permission dialog, which receives it as
  // staleToken.
  const [isRecheck, setIsRecheck] = useState(false)
  // One error slot serves sync, connect, saveKey and disconnect, so each new action has to clear
  // it or an earlier failure would stay on screen.
  const { error, clear, reportsAs } = useCardError()
  const { confirmDisconnect, dialog: question } = useConfirmDialog()
  const invalidates = [INTEGRATION_SETTINGS_KEY]
  // A check can find that the sign-in has expired, which disconnects the store.
  const check = useStoreMutation({ mutationFn: checkKlaviyo, invalidates })
  const sync = useStoreMutation({
    mutationFn: backfillKlaviyo,
    invalidates,
    ...reportsAs('Sync failed.'),
  })
  // Invalidates nothing, because starting the sign-in does not yet connect the store.
  const connect = useStoreMutation({
    mutationFn: startKlaviyoConnect,
    ...reportsAs('Could not start Klaviyo connect'),
  })
  const saveKey = useStoreMutation({
    mutationFn: saveKlaviyoKey,
    invalidates,
    // Wrapped in a function so that the mutation's result does not land in runCheck's again
    // parameter, where a truthy value would mark the first check as a repeat.
    onSuccess: () => runCheck(),
    ...reportsAs('Could not save key'),
  })
  const disconnect = useStoreMutation({
    mutationFn: disconnectKlaviyo,
    invalidates,
    // Without the first step the switch would keep the card enabled after the status turns to
    // disconnected; without the reset the old check result would appear as the health of the next
    // connection.
    onSuccess: () => {
      setIsSwitchedOn(false)
      check.reset()
    },
    ...reportsAs('Could not disconnect Klaviyo.'),
  })
  const isBusy = connect.isPending || disconnect.isPending

  function run(action: { mutate: () => void }) {
    clear()
    action.mutate()
  }

  // Opens the dialog before the answer is in, so it first shows the pending check and then its
  // result.
  function runCheck(again = false): void {
    setIsRecheck(again)
    setDialog('permissions')
    run(check)
  }

  // An effect event sees the current runCheck and callback without making them dependencies of the
  // effect below.
  const checkNewConnection = useEffectEvent(() => {
    runCheck()
    onConsumedJustConnected()
  })
  // The sign-in flag may arrive before the settings report a connection. The effect runs again
  // when either value changes and starts the check once both are true.
  useEffect(() => {
    if (justConnected && status.connected) checkNewConnection()
  }, [justConnected, status.connected])

  async function askToDisconnect() {
    if (await confirmDisconnect('Klaviyo', 'Customers and orders stop syncing.')) run(disconnect)
  }

  function toggle(isOn: boolean) {
    // Switching off a connected store only asks the question. Returning before setIsSwitchedOn
    // means that a declined question leaves the card as it was; the switch turns off after the
    // disconnect succeeds.
    if (status.connected && !isOn) return void askToDisconnect()
    setIsSwitchedOn(isOn)
    clear()
    // Without a connection, switching on opens the connect dialog and switching off closes it.
    // Cancelling that dialog takes this same path with false.
    if (!status.connected) setDialog(isOn ? 'connect' : null)
  }

  // Shown only while connected; a mode other than 'oauth' counts as a key.
  const badge = status.authMode === 'oauth' ? 'Connected' : 'API key'
  return (
    <>
      <ProviderCard
        startsOpen={startsOpen}
        title="Klaviyo"
        description="Sync customers and orders into Klaviyo to power your email & SMS flows."
        icon={Megaphone}
        enabled={isSwitchedOn || status.connected}
        onToggle={toggle}
        warning={isSwitchedOn && !status.connected ? 'Not connected' : undefined}
        badge={status.connected ? badge : undefined}
      >
        {status.connected ? (
          <>
            <KlaviyoConnection
              storeId={storeId}
              status={status}
              health={check.data}
              onShowFix={() => setDialog('permissions')}
              sync={{ ...sync, start: () => run(sync) }}
            />
            <div className="flex flex-wrap gap-2">
              <Button busy={check.isPending} disabled={isBusy} onClick={() => runCheck()}>
                {check.isPending ? 'Testing…' : 'Test connection'}
              </Button>
              <Button variant="ghost" disabled={isBusy} onClick={askToDisconnect}>
                {isBusy ? 'Working…' : 'Disconnect'}
              </Button>
            </div>
          </>
        ) : (
          <>
            <RadioGroup
              aria-label="How to connect"
              look="segments"
              options={METHODS}
              value={method}
              onValueChange={setMethod}
            />
            {method === 'oauth' ? (
              <>
                <p className="text-ink-soft text-sm">
                  Authorize {platform} to sync data into your Klaviyo account. Recommended — no key to copy,
                  and access can be revoked anytime.
                </p>
                <Button
                  variant="primary"
                  className="self-start"
                  busy={connect.isPending}
                  onClick={() => run(connect)}
                >
                  {connect.isPending ? 'Redirecting…' : 'Connect Klaviyo'}
                </Button>
              </>
            ) : (
              <KlaviyoKeyForm
                onSubmit={(values) => {
                  // Bypasses run because the form is handed the promise of mutateAsync, so the old
                  // error has to be cleared here.
                  clear()
                  return saveKey.mutateAsync(values)
                }}
              />
            )}
          </>
        )}
      </ProviderCard>
      {question}
      {error && !dialog && <Notice tone="danger">{error}</Notice>}
      {dialog === 'connect' && (
        <KlaviyoConnectDialog
          connecting={connect.isPending}
          error={error}
          onCancel={() => toggle(false)}
          onConnect={() => run(connect)}
          onUseKey={() => {
            // The card shows the error whenever no dialog is open, so a failed sign-in attempt
            // would reappear there if it were not cleared. The switch stays on, which leaves the
            // key form visible once the dialog closes.
            clear()
            setMethod('api_key')
            setDialog(null)
          }}
        />
      )}
      {dialog === 'permissions' && (
        <KlaviyoPermissionCheckDialog
          health={check.data}
          testing={check.isPending}
          staleToken={isRecheck}
          reconnecting={connect.isPending}
          error={error}
          onClose={() => setDialog(null)}
          onRetest={() => runCheck(true)}
          onReconnect={() => run(connect)}
        />
      )}
    </>
  )
}
