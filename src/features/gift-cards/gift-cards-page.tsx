/*
 * Puts together the gift card screen: summary figures, a filterable and paged list, an analytics
 * tab and the dialogs that the actions open. The chosen view decides which list is fetched, active
 * or deleted; search, type and status then narrow the fetched rows in the browser, and paging
 * slices what is left. One `list` object holds the filters and the page position and is shared by
 * the toolbar, the empty state and the footer. The figures have their own query, so they can fail
 * and be retried while the list stays usable.
 */
import { useQuery } from '@tanstack/react-query'
import { Gift, ListFilter, Plus } from 'lucide-react'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { AiDraftsBanner } from '@/shared/assistant/ai-drafts-banner'
import { DeletedEmptyState, DeletedFilterSelect } from '@/shared/deleted/recently-deleted'
import { WhileDeleted } from '@/shared/deleted/while-deleted'
import { ExtrasFailure } from '@/shared/lists/extras-failure'
import { firstStep } from '@/shared/lists/first-step'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { type ListState, useListState } from '@/shared/lists/use-list-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { PaginationFooter } from '@/ui/pagination-footer'
import { Select } from '@/ui/select'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { Toolbar } from '@/ui/toolbar'
import { GiftCardAnalyticsView } from './gift-card-analytics-view'
import { GiftCardList } from './gift-card-list'
import { giftCardFiguresQuery, giftCardsQuery } from './gift-card-queries'
import { filterGiftCards, type GiftCardFilters, STATUS_OPTIONS, TYPE_LABELS } from './gift-card-rules'
import { useGiftCardActions } from './use-gift-card-actions'

const PAGE_SIZE = 12

const TABS = [
  { value: 'cards', label: 'Gift Cards' },
  { value: 'analytics', label: 'Analytics' },
] as const

/**
 * The value `all` is what `filterGiftCards` reads as no restriction, so it must stay the same
 * here, in the statuses and in the page's starting filters.
 */
const TYPES = [
  { value: 'all', label: 'All Types' },
  ...Object.entries(TYPE_LABELS).map(([value, label]) => ({ value, label })),
]
const STATUSES = [{ value: 'all', label: 'All Status' }, ...STATUS_OPTIONS]

/**
 * Follows the active or deleted view but not the search, type or status filters. A failure
 * replaces just these tiles with a retry message.
 */
function Figures({ deleted }: { deleted: boolean }) {
  const { formatPrice } = useCurrency()
  // The dash placeholders stand in only for missing data; a count of 0 is shown as 0, since `??`
  // does not replace it.
  const { data, isLoading: loading, isError, refetch } = useQuery(giftCardFiguresQuery(useStoreId(), deleted))
  if (isError) {
    return <ExtrasFailure onRetry={refetch}>Failed to load gift card figures</ExtrasFailure>
  }
  return (
    <StatGrid>
      <StatCard
        loading={loading}
        label="Active Value"
        value={data ? formatPrice(data.activeValue) : '—'}
        detail={data && formatCount(data.activeCards, 'active card')}
      />
      <StatCard loading={loading} label="Total Issued" value={data?.issued ?? '—'} detail="All time" />
      <StatCard
        loading={loading}
        label="Redeemed Value"
        value={data ? formatPrice(data.redeemedValue) : '—'}
        detail="All time"
      />
      <StatCard
        loading={loading}
        label="Active Rules"
        value={data?.activeRules ?? '—'}
        detail="Automation rules"
      />
    </StatGrid>
  )
}

const ViewFilter = ({ list }: { list: ListState<GiftCardFilters> }) => (
  <DeletedFilterSelect value={list.filters.view} onChange={(view) => list.setFilters({ view })} />
)

/**
 * The view choice is offered only to users who may restore cards. Type and status disappear in the
 * deleted view because `filterGiftCards` ignores them there.
 */
