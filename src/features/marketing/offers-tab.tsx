import type { UseQueryResult } from '@tanstack/react-query'
import { Megaphone } from 'lucide-react'
import type { ReactNode } from 'react'
import type { CampaignAssistantPrompt } from '@/services/marketing/campaign-prompts'
import type { Campaign } from '@/services/marketing/campaigns-service'
import type { Promotion } from '@/services/marketing/promotions-service'
import { QueryState } from '@/shared/lists/query-state'
import type { ListState } from '@/shared/lists/use-list-state'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { Select, type SelectChoice } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { AssistantPrompts } from './assistant-prompts'
import { filterOffers } from './offer-rows'

export interface OfferFilters {
  search: string
  type: string
}

interface OffersTabProps<Row> {
  label: 'campaigns' | 'promotions'
  /** What such an offer is for, shown while there is none. */
  purpose: string
  query: UseQueryResult<Row[]>
  list: ListState<OfferFilters>
  /** The other tab's list, which shares the search text. */
  otherList: ListState<OfferFilters>
  types: readonly SelectChoice[]
  prompts: CampaignAssistantPrompt[]
  children: (page: Row[]) => ReactNode
}

/** The search, type filter and paging around either list. */
export function OffersTab<Row extends Campaign | Promotion>(props: OffersTabProps<Row>) {
  const { label, purpose, query, list, otherList, types, prompts, children } = props
  const { search, type } = list.filters
  const matches = filterOffers(query.data ?? [], search, type)
  const isNew = query.data?.length === 0 && !list.isFiltered
  const { first, last } = list.rangeOf(matches.length)
  const setFilters = (changes: Partial<OfferFilters>) => {
    list.setFilters(changes)
    otherList.setFilters({ search: changes.search ?? search })
  }

  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-3">
      <AssistantPrompts prompts={prompts} />
      {!isNew && (
        <Toolbar
          filtered={list.isNarrowed}
          end={
            matches.length > 0 && (
              <p className="text-ink-soft text-sm tabular-nums">
                {`Showing ${first}-${last} of ${matches.length} ${label}`}
              </p>
            )
          }
        >
          <SearchField
            label={`Search ${label}`}
            placeholder={`Search ${label}...`}
            value={search}
            onValueChange={(search) => setFilters({ search })}
          />
          <Select
            aria-label="Type"
            className="w-auto"
            options={[{ value: 'all', label: 'All Types' }, ...types]}
            value={type}
            onValueChange={(type) => setFilters({ type })}
          />
        </Toolbar>
      )}
      <QueryState
        query={query}
        errorTitle={`Failed to load ${label}`}
        isEmpty={matches.length === 0}
        empty={
          <EmptyState
            icon={<Megaphone />}
            title={list.isFiltered ? `No ${label} match your search` : `No ${label} yet`}
            description={!list.isFiltered && purpose}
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
