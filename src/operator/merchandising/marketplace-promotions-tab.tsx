/*
 * Lists marketplace promotions with search, a status filter and paging, all applied in the browser
 * to the full query result. The filtered matches feed three places that must agree: the "Showing"
 * line, the page of rows and the pagination footer. From a row the operator can edit in a dialog,
 * delete after confirmation or, for opt-in promotions, open the roster below the list.
 */
import { useQuery } from '@tanstack/react-query'
import { Pencil, Tag, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { formatWindow } from '@/services/placements/ad-vocabulary'
import type { MarketplacePromotion } from '@/services/placements/merchandising-client'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { choicesOf } from '@/shared/placements/choices'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Toolbar } from '@/ui/toolbar'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ListSection } from '../list-section'
import {
  deleteMarketplacePromotion,
  marketplacePromotionsQuery,
  PROMOTION_KEYS,
} from './merchandising-service'
import {
  MARKETPLACE_PROMO_STATUSES,
  MARKETPLACE_PROMO_TYPE_LABELS,
  PROMO_FUNDING_LABELS,
} from './merchandising-vocabulary'
import { PromotionDialog } from './promotion-dialog'
import { RosterPanel } from './roster-panel'

const PROMOTIONS_PAGE_SIZE = 15
/**
 * The empty value stands for no status filter: the filter below tests !status first, so '' lets
 * every promotion through.
 */
const STATUSES = [{ value: '', label: 'All statuses' }, ...choicesOf(MARKETPLACE_PROMO_STATUSES)]
const WRAPPING = 'whitespace-normal text-ink-soft'
/**
 * Every promotion status needs an entry here, because statusOf indexes the map directly and has no
 * fallback tone.
 */
const TONES = { draft: 'warning', scheduled: 'brand', active: 'success', ended: 'neutral' } as const

/**
 * Serves as both the Status column's cell and the list's trailing content, which keeps the status
 * visible on mobile, where that column is hidden.
 */
const statusOf = ({ status }: MarketplacePromotion) => (
  <StatusBadge tone={TONES[status]}>{status}</StatusBadge>
)

/**
 * The texts a search runs against. Type and funding go in as their display labels rather than
 * their stored codes, so operators can search for the words they see in the table. The status is
 * the raw value, which is also what the badge prints.
 */
const textsOf = (promo: MarketplacePromotion) => [
  promo.name,
  promo.description,
  MARKETPLACE_PROMO_TYPE_LABELS[promo.promo_type],
  PROMO_FUNDING_LABELS[promo.funding_model],
  promo.status,
]

const COLUMNS: DataListColumn<MarketplacePromotion>[] = [
  {
    key: 'name',
    header: 'Name',
    className: WRAPPING,
    mobile: 'hidden',
    // This column is hidden on mobile, where the list's primary and secondary texts carry the same
    // name and description.
    cell: ({ name, description }) => (
      <>
        <p className="font-medium text-ink">{name}</p>
        {description && <p className="text-ink-faint text-xs">{description}</p>}
      </>
    ),
  },
  {
    key: 'type',
    header: 'Type',
    className: WRAPPING,
    // The amount is added only when it is above zero, and the percent sign only for percentage
    // promotions. A percentage of 20 ends in " (20%)", another type with value 5 ends in " (5)",
    // and a value of 0 leaves the label alone.
    cell: ({ promo_type, value }) =>
      `${MARKETPLACE_PROMO_TYPE_LABELS[promo_type]}${value > 0 ? ` (${value}${promo_type === 'percentage' ? '%' : ''})` : ''}`,
  },
  {
    key: 'funding',
    header: 'Funding',
    tablet: 'hidden',
    cell: ({ funding_model }) => (
      <Badge tone={funding_model === 'operator' ? 'brand' : 'neutral'}>
        {PROMO_FUNDING_LABELS[funding_model]}
      </Badge>
    ),
  },
  { key: 'window', header: 'Window', cell: (promo) => formatWindow(promo.start_date, promo.end_date) },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
]

