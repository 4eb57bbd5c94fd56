/*
 * Shows one item of a return and lets staff approve it, reject it or record the condition it came
 * back in. Those three actions are separate store mutations that send the item's own ids and name
 * `returns` as the data to refresh. The card holds no copy of the decision, so its badge, colours
 * and buttons follow the `item` prop. Rejecting goes through a prompt for a reason first;
 * approving and changing the condition are sent at once. Customer photos open enlarged in a dialog
 * of their own.
 */
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { Select } from '@/ui/select'
import { usePromptDialog } from '@/ui/use-prompt-dialog'
import { ConditionBadge, isRepairable, RETURN_CONDITIONS, RepairNote } from '../return-badges'
import { approveReturnItems, rejectReturnItem, setReturnItemCondition } from '../return-decisions-service'
import type { ReturnItemView } from '../returns-service'

/**
 * Holds just the decided states. Another status, such as a pending one, finds no entry, and the
 * card then falls back to a warning badge reading Pending.
 */
const STATUSES: Record<string, { label: string; tone: Tone }> = {
  approved: { label: 'Approved', tone: 'success' },
  rejected: { label: 'Rejected', tone: 'danger' },
}

/**
 * Renders thumbnails and, over them, the chosen photo enlarged. The URLs double as React keys, so
 * they need to be distinct within one item.
 */
function Photos({ urls }: { urls: string[] }) {
  // The URL of the enlarged photo, or null while no photo is open. The dialog is mounted only
  // while this is set.
  const [shown, setShown] = useState<string | null>(null)
  // Shared by the dialog's own close control and by a click on the enlarged photo.
  const close = () => setShown(null)
  return (
    <div>
      <p className="mb-1 text-ink-faint text-xs">{`Customer photos (${urls.length})`}</p>
      <div className="flex flex-wrap gap-2">
        {urls.map((url, index) => (
          <button key={url} type="button" className="focus-ring rounded-lg" onClick={() => setShown(url)}>
            <img src={url} alt={`Evidence ${index + 1}`} className="size-16 rounded-lg object-cover" />
          </button>
        ))}
      </div>
      {shown && (
        <Dialog size="xl" title="Customer photo" onClose={close}>
          <button type="button" className="focus-ring block w-full cursor-zoom-out" onClick={close}>
            <img src={shown} alt="The returned item" className="mx-auto max-h-[75dvh] object-contain" />
          </button>
        </Dialog>
      )}
    </div>
  )
}

/**
 * The two flags are independent. `isActionable` brings the approve and reject buttons; either flag
 * can open the condition for editing.
 */
interface ReturnItemCardProps {
  item: ReturnItemView
  isActionable: boolean
  /** Its customer may accept store credit, which takes the item back. */
  isOffered: boolean
}

/**
 * Works out what may be changed from the two flags and the item's status, then renders the
 * controls that fit. A restocked item gets none of them and shows the restock line in their place.
 */
