/*
 * Lets an agency manager complete an application's KYB dossier and then forward or decline it; for
 * others, or in another status, it shows the same data read-only. The requirements of the
 * applicant's country decide which fields appear, and each reads its value from a local dossier by
 * requirement key. Typing and uploads change that local copy alone, which reaches the backend when
 * the application is forwarded. Both decisions invalidate the agency's wholesale queries.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { TextareaField } from '@/shared/forms/fields'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { DraftDialog } from '@/ui/draft-dialog'
import { FormSkeleton } from '@/ui/form-skeleton'
import { toastError } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useFileChooser } from '@/ui/use-file-chooser'
import { useAgency, useIsManager } from '../use-agency'
import { applicationStatus } from './application-status'
import {
  declineSupplierApplication,
  forwardSupplierApplication,
  kybRequirementsQuery,
  type SupplierApplication,
  wholesaleKey,
} from './applications-service'
import { dossierSchema, missingLabels, withDocument } from './kyb-dossier'
import { KybField } from './kyb-field'

/**
 * Accepts an empty recommendation, so forwarding needs no text here. Declining does, and checks it
 * separately in askToDecline.
 */
const schema = z.object({ recommendation: z.string() })

export function SupplierApplicationReviewDialog({
  application,
  onClose,
}: {
  application: SupplierApplication
  onClose: () => void
}) {
  const { agency } = useAgency()
  const { confirm, dialog } = useConfirmDialog()
  const requirements = useQuery(kybRequirementsQuery(application.country))
  // Parsed once, on the first render. A dossier that is null or not a record becomes {} instead of
  // throwing. Keeping the result in state also gives it a stable identity, which the unsaved check
  // below compares against.
  const [storedDossier] = useState(() => dossierSchema.catch({}).parse(application.kyb_dossier))
  // Starts as the very same object as storedDossier and is replaced, not mutated, on each edit.
  // Mutating it in place would hide edits from the unsaved check.
  const [dossier, setDossier] = useState(storedDossier)
  // The hook has to stay on the left of &&: behind the status test it would be skipped on some
  // renders, which breaks React's rule of a fixed hook order.
  const editable = useIsManager() && application.status === 'agency_review'
  // A key prefix that matches both the applications list and the notices list. The KYB
  // requirements lie outside it.
  const invalidates = [wholesaleKey(agency.id)]

  // The input carries the requirement key along with the file, so that the result lands in the
  // right field and only that field shows as uploading.
  const attach = useAppMutation({
    mutationFn: ({ file }: { file: File; key: string }) =>
      uploadViaPresignedUrl(file, { scope: 'kyb', ownerId: agency.id }),
    // Works from the current dossier, not the one at upload start, so text typed meanwhile
    // survives. With key 'b' arriving, a stored ['a'] becomes ['a', 'b'], while a single 'a'
    // becomes 'b'.
    onSuccess: ({ r2Key }, { key }) =>
      setDossier((now) => ({ ...now, [key]: withDocument(now[key], r2Key) })),
    successToast: (_, { file }) => ({
      title: 'Document attached',
      description: file.name,
      variant: 'success',
    }),
    errorToast: 'Upload failed',
  })
  // The requirement key given to choose comes back with the picked file.
  const { choose, chooser } = useFileChooser<string>('', (file, key) => attach.mutate({ file, key }))
  const forward = useAppMutation({
    mutationFn: ({ recommendation }: z.output<typeof schema>) =>
      forwardSupplierApplication({ applicationId: application.id, dossier, recommendation }),
    invalidates,
    successToast: {
      title: 'Sent to Merovant',
      description: 'We verify the business and email you the decision.',
      variant: 'success',
    },
    // A refusal 'dossier_incomplete: vat,licence' is split into 'vat' and 'licence', and the toast
    // lists their labels. A key without a loaded requirement is shown as it is. Other messages
    // give null and the general text.
    errorToast({ message }) {
      const missing = missingLabels(message, requirements.data?.items ?? [])
      return missing ? { title: 'Still missing some details', description: missing } : 'Could not send'
    },
    onClose,
  })
  // Sends just the reason; dossier edits made in the dialog are not part of a decline.
  const decline = useAppMutation({
    mutationFn: (reason: string) => declineSupplierApplication(application.id, reason),
    invalidates,
    successToast: 'Application declined',
    errorToast: 'Could not decline',
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: { recommendation: application.agency_recommendation ?? '' },
    onSubmit: forward.mutateAsync,
  })

  // Reads the recommendation box directly rather than submitting the form, because the same text
  // serves as the reason for declining. It is trimmed first, so '   ' stops here with a toast,
  // before the confirmation opens.
  async function askToDecline() {
    const reason = form.getValues('recommendation').trim()
    if (!reason) return toastError('Add a reason', 'Say why you are declining, so the applicant can be told.')
    const message = 'It will not be sent to Merovant. The applicant is told the outcome.'
    if (
      await confirm({
        title: 'Decline this application?',
        message,
        confirmLabel: 'Decline',
        tone: 'danger',
        undo: null,
      })
    )
      decline.mutate(reason)
  }

  // Either decision in progress disables both buttons, so they can't overlap. A running upload
  // disables sending alone, since its key would not yet be in the dossier sent; declining doesn't
  // use the dossier.
  const busy = forward.isPending || decline.isPending
  return (
    <DraftDialog
      title={application.business_name}
      description={[application.applicant_name, application.applicant_email].filter(Boolean).join(' · ')}
      onClose={onClose}
      isSending={form.isSending}
      unsaved={form.formState.isDirty || dossier !== storedDossier}
      bodyClassName="flex flex-col gap-4"
      footer={
        editable && (
          <>
            <Button disabled={busy} onClick={askToDecline}>
              Decline
            </Button>
            <Button variant="primary" disabled={busy || attach.isPending} onClick={() => form.submit()}>
              {forward.isPending ? 'Sending…' : 'Send to Merovant'}
            </Button>
          </>
        )
      }
    >
      {!editable && (
        <p className="rounded-lg bg-canvas px-3 py-2 text-ink-soft text-sm">
          {[applicationStatus(application.status).label, application.rejection_reason]
            .filter(Boolean)
            .join(' — ')}
        </p>
      )}
      <QueryState
        query={requirements}
        loading={<FormSkeleton />}
        errorTitle="Could not load the required details"
      >
        {({ items }) =>
          items.map(({ key, ...requirement }) => (
            <KybField
              key={key}
              requirement={requirement}
              value={dossier[key]}
              editable={editable}
              uploading={attach.pendingInput?.key === key}
              onType={(text) => setDossier((now) => ({ ...now, [key]: text }))}
              onAttach={() => choose(key)}
            />
          ))
        }
      </QueryState>
      <TextareaField
        form={form}
        name="recommendation"
        label={editable ? 'Your recommendation' : 'Recommendation given'}
        placeholder="What you checked, and why you are recommending them."
        disabled={!editable}
      />
      {chooser}
      {dialog}
    </DraftDialog>
  )
}
