/*
 * Shows one provider as a card with its status, and lets managers configure, edit or disconnect
 * it. The stored row, if there is one, decides the badge, the button label and whether
 * disconnecting is offered. Editing opens the integration dialog, while disconnecting runs through
 * a plain question first and then the confirmation step whose code goes with the delete. A
 * successful disconnect invalidates the agency's list, so the card returns to its unconfigured
 * look once the list is read again.
 */
import { Check, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { FailureNotice } from '../failure-notice'
import { ManagersOnly } from '../managers-only'
import { AgencyIntegrationDialog } from './agency-integration-dialog'
import {
  type AgencyIntegration,
  agencyIntegrationsQuery,
  deleteAgencyIntegration,
} from './integrations-service'
import type { AgencyIntegrationProvider } from './providers'
import { useConfirmedChange } from './use-confirmed-change'

/**
 * Tells three states apart: no stored row, a row that is switched on, and a row that is switched
 * off.
 */
function statusOf(existing: AgencyIntegration | undefined) {
  if (!existing) return <Badge>Not offered</Badge>
  return existing.enabled ? <Badge tone="success">Live</Badge> : <Badge tone="warning">Configured, off</Badge>
}

interface ProviderCardProps {
  agencyId: string
  spec: AgencyIntegrationProvider
  existing: AgencyIntegration | undefined
}

export function ProviderCard({ agencyId, spec, existing }: ProviderCardProps) {
  const { provider, label, summary } = spec
  const [isEditing, setIsEditing] = useState(false)
  const question = useConfirmDialog()
  const stepUp = useConfirmedChange(agencyId)
  // The error toast is off because the notice inside the card shows the failure.
  const disconnect = useAppMutation({
    mutationFn: () =>
      stepUp.confirmed(`disconnect ${label}`, (code) => deleteAgencyIntegration(agencyId, provider, code)),
    invalidates: [agencyIntegrationsQuery(agencyId).queryKey],
    errorToast: false,
  })
  // Declining leaves everything untouched: the mutation, and with it the confirmation step, starts
  // only after a yes.
  async function askToDisconnect() {
    const isConfirmed = await question.confirm({
      title: `Disconnect ${label}?`,
      message: `Your credentials for ${label} are deleted and it stops being offered to your merchants. Merchants who already connected it will need to reconnect once you configure it again.`,
      confirmLabel: 'Disconnect',
      tone: 'danger',
      undo: null,
    })
    if (isConfirmed) disconnect.mutate()
  }
  // Stays 0 when there is no row or only plain values are stored, which hides the line about saved
  // credentials.
  const storedCount = existing?.configured_secrets.length ?? 0
  // The edit dialog is mounted only while isEditing is true, so each opening takes its starting
  // values from the current row. The question and confirmation dialogs are rendered outside that
  // condition, since disconnecting uses them without the edit dialog.
  return (
    <Card>
      <section aria-label={label} className="flex flex-col gap-1.5 text-sm">
        <div className="flex items-center gap-2">
          <h3 className="font-semibold text-ink">{label}</h3>
          <span className="mr-auto">{statusOf(existing)}</span>
          <ManagersOnly>
            <IconButton
              label={existing ? 'Edit' : 'Configure'}
              icon={<Pencil />}
              onClick={() => setIsEditing(true)}
            />
            {existing && (
              <IconButton
                label="Disconnect"
                icon={<Trash2 />}
                busy={disconnect.isPending}
                onClick={askToDisconnect}
              />
            )}
          </ManagersOnly>
        </div>
        <p className="text-ink-soft">{summary}</p>
        {!existing && (
          <p className="text-ink-faint text-xs">
            Your merchants don’t see this until you add your own credentials.
          </p>
        )}
        {storedCount > 0 && (
          <p className="flex items-center gap-1 text-success-ink text-xs">
            <Check aria-hidden="true" className="size-3.5" />
            {formatCount(storedCount, 'credential')} saved
          </p>
        )}
        <FailureNotice error={disconnect.error} fallback="Could not disconnect." />
      </section>
      {isEditing && (
        <AgencyIntegrationDialog
          agencyId={agencyId}
          spec={spec}
          existing={existing}
          onClose={() => setIsEditing(false)}
        />
      )}
      {question.dialog}
      {stepUp.dialog}
    </Card>
  )
}
