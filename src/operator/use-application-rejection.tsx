import type { QueryKey } from '@tanstack/react-query'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { usePromptDialog } from '@/ui/use-prompt-dialog'

interface ApplicationRejectionOptions {
  reject: (reason: string) => Promise<unknown>
  invalidates: QueryKey[]
  /** How the reason is asked for; by default it may be left out. */
  reasonPrompt?: { message: string; required: boolean }
}

const OPTIONAL_REASON = { message: 'Optional. Leave blank to reject without a reason.', required: false }

/** Rejects an application after asking for the reason. */
export function useApplicationRejection({
  reject,
  invalidates,
  reasonPrompt = OPTIONAL_REASON,
}: ApplicationRejectionOptions) {
  const { prompt, dialog } = usePromptDialog()
  const rejection = useAppMutation({
    mutationFn: reject,
    invalidates,
    successToast: 'Application rejected',
    errorToast: 'Reject failed',
  })

  async function askToReject() {
    const reason = await prompt({
      title: 'Reject application',
      label: 'Rejection reason',
      ...reasonPrompt,
      multiline: true,
      // A failed rejection keeps its reason for the next try.
      defaultValue: rejection.isError ? rejection.variables : '',
      confirmLabel: 'Reject',
    })
    if (reason !== null) rejection.mutate(reason)
  }
  return { askToReject, isRejecting: rejection.isPending, rejectionDialog: dialog }
}
