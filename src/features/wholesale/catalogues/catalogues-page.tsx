/*
 * Shows the store's wholesale catalogues as a searchable, paged list, and starts creating, editing
 * and deleting them. One query delivers the catalogues together with assignments, buyer accounts
 * and branches, and the audience column, the delete warning and the editor all resolve names from
 * that one result. The `opening` mutation doubles as the editor's state: running it loads the
 * selection, its `data` mounts the modal, and its `reset` closes it again. Deleting asks for
 * confirmation first, then invalidates the wholesale queries so that the list is read anew.
 */
import { useQuery } from '@tanstack/react-query'
import { BookOpen, Pencil, Plus, Trash2 } from 'lucide-react'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { namesOf } from '@/services/wholesale/buyers-service'
import {
  type B2BCatalog,
  cataloguesQuery,
  deleteWholesaleCatalog,
  listCatalogVariantIds,
} from '@/services/wholesale/prices-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { Figures, PageFrame } from '@/shared/wholesale/page-frame'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ListFilters, useListFilters } from '../list-filters'
import { CatalogueEditorModal } from './catalogue-editor-modal'

/**
 * Replaces the default of 15 in `useListFilters`, so 30 matches fill pages of 12, 12 and 6.
 */
const CATALOGUES_PAGE_SIZE = 12

/**
 * Shortens the audience to two names and a remainder: five names give "A, B, +3", two give "A, B"
 * with no suffix. The default flag is tested first, so a default catalogue reads "Everyone without
 * their own" even where buyers are assigned to it directly.
 */
function audienceOf(catalog: B2BCatalog, names: string[]): string {
  if (catalog.is_default) return 'Everyone without their own'
  if (names.length === 0) return 'Nobody yet'
  return [...names.slice(0, 2), ...(names.length > 2 ? [`+${names.length - 2}`] : [])].join(', ')
}

