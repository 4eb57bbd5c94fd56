/*
 * Holds the selected rows and carries out the changes to a product's online and featured state. A
 * press on one row or on a bulk button is first checked against price, online state or the
 * featured limit, and taking products offline may also need an answer about their other sizes.
 * Only then does a mutation run. Single writes update the matching selected rows, while a bulk
 * write clears the selection. The caller must render `dialog`, or the question about sizes can't
 * be answered.
 */
import { useRef, useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import type { Product } from '@/services/products/product-records'
import { toast, toastError } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import {
  bulkSummary,
  FEATURED_PRODUCT_LIMIT,
  planFeaturing,
  type RowState,
  sizesBeside,
  type WebsiteProductRow,
} from './website-product-rows'
import {
  type BulkChange,
  getMatchingRows,
  updateWebsiteProduct,
  updateWebsiteProducts,
  WEBSITE_PRODUCT_KEYS,
} from './website-products-service'

type BulkAction = BulkChange & { verb: Parameters<typeof bulkSummary>[0]; skipped?: number }

/**
 * Filters that match every online row, whatever the list is filtered to at the moment.
 */
const ALL_ONLINE = { search: '', category: 'all', website: 'enabled', stock: 'all' }

const success = (description: string) => ({ title: 'Success', description, variant: 'success' as const })

/** The list's selection, and the changes to one row or to all that are selected. */
export function useWebsiteProductActions(featuredCount: number) {
  // Snapshots in the order of selection, which decides who gets the last featured places. They
  // aren't refreshed by a refetch, so `onSaved` has to update them.
  const [selected, setSelected] = useState<RowState[]>([])
  const clear = () => setSelected([])

  /** Keeps the selected rows of a product in step with what was saved. */
  const onSaved = (product: Product) =>
    setSelected((rows) =>
      rows.map((row) =>
        row.productId === product.id
          ? {
              ...row,
              websiteEnabled: product.is_online_enabled === true,
              featured: product.featured === true,
            }
          : row,
      ),
    )

  // Shared by both single-row mutations, so that each refreshes the same queries and passes its
  // saved product to `onSaved`.
  const write = { mutationFn: updateWebsiteProduct, invalidates: WEBSITE_PRODUCT_KEYS, onSuccess: onSaved }
  const setOnline = useStoreMutation({
    ...write,
    successToast: (product, { fields }) => {
      // The field is sent as false together with going offline only if the product was featured,
      // so this extra toast doesn't appear for others.
      if (fields.featured === false) {
        const description = "Product was automatically unfeatured because it's being disabled online."
        toast({ title: 'Product Unfeatured', description })
      }
      return success(product.is_online_enabled ? 'Product enabled online' : 'Product disabled online')
    },
    // Matches the message text, since a price can be refused on saving even though the row passed
    // the check in `toggleProductOnline`.
    errorToast: (error) =>
      /zero or negative price|check_violation/i.test(error.message)
        ? {
            title: 'Set a price first',
            description: 'This product needs a price greater than 0 before it can be published online.',
          }
        : 'Failed to update product status',
  })
  const setFeatured = useStoreMutation({
    ...write,
    successToast: (product) => success(product.featured ? 'Product featured' : 'Product unfeatured'),
    errorToast: 'Failed to update featured status',
  })
  const bulk = useStoreMutation({
    mutationFn: (storeId, action: BulkAction) => updateWebsiteProducts(storeId, action),
    invalidates: WEBSITE_PRODUCT_KEYS,
    onSuccess: clear,
    successToast: (counts, { verb, skipped = 0 }) => bulkSummary(verb, { ...counts, skipped }),
    errorToast: { title: 'Error', description: 'An unexpected error occurred during bulk update.' },
  })
  // Replaces the selection with all rows that match the given filters, including those on other
  // pages.
  const selectAll = useStoreMutation({ mutationFn: getMatchingRows, onSuccess: setSelected })

  const { confirm, dialog } = useConfirmDialog()
  const readOnline = useStoreMutation({
    mutationFn: (storeId, _: readonly RowState[]) => getMatchingRows(storeId, ALL_ONLINE),
    errorToast: 'Failed to update product status',
  })
  /** The list has a row for each size, and may be filtered to those that are sold out. */
  const answered = useRef<Promise<unknown>>(Promise.resolve())
  // Runs `takeOffline` at once if no other size is affected, and otherwise only after a yes. With
  // S, M and L of a shirt online and only S selected, the count is 2 and the user is asked.
  const askAboutSizes = async (rows: readonly RowState[], takeOffline: () => void) => {
    // A callback of `mutate` is dropped when the next row is pressed before the answer.
    const onlineRows = await readOnline.mutateAsync(rows).catch(() => null)
    // Without the online rows the count is unknown, so nothing is changed. The mutation's own
    // error toast tells the user.
    if (!onlineRows) return
    const count = sizesBeside(rows, onlineRows)
    const ask = () =>
      confirm({
        tone: 'danger',
        title: `Take ${formatCount(count, 'other size')} offline, too?`,
        message:
          'A product is online with all of its sizes. To hide only some, switch them to inactive in the product’s editor: the till still sells them.',
        undo: 'Enable the product again to bring them back.',
        confirmLabel: 'Disable all sizes',
      })
    if (count > 0) {
      // Questions are queued, because there is one dialog for all of them. Each waits for the
      // answer before it, and storing the new promise before awaiting it makes the next press wait
      // in turn.
      const answer = answered.current.then(ask)
      answered.current = answer
      if (!(await answer)) return
    }
    takeOffline()
  }

  return {
    dialog,
    selected,
    clear,
    selectAll,
    onSaved,
    runningBulk: bulk.pendingInput?.verb ?? (readOnline.isPending ? 'disabled' : undefined),

    toggleSelected: (row: RowState) =>
      setSelected((rows) =>
        rows.some(({ id }) => id === row.id) ? rows.filter(({ id }) => id !== row.id) : [...rows, row],
      ),

    toggleProductOnline(row: WebsiteProductRow) {
      const { productId, websiteEnabled, featured, price } = row
      if (!websiteEnabled && price <= 0) {
        return toastError(
          'Set a price first',
          'This product has a $0 or missing price. Set a price greater than 0 in Inventory before publishing it online.',
        )
      }
      // An offline product must not stay featured, so both fields go in one write. When this is
      // false, spreading it adds nothing.
      const unfeature = websiteEnabled && featured && { featured: false }
      const change = () =>
        setOnline.mutate({ productId, fields: { is_online_enabled: !websiteEnabled, ...unfeature } })
      if (websiteEnabled) askAboutSizes([row], change)
      else change()
    },

    toggleProductFeatured({ productId, websiteEnabled, featured }: WebsiteProductRow) {
      // The count doesn't include a write that is still on its way.
      const pending = setFeatured.pendingInput?.fields.featured ? 1 : 0
      // The reason that the user can act on comes first: an offline product is refused for being
      // offline even when the limit is reached as well. Removing a feature passes both checks.
      if (!featured && !websiteEnabled) {
        return toastError('Product Not Online', 'You must enable the product online before featuring it.')
      }
      // With three products featured and a fourth on its way, 3 + 1 reaches the limit of 4, so the
      // next one is refused.
      if (!featured && featuredCount + pending >= FEATURED_PRODUCT_LIMIT) {
        return toastError(
          'Limit Reached',
          `You can only feature up to ${FEATURED_PRODUCT_LIMIT} products at a time.`,
        )
      }
      setFeatured.mutate({ productId, fields: { featured: !featured } })
    },

    bulkSetOnline(online: boolean) {
      // Rows already in the wanted state are left out, so they are neither written nor counted.
      const rows = selected.filter((row) => row.websiteEnabled !== online)
      const change = () => bulk.mutate({ verb: online ? 'enabled' : 'disabled', rows, online })
      if (online) change()
      else askAboutSizes(rows, change)
    },

    bulkSetFeatured(featured: boolean) {
      if (!featured) {
        return bulk.mutate({ verb: 'unfeatured', rows: selected.filter((row) => row.featured), featured })
      }
      // The plan gives either a refusal or the rows that fit, with the number left out. That
      // number travels with the action to the summary toast.
      const plan = planFeaturing(selected, featuredCount)
      if ('refusal' in plan) return toastError(plan.refusal.title, plan.refusal.description)
      bulk.mutate({ verb: 'featured', ...plan, featured })
    },
  }
}