export function MarketplacePromotionsTab({ createButton }: { createButton: ReactNode }) {
  const query = useQuery(marketplacePromotionsQuery)
  // Each control hands setFilters only the key it changes. The page size belongs to this list
  // state too, so pageOf and pagination below work from the same setting.
  const list = useListState({ filters: { search: '', status: '' }, pageSize: PROMOTIONS_PAGE_SIZE })
  // Keeps the whole record rather than an id, so the dialog edits the promotion as it stood when
  // Edit was clicked. The roster below does the opposite and keeps an id.
  const [editing, setEditing] = useState<MarketplacePromotion | null>(null)
  const [rosterId, setRosterId] = useState<string | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  const remove = useAppMutation({
    mutationFn: deleteMarketplacePromotion,
    invalidates: PROMOTION_KEYS,
    errorToast: 'Delete failed',
  })
  // Waits for the confirmation before sending anything. The null undo matches the message:
  // deleting also drops the sellers who joined, so there is nothing to offer for getting them
  // back.
  const askToDelete = async ({ id, name }: MarketplacePromotion) => {
    const message = `“${name}” ends, and the sellers who joined it leave it.`
    if (
      await confirm({
        title: 'Delete promotion?',
        message,
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
      })
    )
      remove.mutate(id)
  }
  const { search, status } = list.filters
  // Computed on every render, before QueryState decides what to show, so it falls back to an empty
  // list while there is no data. A promotion must pass both tests. With 40 promotions and 18
  // matches, the line reads 18 of 40, the first page takes 15 rows and the second the remaining 3.
  const matches = (query.data ?? []).filter(
    (promo) => (!status || promo.status === status) && matchesSearch(textsOf(promo), search),
  )
  // Looked up in the unfiltered data, so an open roster stays open when the search, status or page
  // hides its row. Once the promotion is gone from the data, for instance after a delete and
  // refetch, the lookup gives undefined and the panel closes even though rosterId keeps the old
  // id. A null rosterId matches nothing.
  const roster = query.data?.find(({ id }) => id === rosterId)

  return (
    <ListSection title="Marketplace promotions">
      <QueryState
        query={query}
        errorTitle="Failed to load promotions"
        empty={
          <EmptyState
            icon={<Tag />}
            title="No marketplace promotions yet"
            description="Run a marketplace-wide discount across all merchants."
            action={firstStep(createButton, 'Run your first promotion')}
          />
        }
      >
        {(promos) => (
          <div ref={list.topRef} className="flex flex-col gap-3">
            <Toolbar>
              <SearchField
                label="Search promotions"
                placeholder="Search promotions…"
                value={search}
                onValueChange={(text) => list.setFilters({ search: text })}
              />
              <ChoiceSelect
                label="Status"
                options={STATUSES}
                value={status}
                onValueChange={(value) => list.setFilters({ status: value })}
              />
            </Toolbar>
            <p className="text-ink-soft text-sm">{`Showing ${matches.length} of ${formatCount(promos.length, 'promotion')}`}</p>
            <ResponsiveDataList
              label="Marketplace promotions"
              items={list.pageOf(matches)}
              columns={COLUMNS}
              rowKey={(promo) => promo.id}
              primary={(promo) => promo.name}
              secondary={(promo) => promo.description}
              trailing={statusOf}
              actionsHeader="Actions"
              actions={(promo) => (
                <>
                  {promo.funding_model === 'opt_in' && (
                    <Button size="sm" onClick={() => setRosterId(promo.id)}>
                      Roster
                    </Button>
                  )}
                  <IconButton
                    label="Edit promotion"
                    size="sm"
                    icon={<Pencil />}
                    onClick={() => setEditing(promo)}
                  />
                  <IconButton
                    label="Delete promotion"
                    size="sm"
                    icon={<Trash2 />}
                    onClick={() => askToDelete(promo)}
                  />
                </>
              )}
              empty={
                <EmptyState
                  title="No promotions match your filters"
                  description="Try clearing the search or status filter."
                />
              }
            />
            {roster && <RosterPanel promotionId={roster.id} onClose={() => setRosterId(null)} />}
            <PaginationFooter label="promotions" {...list.pagination(matches.length)} />
          </div>
        )}
      </QueryState>
      {editing && <PromotionDialog promo={editing} onClose={() => setEditing(null)} />}
      {dialog}
    </ListSection>
  )
}
