import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import type { ConnectApplication } from '@/services/connect/records'
import { TextareaField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { REVIEW_KEY, rejectConnectApplication } from './review-service'

const schema = z.object({ reason: z.string().trim() })

export function RejectDialog({
  application,
  onClose,
}: {
  application: ConnectApplication
  onClose: () => void
}) {
  const reject = useAppMutation({
    mutationFn: ({ reason }: z.output<typeof schema>) => rejectConnectApplication(application.id, reason),
    invalidates: [REVIEW_KEY],
    successToast: 'Application rejected',
    errorToast: 'Rejection failed',
    onSuccess: onClose,
  })
  const form = useZodForm({ schema, defaultValues: { reason: '' }, onSubmit: reject.mutateAsync })
  return (
    <FormDialog
      form={form}
      title={`Reject: ${application.app_name}`}
      description="The reason below is sent to the developer."
      submitLabel="Reject application"
      pendingLabel="Rejecting…"
      submitVariant="danger"
      submitDisabled={!form.watch('reason').trim()}
      onClose={() => form.isSubmitting || onClose()}
    >
      <TextareaField
        form={form}
        name="reason"
        label="Rejection reason"
        rows={3}
        autoFocus
        placeholder="Explain what needs to change"
      />
    </FormDialog>
  )
}
