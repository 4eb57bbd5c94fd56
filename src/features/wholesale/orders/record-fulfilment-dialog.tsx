/*
 * Records which goods of a purchase order are shipped now. For each line the dialog subtracts what
 * `alreadyShipped` has for the variant and proposes the rest, which can be lowered before sending.
 * `UnitsToShip` follows each quantity as it is edited and names the coded units to pack.
 * Submitting sends the lines above zero in one mutation, together with the dialog's key and the
 * shipped total it knew of.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { plural } from '@/foundation/text/plural'
import { findOldestUnits } from '@/services/products/barcode-units'
import { type B2BPurchaseOrder, recordWholesaleFulfilment } from '@/services/wholesale/orders-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { NumberField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { lineLabel } from '@/shared/wholesale/order-goods'
import { Notice } from '@/ui/notice'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SaveError } from '../save-error'

/**
 * Quantities stand in the order of the order's lines, and an emptied field is null. Null and 0
 * both count as nothing: [0, null] is refused, [0, 2] passes. The message concerns the form as a
 * whole but needs a field to appear at, so it goes to the first line.
 */
const schema = z
  .object({ quantities: z.array(z.int('Whole units only').nullable()), tracking: optionalText() })
  .refine(({ quantities }) => quantities.some(Boolean), {
    path: ['quantities', 0],
    message: 'Enter a quantity to ship for at least one line.',
  })

/** A till may sell one of the units meanwhile. */
const LOOK_AGAIN_MS = 5000

/** Which of the units with codes of their own leave the stock, so that whoever packs takes those. */
function UnitsToShip({ variantId, quantity }: { variantId: string; quantity: number }) {
  // The quantity is part of the query key, so each change asks anew, and until the answer is there
  // `codes` is the empty default. Stale at once and fetched again at every interval, the list
  // follows sales made while the dialog is open.
  const { data: codes = [] } = useStoreQuery(
    ['oldest-units', variantId, quantity],
    (storeId) => findOldestUnits(storeId, variantId, quantity),
    { enabled: quantity > 0, staleTime: 0, refetchInterval: LOOK_AGAIN_MS },
  )
  // Also covers loading and variants without codes. There can be fewer codes than units: for 3
  // units with 2 codes, the text speaks of 2.
  if (quantity === 0 || codes.length === 0) return null
  return (
    <div className="wrap-anywhere mt-1 flex flex-col gap-1 whitespace-normal text-xs">
      <p>{`${plural(codes.length, 'Unit')} for this buyer: ${codes.join(', ')}`}</p>
      <p className="text-ink-faint">
        If one of these stays here, remove it from the product first, and scan it in again afterwards.
      </p>
    </div>
  )
}

interface RecordFulfilmentDialogProps {
  order: B2BPurchaseOrder
  /**
   * Units shipped earlier, by variant id. A variant that isn't in it has shipped none.
   */
  alreadyShipped: Map<string, number>
  onClose: () => void
}

