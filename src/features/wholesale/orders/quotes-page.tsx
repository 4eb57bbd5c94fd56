/*
 * Shows buyers' requests and the quotes made from them on two tabs, and starts new quotes. One
 * query supplies requests, quotes and accounts; the search narrows both lists by buyer name.
 * Pressing Quote on a request first loads that buyer's prices through `buyerPrices` and then puts
 * the priced lines in `target`, while New quote sets `target` at once and without lines. The
 * builder modal is open exactly as long as `target` is set and the data is there to render.
 * Declining a request and the actions on quotes come from `useQuoteActions`, whose dialog has to
 * be rendered here as well.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText, Plus } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { namesOf } from '@/services/wholesale/buyers-service'
import { type OrderLine, quotesQuery } from '@/services/wholesale/orders-service'
import { firstStep } from '@/shared/lists/first-step'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { B2bStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { OrderGoods } from '@/shared/wholesale/order-goods'
import { heightFor, PageFrame } from '@/shared/wholesale/page-frame'
import { Button, buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ListFilters, useListFilters } from '../list-filters'
import { SummaryFigures } from '../summary-figures'
import { QuoteBuilderModal, type QuoteTarget } from './quote-builder-modal'
import { buyerPrices } from './quote-prices'
import { TakeBackButton } from './take-back-button'
import { useQuoteActions } from './use-quote-actions'

/**
 * The values double as field names of the query's result: `query.data?.[tab]` further down picks
 * the open tab's list with them. A value renamed here must still name such a list, and `as const`
 * keeps the literal types which that lookup depends on.
 */
const TABS = [
  { value: 'requests', label: 'Open requests' },
  { value: 'quotes', label: 'Quotes' },
] as const

/**
 * The hooks run before the query has answered, so up here the data is read with `?.` and an empty
 * list as fallback. The function given to PageFrame receives the loaded data and needs no such
 * guards.
 */