export function ReturnItemCard({ item, isActionable, isOffered }: ReturnItemCardProps) {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const { prompt, dialog } = usePromptDialog()
  // The service takes a list of item ids, so a single decision goes out as a list of one.
  const approve = useStoreMutation({
    mutationFn: (storeId) => approveReturnItems(storeId, item.return_id, [item.id]),
    invalidates: [['returns']],
    successToast: 'Item approved',
    errorToast: 'Could not approve item',
  })
  // The reason is a plain string here. An empty one stands for a rejection without a reason.
  const reject = useStoreMutation({
    mutationFn: (storeId, reason: string) => rejectReturnItem(storeId, item.return_id, item.id, reason),
    invalidates: [['returns']],
    successToast: 'Item rejected',
    errorToast: 'Could not reject item',
  })
  // Has no success toast. The select shows `pendingInput` while the save runs, so the new choice
  // is visible at once, and it falls back to the stored condition when nothing is pending.
  const setCondition = useStoreMutation({
    mutationFn: (storeId, condition: string) =>
      setReturnItemCondition(storeId, item.return_id, item.id, condition),
    invalidates: [['returns']],
    errorToast: 'Could not save the condition',
  })
  // Asks for the reason before anything is sent, so backing out of the prompt leaves the item as
  // it was.
  const askToReject = async () => {
    // After a failed rejection the prompt opens with the text of that attempt. If "Torn sleeve"
    // could not be saved, pressing Reject again offers "Torn sleeve" instead of an empty box.
    const reason = await prompt({
      title: 'Reject item',
      label: 'Reason for rejecting this item',
      message:
        'Optional. Leave blank to reject without a reason. Whoever asked for the return online reads it in an email.',
      multiline: true,
      required: false,
      defaultValue: reject.isError ? reject.variables : '',
      confirmLabel: 'Reject item',
    })
    // Compare with null, not for truthiness: a blank answer is '' and must still reject the item,
    // while null sends nothing.
    if (reason !== null) reject.mutate(reason)
  }
  // Undefined for a status outside the table, which is why the badge reads it with `?.` and a
  // fallback.
  const status = STATUSES[item.item_status]
  const isApproved = item.item_status === 'approved'
  const isRejected = item.item_status === 'rejected'
  // Needs a returned quantity above zero, so 0 or null gives false. With quantity 2, `isOffered`
  // true and `isActionable` false, an item that is not rejected gets the condition select but no
  // approve or reject button. When this is false, the read-only condition badge is shown instead.
  const canChangeCondition = (isActionable || isOffered) && !isRejected && Boolean(item.quantity_returned)
  // Disables both buttons while either decision is on its way, so approve and reject cannot be
  // started from this card at the same time.
  const isDeciding = approve.isPending || reject.isPending

  // An approved item can still be rejected and a rejected one approved, since each button is
  // disabled only by its own status or a decision in progress. The stock advice needs more than
  // one returned and a condition other than sellable: three items without a condition yet read
  // "All 3 stay out of stock", while a single item shows no advice.
  return (
    <li
      className={cn(
        'flex flex-col gap-3 rounded-lg border p-3',
        isRejected ? 'border-danger-line bg-danger-surface' : 'border-line',
      )}
    >
      <div className="flex flex-wrap items-start gap-3">
        <ProductPicture url={item.image ?? null} />
        <div className="min-w-32 flex-1">
          <p className="font-medium text-ink">{item.product_name}</p>
          {item.sku && <p className="text-xs">SKU: {item.sku}</p>}
          {item.unit_codes && item.unit_codes.length > 0 && (
            <p className="wrap-anywhere text-xs">{item.unit_codes.join(', ')}</p>
          )}
        </div>
        <div className="flex gap-1.5">
          <Badge tone={status?.tone ?? 'warning'}>{status?.label ?? 'Pending'}</Badge>
          {!canChangeCondition && <ConditionBadge condition={item.condition} />}
        </div>
      </div>
      <div className="flex flex-wrap items-end justify-between gap-3">
        <dl className="flex gap-6 tabular-nums">
          {[
            ['Qty', item.quantity_returned],
            ['Unit', formatPrice(item.unit_price)],
            ['Subtotal', formatPrice(item.return_amount)],
          ].map(([label, value]) => (
            <div key={label}>
              <dt className="text-xs">{label}</dt>
              <dd className="text-ink">{value}</dd>
            </div>
          ))}
        </dl>
        {(isActionable || canChangeCondition) && !item.restocked && (
          <div className="flex flex-wrap gap-2">
            {canChangeCondition && (
              <Select
                aria-label={`Condition of ${item.product_name}`}
                className="w-32"
                size="sm"
                savesAtOnce
                options={RETURN_CONDITIONS}
                value={setCondition.pendingInput ?? item.condition ?? ''}
                disabled={setCondition.isPending}
                onValueChange={(condition) => setCondition.mutate(condition)}
              />
            )}
            {isActionable && (
              <>
                <Button
                  size="sm"
                  busy={approve.isPending}
                  disabled={isApproved || isDeciding}
                  onClick={() => approve.mutate()}
                >
                  {isApproved ? 'Approved' : 'Approve item'}
                </Button>
                <Button
                  size="sm"
                  busy={reject.isPending}
                  disabled={isRejected || isDeciding}
                  onClick={askToReject}
                >
                  Reject
                </Button>
              </>
            )}
          </div>
        )}
        {item.restocked && (
          <p className="text-success-ink">
            Restocked{item.restock_date && ` on ${formatStoreDate(item.restock_date, timeZone)}`}
          </p>
        )}
      </div>
      {canChangeCondition && Number(item.quantity_returned) > 1 && item.condition !== 'sellable' && (
        <p>
          All {item.quantity_returned} stay out of stock. If some can be sold again, choose Sellable, and take
          the others off the stock once the return is completed.
        </p>
      )}
      {Boolean(item.quantity_returned) && !isRejected && isRepairable(item.condition) && <RepairNote />}
      {isRejected && item.rejection_reason && (
        <p className="text-danger-ink">Rejected: {item.rejection_reason}</p>
      )}
      {item.media.length > 0 && <Photos urls={item.media} />}
      {dialog}
    </li>
  )
}