export function RecordFulfilmentDialog({ order, alreadyShipped, onClose }: RecordFulfilmentDialogProps) {
  // One key for the whole dialog, so that a retry doesn't ship twice.
  const [key] = useState(() => `ful-${order.id}-${Date.now()}`)
  const { formatPrice } = useCurrency()
  const lines = order.line_items.map((line, index) => {
    const shipped = alreadyShipped.get(line.variant_id) ?? 0
    // Ordered 10 and shipped 4 leaves 6; shipped 12 leaves 0, not -2. `index` ties the row to its
    // form field `quantities.<index>`.
    return { ...line, index, label: lineLabel(line), shipped, left: Math.max(0, line.quantity - shipped) }
  })
  // Products are refetched too, since shipped units leave the stock. The toast for errors is off
  // because `SaveError` shows them inside the dialog, where the entries are still at hand.
  const record = useStoreMutation({
    mutationFn: recordWholesaleFulfilment,
    invalidates: [WHOLESALE_KEY, ['products']],
    successToast: 'Fulfilment recorded',
    errorToast: false,
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: { quantities: lines.map((line) => line.left), tracking: '' },
    // `seenShipped` is the total over all variants, so 4 of one and 3 of another make 7: it states
    // what the quantities were based on. Lines left empty or at 0 are dropped before sending.
    onSubmit: ({ quantities, tracking }) =>
      record.mutateAsync({
        key,
        orderId: order.id,
        seenShipped: [...alreadyShipped.values()].reduce((sum, quantity) => sum + quantity, 0),
        trackingNumber: tracking ?? undefined,
        lines: lines
          // More than is left is a slip of the hand, which the backend refuses. Cut to the rest, all of it would ship.
          .map(({ variant_id, index }) => ({ variant_id, quantity: quantities[index] ?? 0 }))
          .filter((line) => line.quantity > 0),
      }),
  })
  // Empty parts of the address are skipped, so no stray commas appear. The two notices below only
  // warn: neither disables the fields or the button. The one about a buyer on hold is left out for
  // orders that require payment, as those goods aren't shipped on credit.
  return (
    <FormDialog
      form={form}
      size="lg"
      title={`Record fulfilment — ${order.po_number}`}
      description={
        <>
          {[order.buyer_name, ...order.ship_to].filter(Boolean).join(', ')}
          {order.note && <p className="wrap-anywhere">{order.note}</p>}
        </>
      }
      submitLabel="Record fulfilment"
      sentByButton
      onClose={onClose}
    >
      {order.awaits_payment && (
        <Notice tone="warning">
          {order.amount_paid > 0
            ? `This order is paid up front, and only ${formatPrice(order.amount_paid)} of it is paid. Ship goods for no more than that.`
            : 'This order is paid up front, and its payment isn’t recorded yet. Ship nothing before it is.'}
        </Notice>
      )}
      {order.buyer_on_hold && !order.requires_payment && (
        <Notice tone="warning">
          This buyer is on hold: an invoice is more than 30 days late. What you ship now is owed on top of it.
        </Notice>
      )}
      <ResponsiveDataList
        label="Order lines"
        items={lines}
        rowKey={(line) => line.variant_id}
        primary={(line) => line.label}
        columns={[
          {
            key: 'item',
            header: 'Item',
            mobile: 'hidden',
            className: 'text-ink',
            cell: (line) => line.label,
          },
          { key: 'ordered', header: 'Ordered', numeric: true, cell: (line) => line.quantity },
          { key: 'shipped', header: 'Shipped', numeric: true, cell: (line) => line.shipped },
          { key: 'left', header: 'Remaining', numeric: true, cell: (line) => line.left },
          {
            key: 'now',
            header: 'Ship now',
            // Units are listed for what can really ship: with 6 left, typing 8 lists 6, typing 2.5
            // lists 2, and an emptied field lists none. The cap applies to this list alone; the
            // form keeps the 8.
            cell: (line) => (
              <>
                <NumberField
                  form={form}
                  name={`quantities.${line.index}`}
                  label={`Ship now: ${line.label}`}
                  hideLabel
                  className="w-24"
                  min={0}
                  digits={2}
                  disabled={line.left === 0}
                />
                <UnitsToShip
                  variantId={line.variant_id}
                  quantity={Math.floor(Math.min(line.left, form.watch(`quantities.${line.index}`) ?? 0))}
                />
              </>
            ),
          },
        ]}
      />
      <TextField
        form={form}
        name="tracking"
        label="Tracking number (optional)"
        placeholder="e.g. 1Z999AA10123456784"
        hint="A buyer with a store here sees it under Procurement. Tell others yourself: nothing is mailed."
      />
      <p className="text-ink-faint text-xs">
        If the rest can’t be delivered, void the order’s invoice: what has shipped stays billed.
      </p>
      <SaveError error={record.error} />
    </FormDialog>
  )
}
