/*
 * Lets an operator work through supplier applications: pick a status, read the business details
 * and any agency dossier, download documents, then approve, reject or send back. The page passes
 * only the status to the query, so changing it selects another cached result, while search text
 * stays out of the request. Cards mount the decision buttons only in the two pending states.
 * Decisions run as mutations that name the shared suppliers key for invalidation, which is how the
 * list learns that a row has changed.
 */
import { useQuery } from '@tanstack/react-query'
import { Download } from 'lucide-react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { invitationToast } from '@/shared/invitations/invitation-toast'
import { useListState } from '@/shared/lists/use-list-state'
import { VENDOR_TYPE_LABELS } from '@/shared/options/vendor-types'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { PageHeader } from '@/ui/page-header'
import { usePromptDialog } from '@/ui/use-prompt-dialog'
import { useApplicationRejection } from '../use-application-rejection'
import { ApplicantCard } from './applicant-card'
import { businessDetails, dossierDetails } from './application-details'
import { ReviewList } from './review-list'
import {
  approveSupplierApplication,
  documentFileName,
  downloadApplicantDocument,
  rejectSupplierApplication,
  requestSupplierClarification,
  SUPPLIERS_KEY,
  type SupplierApplication,
  supplierApplicationsQuery,
} from './suppliers-service'

/**
 * The empty value of All is falsy, so listSupplierApplications adds no status condition for it.
 * Direct and forwarded applications are separate statuses, so neither tab includes the other's
 * rows.
 */
