/*
 * Lets store staff decide wholesale requests that wait for a second approver, and look back at
 * decided ones. One query supplies the buyer accounts, their people and both lists, and names are
 * joined to the rows by id. The buttons of a row or of the detail dialog lead to `decide`, which
 * finds an approver on the buyer's side, asks for confirmation and then runs the mutation. A
 * success invalidates the wholesale queries and closes the detail dialog. The tab picks the list
 * that the search, the paging and the last column work on.
 */
import { useQuery } from '@tanstack/react-query'
import { BadgeCheck } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { DAY_MS } from '@/foundation/locale/durations'
import { serverNow } from '@/foundation/runtime/server-clock'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  approvalsQuery,
  type B2BApproval,
  decideBuyerApproval,
  namesOf,
} from '@/services/wholesale/buyers-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { Figures, PageFrame } from '@/shared/wholesale/page-frame'
import { useMoneyIn } from '@/shared/wholesale/use-money-in'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { TabPanel, Tabs } from '@/ui/tabs'
import { toast } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ListFilters, useListFilters } from '../list-filters'

const APPROVALS_PAGE_SIZE = 12
/**
 * A subject type without an entry here is shown by `subjectOf` as its raw value, so a new type
 * stays readable until it gets a label.
 */
const APPROVAL_SUBJECT_LABELS: Record<string, string> = {
  purchase_order: 'Purchase order',
  quote: 'Quote',
  buyer_onboarding: 'New buyer',
}
/**
 * The values double as keys of the query's data and of `EMPTY`, so each must match a list in both.
 */
const TABS = [
  { value: 'pending', label: 'Waiting' },
  { value: 'decided', label: 'Decided' },
] as const
const EMPTY = {
  pending: {
    title: 'Nothing is waiting',
    description:
      'A direct order above the spend limit of its buyer or branch will appear here for a second approver. Set the limits under Buyer Accounts.',
  },
  decided: {
    title: 'Nothing decided yet',
    description: 'Approved and rejected requests are kept here as a record.',
  },
}
/**
 * Wording for refusals of a decision, by code. They mirror the conditions that `decide` checks
 * when it looks for an approver, but can still come back, since the people may have changed after
 * the page loaded them.
 */
const REFUSALS = {
  requester_may_not_approve: 'The person who asked for this cannot also approve it.',
  decider_may_not_approve: 'That person does not hold an approving role.',
  another_buyer_account: 'That approver belongs to a different buyer.',
}

const subjectOf = (row: B2BApproval) => APPROVAL_SUBJECT_LABELS[row.subject_type] ?? row.subject_type
/**
 * Counts full days of elapsed time, not calendar days: 47 hours give 1. `Math.max` covers a
 * request stamped slightly ahead of the clock, which `Math.floor` would turn into -1.
 */
const daysWaited = (row: B2BApproval) =>
  Math.max(0, Math.floor((serverNow() - Date.parse(row.requested_at)) / DAY_MS))
/**
 * The array answers for 0 and 1, and from 2 on the lookup is undefined, so the count is written
 * out: 0 gives "Today", 1 gives "1 day" and 5 gives "5 days". "Today" thus means less than 24
 * hours ago, which may have been yesterday evening.
 */
const waitOf = (row: B2BApproval) => ['Today', '1 day'][daysWaited(row)] ?? `${daysWaited(row)} days`

