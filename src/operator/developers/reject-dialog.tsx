/*
 * Asks for a rejection reason and sends it with the application's id. The shared text dialog owns
 * the input and the saving; this component supplies the wording, the call and REVIEW_KEY, the
 * prefix that the application and client queries have in common.
 */
import type { ConnectApplication } from '@/services/connect/records'
import { TextEntryDialog } from '../text-entry-dialog'
import { REVIEW_KEY, rejectConnectApplication } from './review-service'

export function RejectDialog({
  application,
  onClose,
}: {
  application: ConnectApplication
  onClose: () => void
}) {
  return (
    <TextEntryDialog
      title={`Reject: ${application.app_name}`}
      description="The reason below is sent to the developer."
      label="Rejection reason"
      placeholder="Explain what needs to change"
      multiline
      submitLabel="Reject application"
      pendingLabel="Rejecting…"
      submitVariant="danger"
      save={(reason) => rejectConnectApplication(application.id, reason)}
      invalidates={[REVIEW_KEY]}
      successToast="Application rejected"
      errorToast="Rejection failed"
      onClose={onClose}
    />
  )
}
