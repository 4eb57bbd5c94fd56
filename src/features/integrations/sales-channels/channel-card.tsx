/*
 * Draws one sales channel as a card: status and actions on top and, while it is open, the
 * catalog's readiness and the channel's settings below. The row, the preview and the open state
 * come from the parent, so the card only derives what to show from them. A connected channel gets
 * ConnectedActions and the settings block, another one gets the Connect button.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import type { ReactNode } from 'react'
import { type ChannelPreview, channelLabel } from '@/services/integrations/sales-channels'
import { StatusBadge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { ChannelConfigBlock } from './channel-config'
import { isConnected } from './channel-settings'
import type { SalesChannel } from './channels-service'
import { ConnectButton } from './connection/connect-button'
import { ConnectedActions } from './connection/connected-actions'
import { summarizeChannelReadiness } from './readiness'
import { ReadinessBlock } from './readiness-block'

interface ChannelCardProps {
  /**
   * Given apart from `channel`, which can be undefined; the card then reads as disconnected and
   * still knows its name.
   */
  provider: string
  channel: SalesChannel | undefined
  /** Undefined while it loads, null if it failed. */
  preview: ChannelPreview | null | undefined
  /** Until the merchant has chosen, a card is open while its channel isn't connected. */
  expanded: boolean | undefined
  /**
   * Gets the opposite of what is shown, also before any choice was made: the first click on an
   * unconnected card reports false.
   */
  onExpandedChange: (expanded: boolean) => void
  onSeePreview: () => void
}

/**
 * Keyed by the channel's status. A status without an entry gives undefined, and React then renders
 * no badge.
 */
const STATUS_BADGES: Record<string, ReactNode> = {
  connected: <StatusBadge tone="success">Connected</StatusBadge>,
  error: <StatusBadge tone="danger">Error</StatusBadge>,
  disconnected: <StatusBadge>Disconnected</StatusBadge>,
}

export function ChannelCard({ provider, channel, preview, ...props }: ChannelCardProps) {
  const label = channelLabel(provider)
  // A row can exist and still be disconnected, so the status decides and not the row. 'error'
  // counts as connected: such a card keeps its settings and actions and gets a "Connect again"
  // button beside them.
  const connected = isConnected(channel) ? channel : undefined
  // With `??` a stored false holds, so an unconnected card that was closed stays closed; `||`
  // would open it again.
  const expanded = props.expanded ?? !connected
  // Without a summary no issues are known, so `hasIssues` is false and Connect stays enabled.
  const readiness = summarizeChannelReadiness(preview)
  return (
    <Card>
      <section aria-label={label} className="flex flex-col gap-4 text-sm">
        <div className="flex flex-wrap items-start justify-between gap-3">
          <div className="flex min-w-0 flex-1 basis-64 flex-col gap-1">
            <div className="flex items-center gap-2">
              <h3 className="font-semibold text-base text-ink">{label}</h3>
              {STATUS_BADGES[channel?.status ?? 'disconnected']}
            </div>
            <p className="text-ink-soft">
              {provider === 'shopify'
                ? 'Push your catalog into your Shopify store on a schedule.'
                : `Syndicate your products to ${label} Shopping on a schedule.`}
            </p>
            {channel?.last_sync_error && (
              <p className="break-words text-danger-ink">{channel.last_sync_error}</p>
            )}
            {connected?.is_enabled === false && (
              <p>Switched off. What {label} lists stays there at the last prices, also what is sold out.</p>
            )}
          </div>
          <div className="flex items-center gap-2">
            {/* Its sign-in has expired. */}
            {connected?.status === 'error' && <ConnectButton provider={provider} isAgain />}
            {connected ? (
              <ConnectedActions channel={connected} />
            ) : (
              <ConnectButton provider={provider} hasIssues={Boolean(readiness?.configIssues.length)} />
            )}
            <IconButton
              label={expanded ? 'Collapse' : 'Expand'}
              aria-expanded={expanded}
              icon={expanded ? <ChevronUp /> : <ChevronDown />}
              onClick={() => props.onExpandedChange(!expanded)}
            />
          </div>
        </div>
        {expanded && (
          <>
            {preview === null && <p className="text-ink-soft">Couldn't load readiness.</p>}
            {preview === undefined && (
              <p className="flex items-center gap-2 text-ink-soft">
                <Spinner /> Checking catalog readiness…
              </p>
            )}
            {readiness && (
              <ReadinessBlock
                readiness={readiness}
                connected={Boolean(connected)}
                onSeePreview={props.onSeePreview}
              />
            )}
            {connected && <ChannelConfigBlock channel={connected} />}
          </>
        )}
      </section>
    </Card>
  )
}