export default function B2BQuotesPage() {
  const query = useQuery(quotesQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  const zone = useStoreTimezone()
  const list = useListFilters()
  const [tab, setTab] = useTabParam(TABS)
  // Null keeps the builder closed. An object opens it, and an empty `accountId` in it means that
  // the buyer is still to be chosen.
  const [target, setTarget] = useState<QuoteTarget | null>(null)
  const { actionsOf, askToDecline, decliningId, dialog } = useQuoteActions(query.data?.accounts ?? [])
  // A mutation, though it only gathers prices for the builder: this way the work starts on a
  // click, its pending input tells which row is busy, and a failure ends in a toast with the
  // builder still closed. It invalidates no queries.
  const quoting = useStoreMutation({
    mutationFn: async (
      storeId,
      request: { id: string; buyer_account_id: string; line_items: OrderLine[] },
    ) => {
      const { id: rfqId, buyer_account_id: accountId, line_items } = request
      // The result has one text per line, in the order of the lines, which is why the index can
      // join them below. Two lines of the same variant with 6 and 4 units are both priced for 10.
      const prices = await buyerPrices(storeId, accountId, line_items)
      // The price replaces whatever `unit_price` the request's line had. A line that no list has a
      // price for gets an empty text, not zero, so it isn't offered for free by mistake.
      const lines = line_items.map((line, index) => ({ ...line, unit_price: prices[index] ?? '' }))
      return { accountId, rfqId, lines }
    },
    errorToast: failureToast('Could not load the buyer’s prices'),
    // One that was opened meanwhile stays as it is: its goods would be sent to the wrong buyer.
    onSuccess: (loaded) => setTarget((open) => open ?? loaded),
  })

  // The fields that requests and quotes have in common, so that one set of cells and one search
  // test serve both tables.
  type Listed = { buyer_account_id: string; status: string; created_at: string }
  const nameOf = namesOf(query.data?.accounts ?? [])
  const buyerOf = (row: Listed) => nameOf(row.buyer_account_id)
  const statusOf = (row: Listed) => <B2bStatusBadge status={row.status} />
  // Only the buyer's name is searched, not the goods or the status.
  const passes = (row: Listed) => matchesSearch([buyerOf(row)], list.filters.search)
  const buyer = {
    key: 'buyer',
    header: 'Buyer',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: buyerOf,
  } as const
  // Hidden on mobile, like the buyer column, because the lists already show both there through
  // `primary` and `trailing`.
  const status = { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf } as const
  const createdColumn = {
    key: 'created',
    header: 'Created',
    // Passing the store's zone gives the day it was at the store, whatever the zone of the person
    // looking.
    cell: (row: Listed) => formatStoreDate(row.created_at, zone),
  }
  // First account in the query's list; undefined while loading and when there are no buyers. Its
  // presence decides between offering a quote and offering to add a buyer.
  const newest = query.data?.accounts[0]
  const addBuyer = (
    <Link to="/b2b/buyers" className={buttonStyles({ variant: 'primary' })}>
      Add a buyer
    </Link>
  )
  // Without an account this is undefined, and the page header gets no button.
  const add = newest && (
    <Button
      variant="primary"
      icon={<Plus />}
      // Of several buyers, none is proposed: the offer could be mailed to the wrong one.
      onClick={() => setTarget({ accountId: query.data?.accounts.length === 1 ? newest.id : '' })}
    >
      New quote
    </Button>
  )

  // `isMissing` looks at the open tab alone: if a search matches two quotes but no request, it is
  // true on the requests tab and false on the other. Before the data arrives, it is true as soon
  // as a filter is set.
  return (
    <PageFrame
      query={query}
      statCards={3}
      isMissing={list.isFiltered && !query.data?.[tab].some(passes)}
      title="RFQs & Quotes"
      description="Price buyer requests into quotes and track them."
      errorTitle="Failed to load RFQs & quotes"
      action={add}
    >
      {({ requests, quotes, accounts }) => {
        // Counts both lists together, so the search box stays on an empty tab while the other has
        // rows: with 0 requests and 3 quotes, both tabs show it. With nothing on either, this is
        // false and renders nothing.
        const search = requests.length + quotes.length > 0 && (
          <ListFilters list={list} placeholder="Search by buyer..." />
        )
        // The figures ignore the search: the first counts the unfiltered requests, the others come
        // from `sums`. Both tables likewise take their height limit from the unfiltered list, so
        // typing in the search box doesn't change it.
        return (
          <>
            <SummaryFigures
              cards={(sums) => [
                { label: 'Open requests', value: requests.length, detail: 'Awaiting a quote' },
                { label: 'Quotes', value: sums.quotes, detail: 'All quotes' },
                { label: 'Awaiting acceptance', value: sums.quotes_sent, detail: 'Sent to buyers' },
              ]}
            />
            <Tabs label="Requests and quotes" items={TABS} value={tab} onValueChange={setTab}>
              <TabPanel value="requests">
                <div className="flex flex-col gap-4">
                  {search}
                  <ResponsiveDataList
                    label="Open requests"
                    items={requests.filter(passes)}
                    maxHeight={heightFor(requests)}
                    rowKey={(row) => row.id}
                    primary={buyerOf}
                    trailing={statusOf}
                    columns={[
                      buyer,
                      {
                        key: 'items',
                        header: 'Items',
                        className: 'min-w-32 whitespace-normal xl:min-w-40',
                        // Goods without prices, unlike on the quotes tab. The Quote button of the
                        // row hands the whole row to `quoting`, and comparing ids with the pending
                        // input marks just that row as busy.
                        cell: (row) => <OrderGoods lines={row.line_items} />,
                      },
                      status,
                      createdColumn,
                    ]}
                    actions={(row) => (
                      <>
                        <Button
                          size="sm"
                          busy={quoting.pendingInput?.id === row.id}
                          onClick={() => quoting.mutate(row)}
                        >
                          Quote
                        </Button>
                        <TakeBackButton disabled={decliningId === row.id} onClick={() => askToDecline(row)}>
                          Decline
                        </TakeBackButton>
                      </>
                    )}
                    empty={
                      requests.length > 0 ? (
                        <EmptyState title="No requests match your search." />
                      ) : (
                        <EmptyState
                          icon={<FileText />}
                          title="No open requests"
                          description="Buyers can't send requests here themselves yet. When one asks you for a price, send them a quote."
                          action={!newest && addBuyer}
                        />
                      )
                    }
                  />
                </div>
              </TabPanel>
              <TabPanel value="quotes">
                <div className="flex flex-col gap-4">
                  {search}
                  <ResponsiveDataList
                    label="Quotes"
                    items={quotes.filter(passes)}
                    maxHeight={heightFor(quotes)}
                    rowKey={(row) => row.id}
                    primary={buyerOf}
                    trailing={statusOf}
                    columns={[
                      buyer,
                      {
                        key: 'goods',
                        header: 'Goods',
                        className: 'min-w-32 whitespace-normal xl:min-w-40',
                        // Here the lines carry the price that was offered, so each shows it per
                        // unit, next to the quote's total.
                        cell: (row) => (
                          <OrderGoods
                            lines={row.line_items}
                            detailOf={(line) => `${formatPrice(line.unit_price)} each`}
                          />
                        ),
                      },
                      { key: 'total', header: 'Total', numeric: true, cell: (row) => formatPrice(row.total) },
                      status,
                      {
                        key: 'valid',
                        header: 'Valid until',
                        // No zone is passed, unlike for the creation date, and a quote without an
                        // end date shows a dash. In `empty` below, the unfiltered length tells a
                        // search without matches from a store without quotes; the latter offers a
                        // first quote, or adding a buyer if there is none.
                        cell: (row) => (row.valid_until ? formatStoreDate(row.valid_until) : '—'),
                      },
                      createdColumn,
                    ]}
                    actions={actionsOf}
                    empty={
                      quotes.length > 0 ? (
                        <EmptyState title="No quotes match your search." />
                      ) : (
                        <EmptyState
                          icon={<FileText />}
                          title="No quotes yet"
                          description="Price an open request, or send a quote to one of your buyers."
                          action={newest ? firstStep(add, 'Send your first quote') : addBuyer}
                        />
                      )
                    }
                  />
                </div>
              </TabPanel>
            </Tabs>
            {dialog}
            {target && (
              <QuoteBuilderModal target={target} accounts={accounts} onClose={() => setTarget(null)} />
            )}
          </>
        )
      }}
    </PageFrame>
  )
}
