/*
 * Builds the buttons that a row of an invitation list shows, and the dialog that stands before a
 * revocation. Resending goes straight to its mutation, while revoking first waits for the person's
 * answer. The caller needs both parts of the result: `actions` is called with each row's
 * invitation, and `dialog` has to be rendered beside the list, since the question is asked through
 * it.
 */
import { Ban, Send } from 'lucide-react'
import type { Tone } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

interface SentInvitation {
  id: string
  email: string
  status: string
}

interface InvitationMutation<Invitation> {
  /**
   * The invitation being worked on. Its `id` picks the row whose button is busy, so the buttons of
   * other rows stay as they are.
   */
  pendingInput?: Invitation
  mutate: (invitation: Invitation) => void
}

interface InvitationActionOptions<Invitation> {
  resend: InvitationMutation<Invitation>
  resendLabel: string
  revoke: InvitationMutation<Invitation>
  /** What revoking means for the person invited. */
  revokeMessage: string
}

export const INVITATION_STATUS_TONES: Record<string, Tone> = { accepted: 'success', pending: 'warning' }

/** The row actions of a list of invitations, and the dialog that confirms a revocation. */
export function useInvitationActions<Invitation extends SentInvitation>({
  resend,
  resendLabel,
  revoke,
  revokeMessage,
}: InvitationActionOptions<Invitation>) {
  const { confirm, dialog } = useConfirmDialog()

  async function askToRevoke(invitation: Invitation) {
    const isConfirmed = await confirm({
      title: `Revoke the invitation for ${invitation.email}?`,
      message: revokeMessage,
      confirmLabel: 'Revoke',
      tone: 'danger',
      undo: 'You can invite them again later.',
    })
    if (isConfirmed) revoke.mutate(invitation)
  }

  // Any status but 'pending' gets a dash, also one that has no entry in the tones above.
  const actions = (invitation: Invitation) =>
    invitation.status === 'pending' ? (
      <>
        <IconButton
          label={resendLabel}
          icon={<Send />}
          busy={resend.pendingInput?.id === invitation.id}
          onClick={() => resend.mutate(invitation)}
        />
        <IconButton
          label="Revoke this invitation"
          icon={<Ban />}
          busy={revoke.pendingInput?.id === invitation.id}
          onClick={() => askToRevoke(invitation)}
        />
      </>
    ) : (
      '—'
    )
  return { actions, dialog }
}
