/*
 * Lists online products that lack a valid price and lets the user price each one or take it
 * offline. The dialog keeps the decisions by product id, and changesOf turns a decision into an
 * update or null. That one result counts the ready rows, puts the tick on a row and selects what
 * is saved. applyFixes then sends the updates one by one, and the list is read again, so the
 * dialog stays open with the products that are left.
 */
import { CircleCheck, PowerOff, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { explainBackendError } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useCurrency } from '@/foundation/money/use-currency'
import { formatCount } from '@/foundation/text/plural'
import type { ZeroPricedOnlineProduct } from '@/services/products/online-products'
import { updateProduct } from '@/services/products/product-service'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { LoadingState } from '@/ui/loading-state'
import { MoneyInput } from '@/ui/money-input'
import { parseMoney } from '@/ui/money-text'
import { Notice } from '@/ui/notice'
import { useNotify } from '@/ui/use-notify'
import { useUnpricedProducts } from './use-unpriced-products'

/**
 * The price is kept as the typed text, so an unfinished entry can stay in the input. It also
 * survives a switch to "offline" and is there again when the user switches back.
 */
interface PricingFixDecision {
  action: 'price' | 'offline'
  price: string
}

/**
 * Stands in for a product without a decision. With its empty price it is never ready, so an
 * untouched row is not saved.
 */
const UNDECIDED: PricingFixDecision = { action: 'price', price: '' }

/** The update for a decision; null while its price is invalid. */
function changesOf({ partly_priced }: ZeroPricedOnlineProduct, { action, price }: PricingFixDecision) {
  // Checked first, because going offline needs no price: it works with an invalid text and also
  // for a partly priced product.
  if (action === 'offline') return { is_online_enabled: false }
  // The online price holds for every variant, also for those that have their own.
  if (partly_priced) return null
  // Where parseMoney gives no amount, 0 takes its place and fails the check below, as a typed 0
  // does. An amount of 12.5 gives { online_price: 12.5 }.
  const online_price = parseMoney(price, 2) ?? 0
  return online_price > 0 ? { online_price } : null
}

/** Updates every product, even if some fail; `failure` explains the first that did. */
async function applyFixes(
  storeId: string,
  fixes: { id: string; changes: Parameters<typeof updateProduct>[1] }[],
) {
  let updatedCount = 0
  let failure: string | undefined
  // The updates run one after the other, and the try block sits inside the loop so that one error
  // does not stop the rest. If the second of three products fails, the result is an updated count
  // of 2 and the explanation for the second.
  for (const { id, changes } of fixes) {
    try {
      await updateProduct(id, changes, storeId)
      updatedCount += 1
    } catch (error) {
      // Later failures do not replace the first explanation.
      failure ??= explainBackendError(error).description
    }
  }
  return { updated: updatedCount, failure }
}

export interface FixOnlinePricingModalProps {
  storeId: string
  onClose: () => void
  /** Some products were changed. */
  onComplete: () => void
  /** Opens the editor over this dialog, for the prices of single variants. */
  onEditVariants: (productId: string) => void
}

