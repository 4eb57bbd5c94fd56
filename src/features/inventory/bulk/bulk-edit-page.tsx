/*
 * Loads products, categories and subcategories afresh, then opens an editor for the catalogue in
 * one grid. The outer component shows a skeleton or a failure until the data has come; the inner
 * one owns the edits. Its reducer state holds the product groups as edited and, for each changed
 * product, the stored version; the number of those drives the save button and the guards against
 * leaving. Search and category narrow the rows that are drawn, while saving receives the entire
 * state.
 */
import { useQueryClient } from '@tanstack/react-query'
import { ArrowLeft, Save } from 'lucide-react'
import { useDeferredValue, useMemo, useReducer, useState } from 'react'
import { useNavigate } from 'react-router'
import { useBarcodeScanner } from '@/devices/use-barcode-scanner'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { formatCount } from '@/foundation/text/plural'
import type { InventoryItem } from '@/services/products/product-records'
import { getProducts } from '@/services/products/product-service'
import { type Category, getAllCategories } from '@/services/taxonomy/category-service'
import { getAllSubcategories } from '@/services/taxonomy/subcategory-service'
import type { Subcategory } from '@/services/taxonomy/subcategory-tree'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { BACK_LINK, PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { SearchField } from '@/ui/search-field'
import { SearchableSelect } from '@/ui/searchable-select'
import { toast } from '@/ui/toast'
import { Toolbar } from '@/ui/toolbar'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { hasUnsavedChanges, useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { invalidateCatalogue } from '../use-catalogue'
import { BulkGrid } from './bulk-grid'
import type { BulkChoices } from './bulk-line'
import { isSought, subcategoryPathOptions } from './bulk-products'
import { bulkReducer, openBulkState } from './bulk-state'
import { useSaveAllChanges } from './use-save-all-changes'

export default function BulkEditPage() {
  const { storeId } = useCurrentStore()
  // With no stale time, cached data is fetched again on each visit. If it counted as fresh, no
  // fetch would run on mount, and the check below would keep the page at its skeleton.
  const products = useStoreQuery(['products', 'catalogue'], getProducts, { staleTime: 0 })
  const categories = useStoreQuery(['categories', 'all'], getAllCategories, { staleTime: 0 })
  const subcategories = useStoreQuery(['subcategories', 'all'], (store) => getAllSubcategories(store), {
    staleTime: 0,
  })
  // Gathered so that opening, failing and retrying treat the three alike.
  const queries = [products, categories, subcategories]

  // Waits for fresh data instead of editing cached rows. Once open, the editor keeps its state, whatever later fetches
  // return.
  const [isOpen, setIsOpen] = useState(false)
  // Set during rendering, which React allows for a component's own state; checking isOpen first
  // keeps it from looping. Success alone would not do, since cached data has that status too.
  if (!isOpen && queries.every(({ isFetchedAfterMount, isSuccess }) => isFetchedAfterMount && isSuccess)) {
    setIsOpen(true)
  }

  if (!isOpen || !storeId || !products.data || !categories.data || !subcategories.data) {
    // A failed query shows the message once it is idle. During a retry it is fetching again, so
    // the skeleton returns.
    return queries.some(({ isError, isFetching }) => isError && !isFetching) ? (
      <FailedState
        title="Failed to load products. Please try again."
        onRetry={() => void Promise.all(queries.map(({ refetch }) => refetch()))}
      />
    ) : (
      <PageSkeleton statCards={0} body="table" />
    )
  }
  return (
    <BulkEditor
      storeId={storeId}
      items={products.data}
      categories={categories.data}
      subcategories={subcategories.data}
    />
  )
}

/**
 * Builds the option lists that the rows share. The empty value stands for no choice, and disabled
 * entries stay in the lists with a mark in their label, as in 'Mugs (disabled)'. Subcategories are
 * grouped by category and labelled with their path.
 */
function choicesOf(categories: readonly Category[], subcategories: readonly Subcategory[]): BulkChoices {
  const optionLabel = (name: string, active: boolean) => (active ? name : `${name} (disabled)`)
  return {
    categories: [
      { value: '', label: 'No category' },
      ...categories.map(({ id, name, active }) => ({ value: id, label: optionLabel(name, active) })),
    ],
    inactiveCategories: new Set(categories.flatMap(({ id, active }) => (active ? [] : id))),
    subcategories: new Map(
      Array.from(subcategoryPathOptions(subcategories), ([categoryId, options]) => [
        categoryId,
        [
          { value: '', label: 'None' },
          ...options.map(({ id, path, active }) => ({ value: id, label: optionLabel(path, active) })),
        ],
      ]),
    ),
  }
}

interface BulkEditorProps {
  storeId: string
  /** Read once, when the editor opens. */
  items: readonly InventoryItem[]
  /**
   * Unlike the items, these may change while the editor is open; the choices are then built anew.
   */
  categories: readonly Category[]
  subcategories: readonly Subcategory[]
}

function BulkEditor({ storeId, items, categories, subcategories }: BulkEditorProps) {
  const queryClient = useQueryClient()
  const navigate = useNavigate()
  const { confirmDiscard, dialog } = useConfirmDialog()
  // The items pass through openBulkState on the first render alone. Later ones are ignored, so a
  // refetch can't overwrite edits.
  const [state, dispatch] = useReducer(bulkReducer, items, openBulkState)
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('all')
  // Rebuilt when the lists change and not with each typed letter, as the grid receives the result
  // as a prop.
  const choices = useMemo(() => choicesOf(categories, subcategories), [categories, subcategories])
  // Progress is null unless a save is running, and the page takes that as its sign for locking
  // buttons and for asking nothing on leaving.
  const { progress, saveAllChanges, recountDialog } = useSaveAllChanges(storeId, dispatch, () =>
    invalidateCatalogue(queryClient, storeId),
  )
  // There is one entry for each changed product, so three edited variants of the same product
  // count as 1.
  const changedCount = state.stored.size
  useUnsavedChangesGuard(changedCount > 0)
  // Lifted while a save runs, whereas the guard above stays on.
  useLeaveGuard(changedCount > 0 && progress === null)

  useBarcodeScanner({
    async onScan() {
      // What the scanner typed into a number is taken back by then. Without other changes, the scan begins a sale.
      await new Promise((resolve) => setTimeout(resolve))
      // Read after the wait, since a scan into a number may have counted as a change until it was
      // taken back.
      if (!hasUnsavedChanges()) return
      // A count typed next is meant for what was scanned, and would join the number that had the focus.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      toast({
        title: 'Scans find no products here',
        description: 'Click the number that you want to change, then type.',
        variant: 'destructive',
      })
    },
  })

  // Asks just when there are changes and no save is running. The back button works during a save,
  // while Cancel is disabled then.
  const leavePage = async () => {
    const isSure =
      changedCount === 0 ||
      progress !== null ||
      (await confirmDiscard(`Your changes to ${formatCount(changedCount, 'product')}`))
    if (isSure) void navigate('/inventory')
  }

  // Typing stays quick because the filter follows the deferred text. After trimming, a search of
  // mere spaces filters nothing.
  const searchText = useDeferredValue(search).trim()
  const visible = useMemo(() => {
    // Without a filter the groups are passed on as the same array, with no copy made.
    if (!searchText && category === 'all') return state.groups
    return state.groups.filter((group) => {
      // Filters by the stored values: a row must not vanish while its name is being typed.
      const storedGroup = state.stored.get(group.product_id) ?? group
      // An unchanged product has no stored entry, so its group is itself the stored version. A
      // product moved from Mugs to Cups stays listed under Mugs for as long as its entry exists.
      return (category === 'all' || storedGroup.category_id === category) && isSought(storedGroup, searchText)
    })
  }, [state, category, searchText])

  // Edits in rows that are filtered out are saved too, as the button passes the state and not the
  // visible rows. Its label counts changed products, as in 'Save all (3)', and reads 'Saving 1/3…'
  // while progress is set. The button is not disabled by a running save but shown as busy.
  // Clearing the category filter falls back to all categories.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        back={
          <button type="button" title="Back to inventory" onClick={leavePage} className={BACK_LINK}>
            <ArrowLeft aria-hidden="true" />
            Inventory
          </button>
        }
        title="Bulk Edit"
        description={
          <>
            Edit any field inline, then save everything at once.{' '}
            {changedCount > 0 && (
              <span className="inline-block font-medium text-brand-700">{`${formatCount(changedCount, 'product')} changed`}</span>
            )}
          </>
        }
        actions={
          <>
            <Button disabled={progress !== null} onClick={leavePage}>
              Cancel
            </Button>
            <Button
              variant="primary"
              icon={<Save />}
              busy={progress !== null}
              disabled={changedCount === 0 && progress === null}
              onClick={() => saveAllChanges(state)}
            >
              {progress
                ? `Saving ${progress.saved}/${progress.total}…`
                : `Save all${changedCount > 0 ? ` (${changedCount})` : ''}`}
            </Button>
          </>
        }
      />
      <Toolbar>
        <SearchField
          label="Search products"
          placeholder="Search by name, brand, or SKU…"
          value={search}
          onValueChange={setSearch}
        />
        <SearchableSelect
          aria-label="Category"
          className="sm:w-56"
          placeholder="All Categories"
          searchPlaceholder="Search categories…"
          value={category}
          onChange={(next) => setCategory(next || 'all')}
          options={[
            { value: 'all', label: 'All Categories' },
            ...categories.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      </Toolbar>
      {visible.length === 0 ? (
        <EmptyState title="No products match your filters." />
      ) : (
        <BulkGrid groups={visible} isSaving={progress !== null} {...{ state, dispatch, storeId, choices }} />
      )}
      <div className="flex max-w-prose flex-col gap-2 text-pretty text-ink-faint text-xs">
        <p>
          Category, brand and subcategory are shared by all of a product's variants. Uploaded images are saved
          to the product gallery and set as the primary image, and remain in the classic image field too.
          Assigning a disabled category or subcategory re-enables it automatically. Products that are
          inactive, or whose category is, are not sold online, but the till still sells them.
        </p>
        <p>
          <strong className="font-medium text-ink-soft">When you count stock:</strong> leave out goods that
          are being packed for online orders. Saving asks about those that were ordered and still stand on the
          shelf. Count what customers took on an unpaid invoice of Collections as if it were still on the
          shelf: it leaves the stock once they pay. The books take a lower count for a loss, unless the goods
          came within the last hour or the product was added today: then it corrects their delivery. They take
          a higher one for goods found again, or delivered if they are more than were lost. So take unsold
          bread off the count, and save, before you add new bread. Lost goods that new ones only replace are
          missing among your costs: debit Inventory Adjustments and credit Owners Capital with their cost, say
          once a month. Goods that went to another of your stores, deliveries that were corrected later, and
          what you miscounted on the day of a delivery and put right on another are no loss: enter the
          reverse.
        </p>
      </div>
      {dialog}
      {recountDialog}
    </div>
  )
}