export default function B2BApprovalsPage() {
  const query = useQuery(approvalsQuery(useStoreId()))
  const zone = useStoreTimezone()
  const moneyIn = useMoneyIn()
  const list = useListFilters(APPROVALS_PAGE_SIZE)
  const [tab, setTab] = useTabParam(TABS)
  // Holds the row as it was when opened, not an id to look up again, so a refetch does not change
  // what the open dialog shows.
  const [shownApproval, setShownApproval] = useState<B2BApproval | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  const deciding = useStoreMutation({
    mutationFn: decideBuyerApproval,
    invalidates: [WHOLESALE_KEY],
    successToast: (_, { decision }) => (decision === 'approved' ? 'Approved' : 'Rejected'),
    errorToast: failureToast('Could not record the decision', REFUSALS),
    // The row kept in state would still read `pending` after the decision and go on offering both
    // buttons, so the dialog is closed.
    onSuccess: () => setShownApproval(null),
  })

  // Empty lists stand in until the query has data, because the lookups below are built on every
  // render, before there is anything to show.
  const { accounts = [], people = [] } = query.data ?? {}
  // Accounts and people share one lookup by id, so `nameOf` serves for the buyer, the asker and
  // the decider.
  const nameOf = namesOf([...accounts, ...people])
  const buyerOf = (row: B2BApproval) => nameOf(row.buyer_account_id)
  // The default applies only when the argument is left out or undefined. A null threshold passed
  // by the dialog therefore stays null and shows a dash, instead of falling back to the order's
  // amount. Amounts are kept in hundredths: 12550 reaches `moneyIn` as 125.5.
  const money = (row: B2BApproval, cents = row.amount_cents) =>
    cents === null ? '—' : moneyIn(row.currency, cents / 100)
  // Dates are given in the store's time zone, not the browser's, and a missing one becomes a dash.
  const date = (at: string | null) => (at ? formatStoreDate(at, zone) : '—')

  // The decision is recorded in the name of someone at the buyer: the first in `people` who
  // belongs to the same account, is active, has an approving role and did not make the request.
  // Staff do not choose this person, so the confirmation names them. If the asker is the buyer's
  // only active admin and there is no approver, nobody is found and nothing is sent.
  async function decide(row: B2BApproval, decision: 'approved' | 'rejected') {
    const approver = people.find(
      (one) =>
        one.buyer_account_id === row.buyer_account_id &&
        one.is_active &&
        ['admin', 'approver'].includes(one.role) &&
        one.id !== row.requested_by,
    )
    // This comes before the choice between approving and rejecting matters, as a rejection needs a
    // decider too.
    if (!approver) {
      const description = `${buyerOf(row)} has no active approver other than the person who asked. Add one under Buyer Accounts → People, then decide this.`
      return toast({ title: 'No one can approve this yet', description, variant: 'destructive' })
    }
    const mailNote = approver.customers?.email ? ', and all who may approve are told by email' : ''
    const what = `${buyerOf(row)} — ${money(row)}. Your decision is recorded in the name of ${nameOf(approver.id)}${mailNote}.`
    // Waits for the answer to the dialog that `dialog` renders at the end of the page; without
    // that element there would be nothing to answer.
    const isSure = await confirm(
      decision === 'approved'
        ? {
            title: 'Approve this order?',
            message: `${what} This lets the order proceed.`,
            confirmLabel: 'Approve',
            tone: 'primary',
          }
        : {
            title: 'Reject this order?',
            message: what,
            confirmLabel: 'Reject',
            tone: 'danger',
            undo: 'The buyer can raise it again.',
          },
    )
    if (isSure) deciding.mutate({ id: row.id, decision, deciderId: approver.id })
  }
  // Used by both the list and the detail dialog. `pendingInput` is what the running mutation was
  // called with, so comparing ids disables both buttons of that one request and leaves the other
  // rows usable.
  const decisions = (row: B2BApproval, size: 'sm' | 'md') => (
    <>
      <Button
        size={size}
        disabled={deciding.pendingInput?.id === row.id}
        onClick={() => decide(row, 'rejected')}
      >
        Reject
      </Button>
      <Button
        size={size}
        variant="primary"
        disabled={deciding.pendingInput?.id === row.id}
        onClick={() => decide(row, 'approved')}
      >
        Approve
      </Button>
    </>
  )

  const all = query.data?.[tab] ?? []
  // Searches the texts that the user sees, the buyer's name and the subject's label, rather than
  // the ids and codes in the row.
  const matchingRequests = all.filter((row) =>
    matchesSearch([buyerOf(row), subjectOf(row)], list.filters.search),
  )
  const rows = list.pageOf(matchingRequests)
  // `isMissing` needs an active filter, so a list that is empty by itself does not set it and has
  // the `EMPTY` text of its tab. The "Longest wait" card reads `pending[0]` and so relies on the
  // query listing the oldest request first. The cards count the full lists, whatever the search
  // says.
  return (
    <PageFrame
      query={query}
      statCards={3}
      isMissing={list.isFiltered && matchingRequests.length === 0}
      title="Approvals"
      description="Direct orders and accepted quotes that need a second pair of eyes on the buyer’s side."
      errorTitle="Could not load approvals"
    >
      {({ pending, decided }) => (
        <>
          <Figures
            cards={[
              { label: 'Waiting', value: pending.length, detail: 'Needs a decision' },
              {
                label: 'Longest wait',
                value: pending[0] ? `${daysWaited(pending[0])}d` : '—',
                detail: 'Oldest still waiting',
              },
              { label: 'Decided', value: decided.length, detail: 'Approved or rejected' },
            ]}
          />
          <Tabs
            label="Approvals"
            items={TABS}
            value={tab}
            onValueChange={(next) => {
              // Both tabs share one page number. Page 4 of the decided list may lie past the end
              // of the waiting one, so a change of tab goes back to page 1.
              setTab(next)
              list.setPage(1)
            }}
          >
            <TabPanel value={tab}>
              <div className="flex flex-col gap-4">
                {all.length > 0 && (
                  <ListFilters
                    list={list}
                    placeholder="Search by buyer"
                    count={`Showing ${rows.length} of ${matchingRequests.length}`}
                  />
                )}
                <ResponsiveDataList
                  label="Approvals"
                  items={rows}
                  rowKey={(row) => row.id}
                  primary={buyerOf}
                  onRowClick={setShownApproval}
                  columns={[
                    {
                      key: 'buyer',
                      header: 'Buyer',
                      mobile: 'hidden',
                      className: 'font-medium text-ink',
                      cell: buyerOf,
                    },
                    { key: 'what', header: 'What', cell: subjectOf },
                    { key: 'amount', header: 'Amount', numeric: true, cell: (row) => money(row) },
                    { key: 'asker', header: 'Asked by', cell: (row) => nameOf(row.requested_by) },
                    tab === 'pending'
                      ? { key: 'wait', header: 'Waiting', cell: waitOf }
                      : { key: 'decided', header: 'Decided', cell: (row) => date(row.decided_at) },
                  ]}
                  actionsHeader="Actions"
                  actions={(row) => (
                    <>
                      {row.status === 'pending' ? (
                        decisions(row, 'sm')
                      ) : row.status === 'approved' ? (
                        <StatusBadge tone="success">Approved</StatusBadge>
                      ) : (
                        <StatusBadge tone="danger">Rejected</StatusBadge>
                      )}
                      <Button size="sm" variant="ghost" onClick={() => setShownApproval(row)}>
                        View
                      </Button>
                    </>
                  )}
                  empty={<EmptyState icon={<BadgeCheck />} {...EMPTY[tab]} />}
                />
                <PaginationFooter label="approvals" {...list.pagination(matchingRequests.length)} />
              </div>
            </TabPanel>
          </Tabs>
          {shownApproval && (
            <Dialog
              title={subjectOf(shownApproval)}
              description={buyerOf(shownApproval)}
              onClose={() => setShownApproval(null)}
              footer={
                <>
                  <Button onClick={() => setShownApproval(null)}>Close</Button>
                  {shownApproval.status === 'pending' && decisions(shownApproval, 'md')}
                </>
              }
            >
              <DetailList
                items={[
                  { label: 'Amount', value: money(shownApproval) },
                  {
                    label: 'Needed approval above',
                    value: money(shownApproval, shownApproval.threshold_cents),
                  },
                  { label: 'Asked by', value: nameOf(shownApproval.requested_by) },
                  { label: 'Asked on', value: date(shownApproval.requested_at) },
                  ...(shownApproval.decided_at
                    ? [
                        { label: 'Decided by', value: nameOf(shownApproval.decided_by) },
                        { label: 'Decided on', value: date(shownApproval.decided_at) },
                      ]
                    : []),
                  ...(shownApproval.reason ? [{ label: 'Reason', value: shownApproval.reason }] : []),
                ]}
              />
            </Dialog>
          )}
          {dialog}
        </>
      )}
    </PageFrame>
  )
}
