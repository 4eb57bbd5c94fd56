/*
 * Lists a store's newsletter subscribers with search and paging, and lets the user unsubscribe one
 * after a confirmation. The list object from useListState ties the parts together: the query takes
 * its request from it, and the toolbar, empty state and footer work on the same object. A removal
 * passes through the dialog first, then through a mutation that invalidates the subscriber
 * queries.
 */
import { Mail, UserMinus } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { StatusBadge } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import {
  type NewsletterSubscriber,
  subscribersQuery,
  unsubscribeNewsletterSubscriber,
} from './subscribers-service'

const SUBSCRIBERS_PAGE_SIZE = 12

/**
 * Uses || so that an empty source shows the dash too, not just a null one.
 */
const sourceOf = (row: NewsletterSubscriber) => row.source || '—'
/**
 * Any status other than 'subscribed' counts as unsubscribed. The row action makes the same test,
 * so such a row has no remove button.
 */
const statusOf = (row: NewsletterSubscriber) =>
  row.status === 'subscribed' ? (
    <StatusBadge tone="success">Subscribed</StatusBadge>
  ) : (
    <StatusBadge>Unsubscribed</StatusBadge>
  )

export function NewsletterSubscribersTab() {
  const storeId = useStoreId()
  const timeZone = useStoreTimezone()
  const list = useListState({ filters: { search: '' }, pageSize: SUBSCRIBERS_PAGE_SIZE })
  const query = usePagedQuery(list, (request) => subscribersQuery(storeId, request))
  const { confirm, dialog } = useConfirmDialog()
  // Takes the whole row as input: the success toast needs its email, and the button compares its
  // id with the pending input so that just the row being sent looks busy.
  const unsubscribe = useStoreMutation<NewsletterSubscriber>({
    mutationFn: unsubscribeNewsletterSubscriber,
    invalidates: [['newsletter-subscribers']],
    successToast: (_, { email }) => ({ title: 'Removed', description: `${email} unsubscribed` }),
    errorToast: { title: 'Error', description: 'Failed to update subscriber' },
  })
  const remove = async (row: NewsletterSubscriber) => {
    const isConfirmed = await confirm({
      title: 'Remove subscriber',
      message: `${row.email} gets no more newsletters.`,
      confirmLabel: 'Remove',
      tone: 'danger',
      undo: null,
    })
    // Uses mutate, not mutateAsync, so a failure is left to the error toast and does not reject
    // the promise of the click handler.
    if (isConfirmed) unsubscribe.mutate(row)
  }
  // True once an unfiltered list is known to be empty. While loading, the total is undefined and
  // the toolbar stays. It also stays when a search finds nothing, as the user needs it to change
  // the search.
  const isNew = query.data?.total === 0 && !list.isFiltered
  // Email, source and status are hidden as columns on mobile because the primary, secondary and
  // trailing slots carry them there. The dialog element has to be rendered here for confirm to
  // have something to show.
  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      {!isNew && (
        <ListToolbar list={list} label="Search subscribers" placeholder="Search by email or source..." />
      )}
      <QueryState
        query={query}
        errorTitle="Failed to load subscribers"
        empty={
          <ListEmptyState
            list={list}
            label="subscribers"
            icon={<Mail />}
            title={list.isFiltered ? 'No subscribers found' : 'No subscribers yet'}
            description="Emails left at a newsletter signup of your own storefront appear here. The built-in storefront has none."
          />
        }
      >
        {({ rows, total }) => (
          <>
            <ResponsiveDataList
              label="Subscribers"
              items={rows}
              rowKey={(row) => row.id}
              primary={(row) => row.email}
              secondary={sourceOf}
              trailing={statusOf}
              columns={[
                {
                  key: 'email',
                  header: 'Email',
                  mobile: 'hidden',
                  className: 'font-medium text-ink',
                  cell: (row) => row.email,
                },
                { key: 'source', header: 'Source', mobile: 'hidden', cell: sourceOf },
                { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
                {
                  key: 'date',
                  header: 'Subscribed',
                  // The zone matters for the day shown: 23:30 UTC is already the next day in a
                  // store at UTC+2.
                  cell: (row) => formatStoreDate(row.created_at, timeZone),
                },
              ]}
              actionsHeader="Actions"
              actions={(row) =>
                row.status === 'subscribed' && (
                  <IconButton
                    label="Remove from list"
                    icon={<UserMinus />}
                    size="sm"
                    busy={unsubscribe.pendingInput?.id === row.id}
                    onClick={() => remove(row)}
                  />
                )
              }
            />
            <PaginationFooter label="subscribers" {...list.pagination(total)} />
          </>
        )}
      </QueryState>
      {dialog}
    </div>
  )
}