export default function B2BCataloguesPage() {
  const query = useQuery(cataloguesQuery(useStoreId()))
  // This page reads only the search text. The status filter in the same state stays at "all", as
  // no status choices are passed to the toolbar.
  const list = useListFilters(CATALOGUES_PAGE_SIZE)
  // `confirm` puts its question through `dialog`, so `dialog` has to stay rendered below for
  // `remove` to get an answer.
  const { confirm, dialog } = useConfirmDialog()
  // The editor opens only with the stored selection, since saving replaces it.
  const opening = useStoreMutation({
    // A null catalogue stands for a new one: nothing is fetched, and the editor starts with an
    // empty selection. For an existing one the result keeps the catalogue and its variant ids
    // together, so the modal never gets one without the other.
    mutationFn: async (storeId, catalog: B2BCatalog | null) => ({
      catalog,
      variantIds: catalog ? await listCatalogVariantIds(storeId, catalog.id) : [],
    }),
    errorToast: failureToast('Could not load its products'),
  })
  // The input is the bare catalogue id, which is why the Delete button compares `pendingInput`
  // with `row.id` itself, while the Edit button has to look up `pendingInput?.id`.
  const deleting = useStoreMutation({
    mutationFn: deleteWholesaleCatalog,
    invalidates: [WHOLESALE_KEY],
    successToast: 'Catalogue deleted',
    errorToast: failureToast('Could not delete it'),
  })

  // Until the query has data, each list falls back to an empty array, so the code below can filter
  // and search without checking for a missing result.
  const { catalogs = [], assignments = [], accounts = [], units = [] } = query.data ?? {}
  const buyerName = namesOf(accounts)
  // An assignment points either to a buyer account or to a branch. The account is tried first,
  // then the branch is looked up in `units`, and a branch that isn't in the list is called "a
  // branch". For a null catalogue the comparison is with undefined, so a new catalogue starts
  // without assignees.
  const assigneesOf = (catalog: B2BCatalog | null) =>
    assignments
      .filter((one) => one.catalog_id === catalog?.id)
      .map(({ id, buyer_account_id, business_unit_id }) => ({
        id,
        name: buyer_account_id
          ? buyerName(buyer_account_id)
          : (units.find((unit) => unit.id === business_unit_id)?.name ?? 'a branch'),
      }))
  // Words the warning by what the buyers will fall back to, and deletes only after a yes.
  async function remove(catalog: B2BCatalog) {
    const count = assigneesOf(catalog).length
    // Buyers fall back to the default catalogue only if one remains after this deletion, so the
    // catalogue being deleted is left out. The comparison is by object identity, so `catalog` must
    // be an object taken from the current `catalogs`.
    const rest = catalogs.some((one) => one.is_default && one !== catalog)
      ? 'default catalogue'
      : 'whole range'
    // A count of 0 is falsy and picks the sentence that nothing is assigned; from 1 upwards the
    // number is named along with the fallback.
    const assignedText = count
      ? `${formatCount(count, 'buyer or branch is', 'buyers or branches are')} on this catalogue. They will go back to seeing your ${rest}.`
      : 'Nothing is assigned to this catalogue.'
    // A default catalogue gets its own text, because it also reaches buyers who have no
    // assignment, and the count wouldn't include them.
    const message = catalog.is_default
      ? 'Every buyer without their own catalogue is on this one. They will go back to seeing your whole range.'
      : assignedText
    // The question suspends the function here. A refusal ends it without any request, and after a
    // yes `mutate` isn't awaited: progress and failure show through the button and the toast.
    if (
      await confirm({
        title: `Delete ${catalog.name}?`,
        message,
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
      })
    )
      deleting.mutate(catalog.id)
  }

  // The search runs before paging, so a match on a later page is found too. The footer gets the
  // number of matches and not of rows: with 30 matches the first page reads "Showing 12 of 30".
  const matchingCatalogs = catalogs.filter((catalog) => matchesSearch([catalog.name], list.filters.search))
  const rows = list.pageOf(matchingCatalogs)
  // Used twice, as the page's action and inside the empty state. Both run `opening` with null, and
  // so open the editor for a new catalogue.
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => opening.mutate(null)}>
      New catalogue
    </Button>
  )
  // The figures count every catalogue whatever the search says. "In use" counts distinct catalogue
  // ids among the assignments, so three buyers on one catalogue add 1, and a default catalogue
  // without assignments adds nothing.
  return (
    <PageFrame
      query={query}
      statCards={3}
      isMissing={list.isFiltered && matchingCatalogs.length === 0}
      title="Catalogues"
      description="What each buyer can see — separate from what they pay."
      errorTitle="Could not load catalogues"
      action={add}
    >
      {({ counts }) => (
        <>
          <Figures
            cards={[
              { label: 'Catalogues', value: catalogs.length, detail: 'Ranges you have defined' },
              {
                label: 'In use',
                value: new Set(assignments.map((one) => one.catalog_id)).size,
                detail: 'Assigned to someone',
              },
              {
                label: 'Products listed',
                value: catalogs.reduce((sum, { id }) => sum + (counts[id] ?? 0), 0),
                detail: 'Across all catalogues',
              },
            ]}
          />
          {catalogs.length > 0 && (
            <ListFilters
              list={list}
              placeholder="Search catalogues"
              count={`Showing ${rows.length} of ${matchingCatalogs.length}`}
            />
          )}
          <ResponsiveDataList
            label="Catalogues"
            items={rows}
            rowKey={(row) => row.id}
            primary={(row) => row.name}
            secondary={(row) => row.description}
            onRowClick={(row) => opening.mutate(row)}
            columns={[
              {
                key: 'name',
                header: 'Catalogue',
                mobile: 'hidden',
                // Hidden on mobile, where the list's `primary` and `secondary` carry the same name
                // and description.
                cell: (row) => (
                  <>
                    <p className="font-medium text-ink">{row.name}</p>
                    <p className="text-ink-faint text-xs">{row.description}</p>
                  </>
                ),
              },
              { key: 'products', header: 'Products', numeric: true, cell: (row) => counts[row.id] ?? 0 },
              {
                key: 'audience',
                header: 'Who sees it',
                // Passes the full list of names; `audienceOf` does the shortening, since it needs
                // the total for its "+n".
                cell: (row) =>
                  audienceOf(
                    row,
                    assigneesOf(row).map((one) => one.name),
                  ),
              },
              {
                key: 'status',
                header: 'Status',
                // Depends on `is_active` alone. The audience column doesn't look at that flag, so
                // a catalogue that is off still names its buyers.
                cell: (row) => (
                  <StatusBadge tone={row.is_active ? 'success' : 'neutral'}>
                    {row.is_active ? 'Active' : 'Off'}
                  </StatusBadge>
                ),
              },
            ]}
            actionsHeader="Actions"
            actions={(row) => (
              <>
                <IconButton
                  size="sm"
                  label="Edit"
                  icon={<Pencil />}
                  busy={opening.pendingInput?.id === row.id}
                  onClick={() => opening.mutate(row)}
                />
                <IconButton
                  size="sm"
                  label="Delete"
                  icon={<Trash2 />}
                  busy={deleting.pendingInput === row.id}
                  onClick={() => remove(row)}
                />
              </>
            )}
            empty={
              <EmptyState
                icon={<BookOpen />}
                title="No catalogues yet"
                description="Every buyer currently sees your whole wholesale range. Build a catalogue to show one of them a narrower selection — nothing changes for anybody until you assign it."
                action={add}
              />
            }
          />
          <PaginationFooter label="catalogues" {...list.pagination(matchingCatalogs.length)} />
          {dialog}
          {opening.data && (
            <CatalogueEditorModal
              {...opening.data}
              assignees={assigneesOf(opening.data.catalog)}
              accounts={accounts}
              units={units}
              onClose={opening.reset}
            />
          )}
        </>
      )}
    </PageFrame>
  )
}
