/*
 * Shows marketing advice for customers as summary cards and as a view with three tabs. Both parts
 * use the same query, so they share one cached result and can't disagree. The view filters and
 * pages the customers in the browser, so changing a filter sends no request from here. The filters
 * act on the customer tab alone, while the priority and segment tabs read the full result.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, Clock, Lightbulb, TrendingUp, TriangleAlert } from 'lucide-react'
import { useStoreId } from '@/foundation/store/use-store'
import { recommendationsQuery } from '@/services/customers/recommendations-service'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { EmptyState } from '@/ui/empty-state'
import { LoadingState } from '@/ui/loading-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { TabPanel, Tabs } from '@/ui/tabs'
import { PanelHeading } from '../panel-parts'
import { StatCardsGrid } from '../stat-cards-grid'
import { CustomerRecommendationList, SegmentRecommendationList } from './recommendation-lists'

/**
 * The literal types from "as const" let the tab values be checked. Each value has to match a
 * TabPanel below, or its tab opens onto nothing.
 */
const TABS = [
  { value: 'priority', label: 'Priority Dashboard', shortLabel: 'Priority' },
  { value: 'segments', label: 'Segment Strategies', shortLabel: 'Segments' },
  { value: 'customers', label: 'Individual Customers', shortLabel: 'Customers' },
] as const

/**
 * Apart from "all", the values are compared with a row's priority as they stand, so they must be
 * spelled as the service spells them.
 */
const PRIORITIES = [
  { value: 'all', label: 'All Priorities' },
  { value: 'critical', label: 'Critical' },
  { value: 'high', label: 'High' },
  { value: 'medium', label: 'Medium' },
  { value: 'low', label: 'Low' },
]

/**
 * The counts are read from the query result and not worked out here. Until data arrives each value
 * is undefined, which is also what the cards get if the first load fails.
 */
export function RecommendationsSummary() {
  const { data, isLoading } = useQuery(recommendationsQuery(useStoreId()))
  return (
    <StatCardsGrid
      loading={isLoading}
      metrics={[
        {
          label: 'Critical',
          value: data?.counts.critical,
          sublabel: 'Act within 7 days',
          icon: <TriangleAlert />,
        },
        {
          label: 'High Priority',
          value: data?.counts.high,
          sublabel: 'Act within 14 days',
          icon: <TrendingUp />,
        },
        {
          label: 'Medium Priority',
          value: data?.counts.medium,
          sublabel: 'Act within 30 days',
          icon: <Clock />,
        },
        {
          label: 'Low Priority',
          value: data?.counts.low,
          sublabel: 'Maintain relationship',
          icon: <CircleCheck />,
        },
      ]}
    />
  )
}

/**
 * The priority tab keeps critical and high rows and takes the first 10 in the order the service
 * returned them. It doesn't sort, so a critical customer who comes late in that order can be cut
 * off.
 */
export function MarketingRecommendationsView() {
  const query = useQuery(recommendationsQuery(useStoreId()))
  const [tab, setTab] = useTabParam(TABS, 'view')
  // "all" stands for no restriction, and has to equal the first option of both filters. With 15
  // rows to a page, 40 matches make pages of 15, 15 and 10.
  const list = useListState({ filters: { search: '', priority: 'all', segment: 'all' }, pageSize: 15 })
  const { search, priority, segment } = list.filters
  // Worked out before QueryState has checked for data, hence the empty fallback. A row must pass
  // all three tests: with priority "high" and segment "all", a high-priority customer from any
  // segment stays if the name fits the search.
  const matches = (query.data?.customers ?? []).filter(
    (row) =>
      (priority === 'all' || row.priority === priority) &&
      (segment === 'all' || row.segment === segment) &&
      matchesSearch([row.customerName], search),
  )

  // Emptiness is judged on the unfiltered customers. A search that matches nobody therefore keeps
  // the tabs and the toolbar, and the list shows its own message. The segment filter's options
  // come from the segments in the result, and the pager counts the matches, not all customers.
  return (
    <QueryState
      query={query}
      loading={<LoadingState>Analyzing customer data and generating recommendations...</LoadingState>}
      errorTitle="Error Loading Recommendations"
      errorDescription="Failed to load recommendations. Please try again."
      isEmpty={query.data?.customers.length === 0}
      empty={
        <EmptyState
          icon={<Lightbulb />}
          title="No Recommendations Available"
          description="Recommendations require customer purchase history. Once customers make purchases, RFM-based marketing recommendations will appear here."
        />
      }
    >
      {({ customers, segments }) => (
        <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-2">
          <PanelHeading
            title="Marketing Recommendations"
            description="Prioritized, segment-based actions to retain and grow your customers"
          />
          <Tabs label="Recommendations" items={TABS} value={tab} onValueChange={setTab}>
            <TabPanel value="priority">
              <h3 className="font-medium text-ink text-sm">Top Priority Actions</h3>
              <p className="mb-3 text-ink-soft text-sm">
                Customers needing attention within the next two weeks
              </p>
              <CustomerRecommendationList
                items={customers
                  .filter((row) => row.priority === 'critical' || row.priority === 'high')
                  .slice(0, 10)}
                empty="No critical or high-priority customers right now."
              />
            </TabPanel>
            <TabPanel value="segments">
              <SegmentRecommendationList items={segments} />
            </TabPanel>
            <TabPanel value="customers">
              <ListToolbar
                className="mb-4"
                list={list}
                label="Search customers"
                placeholder="Search customers…"
                filters={[
                  { name: 'priority', label: 'Priority', options: PRIORITIES },
                  {
                    name: 'segment',
                    label: 'Segment',
                    options: [
                      { value: 'all', label: 'All Segments' },
                      ...segments.map((row) => ({ value: row.segment, label: row.segment })),
                    ],
                  },
                ]}
              />
              <CustomerRecommendationList
                items={list.pageOf(matches)}
                empty="No customers match the current filters."
              />
              <PaginationFooter label="customers" {...list.pagination(matches.length)} />
            </TabPanel>
          </Tabs>
        </div>
      )}
    </QueryState>
  )
}
