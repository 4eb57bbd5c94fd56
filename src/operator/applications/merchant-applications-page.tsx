/*
 * Lets the operator go through merchant applications and approve or reject them. The page keeps
 * search and status in its list state: the status selects the query, while the search narrows the
 * loaded rows inside `ReviewList`. Each row becomes a card with its own approval and rejection,
 * and both name the same queries to invalidate, so the lists catch up with the decision.
 */
import { useQuery } from '@tanstack/react-query'
import { Check, X } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { Dialog } from '@/ui/dialog'
import { PageHeader } from '@/ui/page-header'
import { type FulfillmentMode, MERCHANT_KEYS } from '../merchants/merchants-service'
import { useApplicationRejection } from '../use-application-rejection'
import { ApplicantCard } from './applicant-card'
import { applicationAnswers } from './application-details'
import {
  approveMerchantApplication,
  type MerchantApplication,
  merchantApplicationsQuery,
  rejectMerchantApplication,
} from './applications-service'
import { ReviewList } from './review-list'

/**
 * The values are passed on to the query as they are, and the empty one lifts the filter. `as
 * const` keeps them literal, so they fit the status type.
 */
const STATUSES = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'rejected', label: 'Rejected' },
  { value: '', label: 'All' },
] as const

/**
 * The first key is a prefix of the query key of every status, so a decision refreshes each
 * filter's list. The merchant keys are there because an approval opens a store.
 */
const invalidates = [['operator', 'applications'], ...MERCHANT_KEYS]

/**
 * The mutations live in the card, so one application being busy leaves the buttons of the others
 * alone.
 */
function MerchantApplicationCard({ app }: { app: MerchantApplication }) {
  // Approval needs a fulfillment mode, so the Approve button only opens the dialog, and the choice
  // made there sends the request.
  const [isChoosing, setIsChoosing] = useState(false)
  const approve = useAppMutation({
    mutationFn: (mode: FulfillmentMode) => approveMerchantApplication(app, mode),
    invalidates,
    // The second argument is the mode the mutation was called with, giving "Application approved
    // (merchant-fulfilled)".
    successToast: (_, mode) => `Application approved (${mode}-fulfilled)`,
    errorToast: 'Approve failed',
  })
  // The hook brings its own dialog, which has to be rendered in the card below for the reason to
  // be asked.
  const { askToReject, isRejecting, rejectionDialog } = useApplicationRejection({
    reject: (reason) => rejectMerchantApplication(app.id, reason),
    invalidates,
    reasonPrompt: { message: 'Visible to the applicant via email.', required: true },
  })
  // Closes the dialog before sending, so the mode can't be picked twice and the progress shows on
  // the card's Approve button.
  function approveAs(mode: FulfillmentMode) {
    setIsChoosing(false)
    approve.mutate(mode)
  }
  // For a settled application `actions` is false, which makes the card show the status instead.
  // While one decision runs, the button for the other is disabled. The tag falls back from the
  // category's name to the first eight characters of its id.
  return (
    <ApplicantCard
      application={app}
      contact={[app.applicant_name, app.applicant_email]}
      tag={
        app.selected_category_name ||
        (app.selected_category_id && `Category ${app.selected_category_id.slice(0, 8)}`)
      }
      actions={
        app.status === 'pending' && (
          <>
            <Button icon={<X />} busy={isRejecting} disabled={approve.isPending} onClick={askToReject}>
              Reject
            </Button>
            <Button
              variant="primary"
              icon={<Check />}
              busy={approve.isPending}
              disabled={isRejecting}
              onClick={() => setIsChoosing(true)}
            >
              Approve
            </Button>
          </>
        )
      }
    >
      <DetailList items={applicationAnswers(app)} />
      {rejectionDialog}
      {isChoosing && (
        <Dialog
          title="Approve — set fulfillment mode"
          description="Approve as operator-fulfilled (the platform ships their orders) or as merchant-fulfilled (they ship their own orders — the default). Delivery fees are paid out to the merchant in both cases."
          onClose={() => setIsChoosing(false)}
          footer={
            <>
              <Button onClick={() => approveAs('operator')}>Operator-fulfilled</Button>
              <Button variant="primary" onClick={() => approveAs('merchant')}>
                Merchant-fulfilled
              </Button>
            </>
          }
        />
      )}
    </ApplicantCard>
  )
}

export default function MerchantApplicationsPage() {
  const list = useListState<{ search: string; status: MerchantApplication['status'] | '' }>({
    filters: { search: '', status: 'pending' },
    pageSize: 25,
  })
  // Only the status reaches the query, so typing a search fetches nothing.
  const { status } = list.filters
  return (
    <div className="flex flex-col gap-4">
      <PageHeader title="Merchant Applications" description="Review and approve new merchant signups" />
      <ReviewList
        noun="applications"
        query={useQuery(merchantApplicationsQuery(status))}
        list={list}
        statuses={STATUSES}
        placeholder="Search by business, applicant, or email..."
        searched={(app) => [
          app.business_name,
          app.applicant_name,
          app.applicant_email,
          app.selected_category_name,
        ]}
        empty={{
          title: `No ${status} applications`,
          description: 'New merchant applications will appear here for review.',
        }}
      >
        {(apps) => apps.map((app) => <MerchantApplicationCard key={app.id} app={app} />)}
      </ReviewList>
    </div>
  )
}
