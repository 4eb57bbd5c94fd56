/*
 * Takes all rows of one query, narrows them by search and type in memory, and shows one page of
 * what is left. The page goes to a render function, so nothing here depends on how a row looks.
 * Filter changes pass through a wrapper that also writes the search text to the other tab's list;
 * the toolbar and the empty state get that wrapper in place of the list's own functions.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { Megaphone } from 'lucide-react'
import type { ReactNode } from 'react'
import type { CampaignAssistantPrompt } from '@/services/marketing/campaign-prompts'
import type { Campaign } from '@/services/marketing/campaigns-service'
import type { Promotion } from '@/services/marketing/promotions-service'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import type { ListState } from '@/shared/lists/use-list-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import type { SelectChoice } from '@/ui/select'
import { AssistantPrompts } from './assistant-prompts'
import { filterOffers } from './offer-rows'

/**
 * A type of "all" switches the type filter off in filterOffers.
 */
export interface OfferFilters {
  search: string
  type: string
}

interface OffersTabProps<Row> {
  label: 'campaigns' | 'promotions'
  /** What such an offer is for, shown while there is none. */
  purpose: string
  /** Creates the first; left out for who may not. */
  action: ReactNode
  /**
   * Holds every row rather than one page, since filtering and paging come after loading.
   */
  query: UseQueryResult<Row[]>
  list: ListState<OfferFilters>
  /** The other tab's list, which shares the search text. */
  otherList: ListState<OfferFilters>
  /**
   * Leaves out "all", which the toolbar puts in front.
   */
  types: readonly SelectChoice[]
  prompts: CampaignAssistantPrompt[]
  /**
   * Gets the rows of the current page, already filtered.
   */
  children: (page: Row[]) => ReactNode
}

/** The search, type filter and paging around either list. */
export function OffersTab<Row extends Campaign | Promotion>(props: OffersTabProps<Row>) {
  const { label, purpose, action, query, list, otherList, types, prompts, children } = props
  const { search, type } = list.filters
  const matches = filterOffers(query.data ?? [], search, type)
  // Data is undefined while loading, which is not a length of 0, so the toolbar goes away only
  // once an empty list has really arrived and no filter is set.
  const isNew = query.data?.length === 0 && !list.isFiltered
  const { first, last } = list.rangeOf(matches.length)
  // A change of type alone has no search in it, so the other list is given the present text again:
  // { type: 'bundle' } during a search for "tea" sends it { search: 'tea' }. The type is not
  // passed on, as each tab has its own choices.
  const setFilters = (changes: Partial<OfferFilters>) => {
    list.setFilters(changes)
    otherList.setFilters({ search: changes.search ?? search })
  }
  // Goes through the wrapper, so clearing empties the search of the other tab as well.
  const resetFilters = () => setFilters({ search: '', type: 'all' })

  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-3">
      <AssistantPrompts prompts={prompts} />
      {!isNew && (
        <ListToolbar
          list={{ ...list, setFilters }}
          label={`Search ${label}`}
          filters={[
            { name: 'type', label: 'Type', options: [{ value: 'all', label: 'All Types' }, ...types] },
          ]}
          end={
            matches.length > 0 && (
              <p className="text-ink-soft text-sm tabular-nums">
                {`Showing ${first}-${last} of ${matches.length} ${label}`}
              </p>
            )
          }
        />
      )}
      <QueryState
        query={query}
        errorTitle={`Failed to load ${label}`}
        isEmpty={matches.length === 0}
        empty={
          <ListEmptyState
            list={{ ...list, resetFilters }}
            label={label}
            icon={<Megaphone />}
            title={list.isFiltered ? `No ${label} found` : `No ${label} yet`}
            description={purpose}
            action={action}
          />
        }
      >
        {() => (
          <>
            {children(list.pageOf(matches))}
            <PaginationFooter label={label} {...list.pagination(matches.length)} />
          </>
        )}
      </QueryState>
    </div>
  )
}