/** Sets the missing prices of online products, or takes them offline. */
export function FixOnlinePricingModal({
  storeId,
  onClose,
  onComplete,
  onEditVariants,
}: FixOnlinePricingModalProps) {
  const { notifyError, notifySuccess } = useNotify()
  const { data: rows = [], isLoading, isError, isFetching, refetch } = useUnpricedProducts(true)
  // Keyed by product id, so a decision stays with its product when the list is read again and rows
  // move or disappear. Entries are not removed after saving; the guard against closing looks only
  // at products still listed, so those already fixed no longer hold the dialog open.
  const [decisions, setDecisions] = useState<Record<string, PricingFixDecision>>({})

  const decisionOn = ({ product_id }: ZeroPricedOnlineProduct) => decisions[product_id] ?? UNDECIDED
  // Drops the rows that are not ready. The button's label, the count above the list and the save
  // all use this result, so they agree.
  const fixableRows = rows.flatMap((row) => {
    const changes = changesOf(row, decisionOn(row))
    return changes ? { id: row.product_id, changes } : []
  })

  // applyFixes catches the errors of single products, so a partial or even complete failure of the
  // updates still arrives in onSuccess. One save can therefore show both a success and an error
  // message.
  const save = useAppMutation({
    mutationFn: () => applyFixes(storeId, fixableRows),
    onSuccess: async ({ updated, failure }) => {
      if (updated > 0) {
        notifySuccess('Online pricing fixed', `Updated ${formatCount(updated, 'product')}.`)
        // Runs only if at least one product was really changed.
        onComplete()
        // Reading the list again lets fixed products leave it. The error message below waits for
        // this.
        await refetch()
      }
      if (failure) notifyError("Couldn't update pricing", failure)
    },
  })
  // Blocks a second submit as well as the buttons, because a form can also be submitted with the
  // keyboard.
  const isSaving = save.isPending

  // With 5 rows the label is "Fix all 5" when all are ready and "Fix 3 ready" when three are.
  const label =
    fixableRows.length === rows.length ? `Fix all ${rows.length}` : `Fix ${fixableRows.length} ready`
  return (
    <Dialog
      size="lg"
      icon={<TriangleAlert aria-hidden="true" className="mt-1 size-5 shrink-0 text-warning" />}
      title="Fix online pricing"
      description="These products are published online but have a $0 or negative price, so they're blocked from your storefront, public feed, and sales channels. Set a price greater than 0, or take each one offline."
      onClose={onClose}
      guarded={isSaving || rows.some(({ product_id }) => product_id in decisions)}
      onSubmit={() => fixableRows.length > 0 && !isSaving && save.mutate()}
      footer={
        rows.length > 0 && (
          <>
            <Button disabled={isSaving} onClick={onClose}>
              Close
            </Button>
            <Button type="submit" variant="primary" busy={isSaving} disabled={fixableRows.length === 0}>
              {isSaving ? 'Saving…' : label}
            </Button>
          </>
        )
      }
    >
      {isLoading ? (
        <LoadingState className="py-10">Checking for pricing issues…</LoadingState>
      ) : isError ? (
        <FailedState
          title="Could not load pricing issues"
          onRetry={() => void refetch()}
          retrying={isFetching}
        />
      ) : rows.length === 0 ? (
        <EmptyState
          icon={<CircleCheck />}
          title="No pricing issues"
          description="Every product that's live online has a valid price. Nothing to fix."
        />
      ) : (
        <>
          <p className="pb-2 text-ink-soft text-sm">{`${fixableRows.length} of ${rows.length} ready`}</p>
          <ul className="divide-y divide-line-soft border-line-soft border-y">
            {rows.map((row) => (
              <UnpricedRow
                key={row.product_id}
                row={row}
                decision={decisionOn(row)}
                onDecide={(decision) => setDecisions({ ...decisions, [row.product_id]: decision })}
                onEditVariants={() => onEditVariants(row.product_id)}
              />
            ))}
          </ul>
          {save.data?.failure !== undefined && (
            <Notice tone="warning" className="mt-4">
              Some rows still need attention — enter a price greater than 0 or take them offline.
            </Notice>
          )}
        </>
      )}
    </Dialog>
  )
}

interface UnpricedRowProps {
  row: ZeroPricedOnlineProduct
  decision: PricingFixDecision
  onDecide: (decision: PricingFixDecision) => void
  onEditVariants: () => void
}

/**
 * Keeps no state of its own: it shows the decision it is given and passes a complete new one to
 * onDecide. A partly priced product gets a button to the variant editor in place of the price
 * input. The tick is hidden but keeps its space while the row is not ready, so the controls do not
 * move when it appears.
 */
function UnpricedRow({ row, decision, onDecide, onEditVariants }: UnpricedRowProps) {
  const { formatPrice, currencySymbol } = useCurrency()
  // An empty name is replaced too, so the labels of the controls always have something to refer
  // to.
  const name = row.name || 'Unnamed product'
  const isOffline = decision.action === 'offline'
  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-2 py-2.5 text-sm">
      <ProductPicture url={row.primary_media_url} />
      <span className="min-w-0 flex-1 basis-40">
        <span className="wrap-anywhere block font-medium text-ink">{name}</span>
        <span className="block truncate text-ink-faint text-xs">
          {row.partly_priced
            ? 'Some variants have no price'
            : [row.sku, `current ${formatPrice(row.effective_price)}`].filter(Boolean).join(' · ')}
        </span>
      </span>
      <span className="flex items-center gap-2">
        {isOffline ? (
          <>
            <Badge>Will be taken offline</Badge>
            <Button size="sm" onClick={() => onDecide({ ...decision, action: 'price' })}>
              Set price instead
            </Button>
          </>
        ) : (
          <>
            {row.partly_priced ? (
              <Button size="sm" aria-label={`Edit prices of ${name}`} onClick={onEditVariants}>
                Edit prices
              </Button>
            ) : (
              <MoneyInput
                aria-label={`Online price of ${name}`}
                placeholder="Price"
                size="sm"
                className="w-32"
                digits={2}
                currency={currencySymbol}
                value={decision.price}
                onValueChange={(price) => onDecide({ ...decision, price })}
              />
            )}
            <Button
              size="sm"
              icon={<PowerOff />}
              title="Take this product offline instead"
              onClick={() => onDecide({ ...decision, action: 'offline' })}
            >
              <span className="max-sm:sr-only">Take offline</span>
            </Button>
          </>
        )}
        <CircleCheck
          aria-label="Ready"
          className={changesOf(row, decision) ? 'size-4 text-success' : 'invisible size-4'}
        />
      </span>
    </li>
  )
}
