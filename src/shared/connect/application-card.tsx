/*
 * Fills an AppCard with one application's record. The header shows its status, description and
 * submission line, and the unfolded part lists the rest, leaving out optional details that are
 * empty. Folding is passed straight through, so the parent decides which card is open.
 */
import type { ReactNode } from 'react'
import type { ConnectApplication } from '@/services/connect/records'
import { Notice } from '@/ui/notice'
import { AppCard, type AppCardProps, AppDetail, RedirectUris, WebsiteLink } from './app-card'
import { ConnectStatusBadge } from './connect-status-badge'
import { ScopeChips } from './scope-chips'

interface ApplicationCardProps extends Pick<AppCardProps, 'isExpanded' | 'onToggle'> {
  application: ConnectApplication
  /** Who submitted it, or when. */
  submitted: string
  /**
   * Left out, it reaches the badge as undefined and the badge's own default applies.
   */
  pendingLabel?: string
  /**
   * Heads the notice that holds the rejection reason.
   */
  reasonLabel: string
  /** Shown only while the application is pending. */
  actions: ReactNode
}

/**
 * The rest parameter takes isExpanded and onToggle, the two props that AppCard needs unchanged.
 */
export function ApplicationCard({
  application,
  submitted,
  pendingLabel,
  reasonLabel,
  actions,
  ...folding
}: ApplicationCardProps) {
  // The notice depends on rejection_reason alone, not on the status. Website, country and address
  // share a grid that hides itself when none of them is given, as an empty grid would still take
  // up a gap in the card.
  const { status, description, rejection_reason, website, country, address } = application
  return (
    <AppCard
      {...folding}
      name={application.app_name}
      logoUrl={application.logo_url}
      badges={<ConnectStatusBadge status={status} pendingLabel={pendingLabel} />}
      summary={
        <>
          {description && <p className="truncate text-ink-soft">{description}</p>}
          <p className="break-words text-ink-faint text-xs">{submitted}</p>
        </>
      }
      actions={status === 'pending' && actions}
    >
      {rejection_reason && (
        <Notice tone="danger" title={reasonLabel}>
          {rejection_reason}
        </Notice>
      )}
      <div className="grid gap-2 text-ink-soft empty:hidden sm:grid-cols-2">
        {website && (
          <p>
            Website: <WebsiteLink url={website} />
          </p>
        )}
        {country && (
          <p>
            Country: <span className="text-ink">{country}</span>
          </p>
        )}
        {address && (
          <p className="sm:col-span-2">
            Address: <span className="text-ink">{address}</span>
          </p>
        )}
      </div>
      <RedirectUris uris={application.redirect_uris} />
      {application.webhook_url && (
        <AppDetail label="Webhook URL">
          <p className="break-all font-mono text-xs">{application.webhook_url}</p>
        </AppDetail>
      )}
      <AppDetail label="Requested scopes">
        <ScopeChips scopes={application.requested_scopes} />
      </AppDetail>
    </AppCard>
  )
}
