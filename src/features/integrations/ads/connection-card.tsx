/*
 * Shows whether one connection of an ad platform is active and offers the single step that fits:
 * connect or disconnect. The state comes from the connected prop and is not tracked here, so the
 * badge and button change only when the caller passes a new value. Disconnecting asks first and
 * then invalidates the platform's health data.
 */
import type { ReactNode } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import type { AdPlatform } from './ad-platform'
import { adsKey, startConnection } from './ads-service'

interface ConnectionCardProps {
  platform: AdPlatform
  /**
   * Passed on with both connecting and disconnecting, so the two act on the same connection. When
   * it is left out the card treats it as an ads connection; only 'dm' changes the wording and the
   * button style.
   */
  target?: 'ads' | 'dm'
  title: string
  description?: string
  connectLabel: string
  connected: boolean
  hasAcceptedTerms?: boolean
  /** Shown while connected. */
  children?: ReactNode
}

export function ConnectionCard({
  platform,
  target,
  connected,
  hasAcceptedTerms = false,
  ...card
}: ConnectionCardProps) {
  const start = useStoreMutation({
    mutationFn: (storeId) => startConnection(platform, storeId, hasAcceptedTerms, target),
    errorToast: 'Could not start connection',
  })
  const disconnect = useStoreMutation({
    mutationFn: (storeId) => platform.call({ storeId, action: 'disconnect', target }),
    invalidates: [adsKey(platform, 'health')],
    errorToast: 'Could not disconnect',
  })
  const { confirmDisconnect, dialog } = useConfirmDialog()
  // The warning about campaigns, rules and the monthly cap concerns ads, so a 'dm' connection is
  // confirmed without it.
  const consequence =
    target === 'dm'
      ? undefined
      : 'Your campaigns go on as they are, and your rules and monthly cap no longer pause them.'
  // The disconnect call sits behind the awaited answer, so declining sends nothing.
  return (
    <Card
      title={card.title}
      description={card.description}
      actions={
        <Badge tone={connected ? 'success' : 'neutral'}>{connected ? 'Connected' : 'Not connected'}</Badge>
      }
    >
      <div className="flex flex-col gap-4">
        {connected && card.children}
        {dialog}
        <div>
          {connected ? (
            <Button
              busy={disconnect.isPending}
              onClick={async () => (await confirmDisconnect(card.title, consequence)) && disconnect.mutate()}
            >
              Disconnect
            </Button>
          ) : (
            <Button
              variant={target === 'dm' ? undefined : 'primary'}
              busy={start.isPending}
              onClick={() => start.mutate()}
            >
              {start.isPending ? 'Starting…' : card.connectLabel}
            </Button>
          )}
        </div>
      </div>
    </Card>
  )
}