const STATUSES = [
  { value: 'pending', label: 'Pending (direct)' },
  { value: 'pending_platform', label: 'Forwarded by an agency' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
  { value: '', label: 'All' },
] as const

/**
 * This is a list of keys, and SUPPLIERS_KEY is itself an array, hence the nesting. React Query
 * matches keys by prefix, so the one entry covers both the application and the invite lists; an
 * approval can therefore refresh the invitations as well.
 */
const invalidates = [SUPPLIERS_KEY]
/**
 * A missing vendor_type is passed through instead of being looked up. The result is both the
 * card's tag and a searched field, so operators search for the label they see, not the stored
 * code.
 */
const vendorLabel = ({ vendor_type }: SupplierApplication) => vendor_type && VENDOR_TYPE_LABELS[vendor_type]

/**
 * A component per document gives each button its own mutation, so downloading one file marks only
 * that button busy. It also keeps the hook out of the map callback in AgencyReviewSummary, where
 * the number of documents may vary.
 */
function ApplicantDocument({ name }: { name: string }) {
  const download = useAppMutation({
    mutationFn: () => downloadApplicantDocument(name),
    errorToast: 'Could not download the document',
  })
  return (
    <Button size="sm" icon={<Download />} busy={download.isPending} onClick={() => download.mutate()}>
      {documentFileName(name)}
    </Button>
  )
}

/**
 * Applications without an agency_id render nothing here. An item with documents shows one download
 * button per name in place of its value: two names give two buttons, and an empty list falls back
 * to the value. Names are the React keys, so they must be distinct within an item.
 */
function AgencyReviewSummary({ app }: { app: SupplierApplication }) {
  if (!app.agency_id) return null
  return (
    <section className="flex flex-col gap-2 rounded-lg bg-canvas p-3">
      <div className="flex items-center gap-2">
        <h3 className="font-medium text-ink">Agency review</h3>
        {app.kyb_requirements_version && <Badge>requirements v{app.kyb_requirements_version}</Badge>}
      </div>
      {app.agency_recommendation && <p className="break-words text-ink-soft">{app.agency_recommendation}</p>}
      <DetailList
        items={dossierDetails(app).map(({ label, value, documents }) => ({
          label,
          value: documents.length ? (
            <div className="flex flex-wrap gap-2">
              {documents.map((name) => (
                <ApplicantDocument key={name} name={name} />
              ))}
            </div>
          ) : (
            value
          ),
        }))}
      />
    </section>
  )
}

/**
 * Holds the three decisions for one application. It does not check the status itself;
 * SupplierApplicationCard decides whether to mount it. Both dialog elements must stay in the
 * returned markup, because the prompt and the rejection question are displayed through them.
 */
function SupplierActions({ app: { id, agency_id } }: { app: SupplierApplication }) {
  const { prompt, dialog } = usePromptDialog()
  const approve = useAppMutation({
    mutationFn: () => approveSupplierApplication(id),
    invalidates,
    successToast: () =>
      invitationToast(
        {
          title: 'Application approved',
          description: 'An invite link has been emailed to the applicant.',
          variant: 'success',
        },
        'Application approved',
      ),
    errorToast: 'Approve failed',
  })
  // The reason travels as the mutation's variable, which React Query keeps after a failure.
  // askForDetail relies on that to restore the text.
  const sendBack = useAppMutation({
    mutationFn: (reason: string) => requestSupplierClarification(id, reason),
    invalidates,
    successToast: 'Sent back to the agency',
    errorToast: 'Could not send it back',
  })
  const { askToReject, isRejecting, rejectionDialog } = useApplicationRejection({
    reject: (reason) => rejectSupplierApplication(id, reason),
    invalidates,
  })
  // One request in flight disables all three buttons, so this card cannot send a second,
  // conflicting decision before the first has settled.
  const isBusy = approve.isPending || sendBack.isPending || isRejecting

  // After a failed send the prompt opens with the previous text. If "Need the tax certificate" was
  // submitted and the call failed, isError is true and variables still holds that sentence, so it
  // becomes the default. In any other state the field starts empty.
  async function askForDetail() {
    const needed = await prompt({
      title: 'Ask for more detail',
      label: 'What is needed',
      message: 'The agency sees this, and it becomes the message to their applicant.',
      multiline: true,
      required: true,
      defaultValue: sendBack.isError ? sendBack.variables : '',
      confirmLabel: 'Send back',
    })
    // Null is the dismissed prompt, and nothing is sent for it.
    if (needed !== null) sendBack.mutate(needed)
  }
  return (
    <>
      <Button disabled={isBusy} onClick={askToReject}>
        Reject
      </Button>
      {agency_id && (
        <Button disabled={isBusy} onClick={askForDetail}>
          Ask for more detail
        </Button>
      )}
      <Button data-deliberate variant="primary" disabled={isBusy} onClick={() => approve.mutate()}>
        {approve.isPending ? 'Approving…' : 'Approve & invite'}
      </Button>
      {dialog}
      {rejectionDialog}
    </>
  )
}

/**
 * For any status other than the two pending ones the actions expression is false, so a decided
 * application keeps its details but has no buttons. The details list is left out when
 * businessDetails yields no items.
 */
function SupplierApplicationCard({ app }: { app: SupplierApplication }) {
  const details = businessDetails(app.business_details)
  return (
    <ApplicantCard
      application={app}
      contact={[app.applicant_name, app.applicant_email, app.country, app.phone]}
      tag={vendorLabel(app)}
      actions={['pending', 'pending_platform'].includes(app.status) && <SupplierActions app={app} />}
    >
      {details.length > 0 && <DetailList items={details} />}
      <AgencyReviewSummary app={app} />
    </ApplicantCard>
  )
}

export default function SupplierApplicationsPage() {
  // The page opens on direct pending applications. The empty string is added to the status type
  // because it stands for All, which no stored row carries.
  const list = useListState<{ search: string; status: SupplierApplication['status'] | '' }>({
    filters: { search: '', status: 'pending' },
    pageSize: 25,
  })
  const { status } = list.filters
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Supplier Applications"
        description="Review businesses applying to sell wholesale. Approving one emails them an invite to set up their store."
      />
      <ReviewList
        noun="applications"
        query={useQuery(supplierApplicationsQuery(status))}
        list={list}
        statuses={STATUSES}
        placeholder="Search by business, applicant, or email..."
        searched={(app) => [
          app.business_name,
          app.applicant_name,
          app.applicant_email,
          app.country,
          vendorLabel(app),
        ]}
        empty={{
          title: `No ${status === 'pending_platform' ? 'forwarded' : status} applications`,
          description:
            'There is no form to apply on yet. Businesses open a store, or apply for one, at /register/owner.',
        }}
      >
        {(apps) => apps.map((app) => <SupplierApplicationCard key={app.id} app={app} />)}
      </ReviewList>
    </div>
  )
}