function Filters({ list, mayRestore }: { list: ListState<GiftCardFilters>; mayRestore: boolean }) {
  const { filters, setFilters } = list
  // Starts open when a status is already chosen, so that a filter in force is not hidden behind
  // the button.
  const [hasMore, setHasMore] = useState(filters.status !== 'all')
  const toggleMore = () => {
    setHasMore(!hasMore)
    // `hasMore` still holds the value from before the click, so true means the panel is closing.
    // Resetting the status then stops an unseen filter from narrowing the list.
    if (hasMore) setFilters({ status: 'all' })
  }
  return (
    <ListToolbar list={list} label="Search gift cards">
      {mayRestore && <ViewFilter list={list} />}
      {filters.view === 'active' && (
        <>
          <Select
            aria-label="Type"
            className="w-auto"
            options={TYPES}
            value={filters.type}
            onValueChange={(type) => setFilters({ type })}
          />
          <Button icon={<ListFilter />} aria-expanded={hasMore} onClick={toggleMore}>
            More Filters
          </Button>
          {hasMore && (
            <Select
              aria-label="Status"
              className="w-auto"
              options={STATUSES}
              value={filters.status}
              onValueChange={(status) => setFilters({ status })}
            />
          )}
        </>
      )}
    </ListToolbar>
  )
}

export default function GiftCardsPage() {
  const [tab, setTab] = useTabParam(TABS)
  const list = useListState<GiftCardFilters>({
    filters: { search: '', view: 'active', type: 'all', status: 'all' },
    pageSize: PAGE_SIZE,
  })
  const deleted = list.filters.view === 'deleted'
  // The view is part of the query key, so switching it loads a separate list. The other filters
  // never cause a fetch.
  const query = useQuery(giftCardsQuery(useStoreId(), deleted))
  const actions = useGiftCardActions()
  // Until the rows arrive this filters an empty array. `QueryState` is given the query itself, so
  // it can tell loading or failure from a list that is really empty.
  const matches = filterGiftCards(query.data ?? [], list.filters)
  // True only once an empty result has arrived with no filter set. While loading, `data` is
  // undefined and the comparison is false, so the normal filters stay in place.
  const isNew = query.data?.length === 0 && !list.isFiltered
  // Counted over the filtered rows, not the fetched ones: if 40 cards are fetched and 15 match,
  // the ranges run over 15, which makes two pages at 12 each.
  const { first, last } = list.rangeOf(matches.length)

  // Becomes `false` for users who may not issue cards, and that value goes on to both the header
  // and the empty state, so each must accept it.
  const issueButton = actions.mayIssue && (
    <Button variant="primary" icon={<Plus />} onClick={actions.issue}>
      <span className="max-sm:hidden">Issue Gift Card</span>
      <span className="sm:hidden">Issue Card</span>
    </Button>
  )
  // In the deleted view, fetched rows with no matches mean that the search hid them all; no
  // fetched rows mean that nothing deleted was returned. `isFiltered` carries that difference.
  const empty = deleted ? (
    <DeletedEmptyState noun="gift cards" isFiltered={!!query.data?.length} />
  ) : (
    <ListEmptyState
      list={list}
      label="gift cards"
      icon={<Gift />}
      title="No gift cards found"
      description="Issue a card to a customer, and they can spend it at the till."
      action={firstStep(issueButton, 'Issue your first gift card')}
    />
  )

  // With no cards yet, the full toolbar gives way to the view choice alone, wrapped in
  // `WhileDeleted` and shown only to those who may issue. The header button and the figures belong
  // to the cards tab. The dialogs sit outside the tab panels, so an open one does not depend on
  // which panel is mounted.
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      <PageHeader title="Gift Cards" className="min-h-9" actions={tab === 'cards' && issueButton} />
      {tab === 'cards' && <Figures deleted={deleted} />}
      <Tabs label="Gift cards" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="cards" className="flex flex-col gap-3">
          <AiDraftsBanner targetTable="gift_cards" invalidates={[['gift-cards']]} />
          {isNew ? (
            actions.mayIssue && (
              <WhileDeleted table="gift_cards">
                <Toolbar end={<ViewFilter list={list} />} />
              </WhileDeleted>
            )
          ) : (
            <Filters list={list} mayRestore={actions.mayIssue} />
          )}
          <QueryState query={query} errorTitle="Failed to load gift cards">
            {() => (
              <>
                {matches.length > 0 && (
                  <p className="text-ink-soft text-sm">{`Showing ${first}-${last} of ${matches.length} gift cards`}</p>
                )}
                {matches.length > 0 ? (
                  <GiftCardList giftCards={list.pageOf(matches)} actions={actions} />
                ) : (
                  empty
                )}
                <PaginationFooter label="gift cards" {...list.pagination(matches.length)} />
              </>
            )}
          </QueryState>
        </TabPanel>
        <TabPanel value="analytics">
          <GiftCardAnalyticsView />
        </TabPanel>
      </Tabs>
      {actions.dialogs}
    </div>
  )
}
