/*
 * Shows one pending agency application and lets the operator approve it under a slug or reject it
 * with a reason. Approval runs through the small form, which checks the slug before anything is
 * sent; rejection runs through a shared dialog. While one decision is in progress the button for
 * the other is disabled. Either decision refreshes the operator's agency queries, which hold both
 * the applications and the agencies overview.
 */
import { Check, X } from 'lucide-react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { AGENCY_SLUG_PATTERN, toAgencySlug } from '@/services/agencies/agency-slug'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { invitationToast } from '@/shared/invitations/invitation-toast'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { toastError } from '@/ui/toast'
import { businessDetails } from '../applications/application-details'
import { useApplicationRejection } from '../use-application-rejection'
import { approveAgencyApplication, type FiledApplication, rejectAgencyApplication } from './agencies-service'

/**
 * Checks the type alone. The format is tested on submit, where a mismatch is reported as a toast.
 */
const schema = z.object({ slug: z.string() })
/**
 * A key prefix: it matches the applications query and the overview query, since an approval
 * affects both.
 */
const invalidates = [['operator', 'agencies']]

export function ApplicationCard({ application }: { application: FiledApplication }) {
  const { id, business_name, applicant_name, applicant_email, phone, country, business_details } = application
  // Gives the answers as label rows; the list is left out when there are none.
  const answers = businessDetails(business_details ?? null)
  const timeZone = useStoreTimezone()
  const approve = useAppMutation({
    mutationFn: (slug: string) => approveAgencyApplication({ application_id: id, slug }),
    invalidates,
    // The approval has succeeded in both cases. If the invitation was not emailed, the toast
    // becomes a warning, so the operator knows the owner has not been told.
    successToast: ({ emailed }) => {
      const title = 'Agency approved'
      return emailed
        ? invitationToast({ title, description: 'Owner invite emailed.', variant: 'success' }, title)
        : { title, description: 'Approved (email not sent — check sender).', variant: 'warning' }
    },
    errorToast: 'Approve failed',
  })
  const { askToReject, isRejecting, rejectionDialog } = useApplicationRejection({
    // An empty reason is turned into undefined, so it counts as not given.
    reject: (reason) => rejectAgencyApplication({ application_id: id, reason: reason || undefined }),
    invalidates,
  })
  // Starts from the slug the applicant asked for. If that is missing or empty, one is derived from
  // the business name, and the operator can change either before approving.
  const form = useZodForm({
    schema,
    defaultValues: { slug: application.desired_slug || toAgencySlug(business_name) },
    // A slug that fails the pattern sends no request and leaves the text in place for correction.
    onSubmit: ({ slug }) =>
      AGENCY_SLUG_PATTERN.test(slug)
        ? approve.mutateAsync(slug)
        : toastError('Invalid slug', 'lowercase letters, numbers, hyphens.'),
  })
  return (
    <Card
      title={business_name}
      description={[applicant_name, applicant_email, phone, country].filter(Boolean).join(' · ')}
      actions={
        <span className="text-ink-faint text-sm">{formatStoreDate(application.created_at, timeZone)}</span>
      }
    >
      {answers.length > 0 && <DetailList items={answers} className="mb-4" />}
      <Form form={form} className="flex-row flex-wrap items-end gap-2">
        <TextField
          form={form}
          name="slug"
          label="Slug (subdomain)"
          autoCapitalize="none"
          className="w-full sm:w-72"
        />
        <Button
          data-deliberate
          type="submit"
          variant="primary"
          icon={<Check />}
          busy={approve.isPending}
          disabled={isRejecting}
        >
          Approve
        </Button>
        <Button icon={<X />} busy={isRejecting} disabled={approve.isPending} onClick={askToReject}>
          Reject
        </Button>
      </Form>
      {rejectionDialog}
    </Card>
  )
}
