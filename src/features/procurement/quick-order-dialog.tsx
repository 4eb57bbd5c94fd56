/*
 * Lets a buyer order directly from a supplier by SKU and quantity. Submitting runs one mutation in
 * three steps: it asks the server to price the order, shows the lines and total for the buyer to
 * confirm, and creates the order only after a yes. The same key goes with the pricing and the
 * creation, and the confirmed total is sent along with the order. A refusal isn't an error: the
 * mutation ends with false, and the success handlers have to allow for that.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useFieldArray } from 'react-hook-form'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { paymentTermsLabel } from '@/services/wholesale/payment-terms'
import {
  type B2BSupplierAccount,
  createWholesaleDirectOrder,
  priceWholesaleDirectOrder,
  supplierLabel,
} from '@/services/wholesale/procurement-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { FieldError, NumberField, SearchableSelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { useMoneyIn } from '@/shared/wholesale/use-money-in'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useWhileShown } from '@/ui/use-while-shown'

/**
 * Serves as the first row and as each row added later. Its empty SKU means that an untouched row
 * is dropped by the schema, in spite of the quantity of 1.
 */
const BLANK_ITEM = { variant_id: '', quantity: 1 }

/**
 * Unfinished rows are dropped rather than reported. A cleared quantity arrives as null and becomes
 * 0, so rows of A-1 × 2, B-2 × null and a blank SKU × 1 leave just A-1 × 2. The check for at least
 * one item must follow that filter, or a form with only blank rows would pass. A fraction such as
 * 1.5 is still an error, as is a missing supplier.
 */
const schema = z.object({
  accountId: requiredText('Choose a supplier'),
  items: z
    .array(
      z.object({
        variant_id: z.string().trim(),
        quantity: z
          .int('Whole units only')
          .nullable()
          .transform((typed) => typed ?? 0),
      }),
    )
    .transform((items) => items.filter((item) => item.variant_id && item.quantity > 0))
    .refine((items) => items.length > 0, 'Add at least one item'),
  note: optionalText().transform((note) => note ?? undefined),
})

/** What the buyer is about to owe, and for what: the form only takes SKUs. */
function PricedLines({
  order,
  terms,
}: {
  /**
   * Takes the priced order as the pricing call returns it, so names, amounts and currency come
   * from there and not from the form.
   */
  order: Awaited<ReturnType<typeof priceWholesaleDirectOrder>>
  terms: string
}) {
  const moneyIn = useMoneyIn()
  // Goods and tax share one row shape, so that the tax can be appended and drawn by the same
  // markup.
  const rows = order.line_items.map((line) => ({
    key: line.variant_id,
    label: `${line.quantity.toLocaleString()} × ${line.name}`,
    amount: line.line_total,
  }))
  // The label tells whether the tax comes on top of the line totals. With a tax of 8, an added_tax
  // of 8 reads "Tax", while an added_tax of 0 reads "Tax (included)". Without tax there is no row.
  if (order.tax > 0)
    rows.push({ key: 'tax', label: order.added_tax > 0 ? 'Tax' : 'Tax (included)', amount: order.tax })
  return (
    <>
      <ul className="flex flex-col gap-1 py-1">
        {rows.map(({ key, label, amount }) => (
          <li key={key} className="flex justify-between gap-4">
            <span className="min-w-0 break-words">{label}</span>
            <span className="shrink-0 tabular-nums">{moneyIn(order.currency, amount)}</span>
          </li>
        ))}
      </ul>
      {order.requires_payment ? 'You pay before delivery.' : `You pay on your account’s terms: ${terms}.`}
    </>
  )
}

export function QuickOrderDialog({
  suppliers,
  onPlaced,
  onClose,
}: {
  /**
   * May be empty; the dialog then explains why nothing can be ordered, and the submit button is
   * disabled.
   */
  suppliers: B2BSupplierAccount[]
  onPlaced: () => void
  onClose: () => void
}) {
  // One key for the whole dialog, so that a retry doesn't order twice.
  const [key] = useState(newId)
  const moneyIn = useMoneyIn()
  const { confirm, dialog } = useConfirmDialog()
  const place = useStoreMutation({
    // The order here is the schema's output, with blank rows gone and an empty note turned into
    // undefined.
    mutationFn: async (storeId, order: z.output<typeof schema>) => {
      // Pricing comes first because the form knows no prices. If it fails, the error skips the
      // question and nothing is ordered.
      const priced = await priceWholesaleDirectOrder(storeId, { ...order, key })
      const supplier = suppliers.find((one) => one.buyer_account_id === order.accountId)
      // The mutation stays pending while the buyer reads and decides. The question carries the
      // total, and its body lists the lines and the terms.
      const isAgreed = await confirm({
        title: `Order for ${moneyIn(priced.currency, priced.total)} from ${supplier && supplierLabel(supplier)}?`,
        message: <PricedLines order={priced} terms={paymentTermsLabel(supplier?.payment_terms ?? '')} />,
        confirmLabel: 'Order',
      })
      // Sends the total that the buyer has just agreed to along with the order. After a refusal
      // this returns false without calling the server.
      return isAgreed && createWholesaleDirectOrder(storeId, { ...order, key, agreedTotal: priced.total })
    },
    invalidates: [WHOLESALE_KEY],
    // False, after a refusal, passes straight through, so there is no message about a placed
    // order. Otherwise approval is tested before payment: an order that needs both is announced as
    // waiting for approval.
    successToast: (placed) =>
      placed && {
        title: 'Order placed',
        description: placed.requires_approval
          ? 'It is above your spend limit and waits for approval.'
          : placed.requires_payment
            ? 'Pay it under Payables.'
            : 'Placed on your account terms.',
      },
    errorToast: failureToast('Could not place order'),
    onSuccess: useWhileShown((placed: unknown) => {
      // A refusal leaves the form open with its entries, so the buyer can change the order and
      // submit again under the same key.
      if (!placed) return
      onClose()
      onPlaced()
    }),
  })
  // Preselects the first supplier. The empty string is for a buyer without suppliers, and wouldn't
  // pass the schema.
  const form = useZodForm({
    schema,
    defaultValues: { accountId: suppliers[0]?.buyer_account_id ?? '', items: [BLANK_ITEM], note: '' },
    // mutateAsync returns a promise, which settles only once the pricing, the buyer's answer and
    // any order are done; mutate would return at once.
    onSubmit: (order) => place.mutateAsync(order),
  })
  // Rows are keyed by the id that useFieldArray generates, not by index, so removing one from the
  // middle doesn't mix up the inputs of those after it. The remove button is hidden on the last
  // remaining row.
  const { fields, append, remove } = useFieldArray({ control: form.control, name: 'items' })
  // An error about the list as a whole, such as having no items, can sit under root or directly on
  // the field, so the markup looks in both places.
  const problem = form.formState.errors.items
  return (
    <>
      <FormDialog
        form={form}
        title="Quick order"
        submitLabel="Place order"
        submitDisabled={suppliers.length === 0}
        onClose={onClose}
      >
        {suppliers.length === 0 ? (
          <p className="text-ink-soft text-sm">
            You don't have any supplier accounts yet. Once a supplier sets you up as a buyer, you can place
            direct orders here.
          </p>
        ) : (
          <>
            <SearchableSelectField
              form={form}
              name="accountId"
              label="Supplier"
              placeholder="Select a supplier"
              searchPlaceholder="Search suppliers…"
              options={suppliers.map((one) => ({
                value: one.buyer_account_id,
                label: supplierLabel(one),
                description: paymentTermsLabel(one.payment_terms),
                keywords: [one.payment_terms],
              }))}
            />
            <fieldset className="flex min-w-0 flex-col gap-2">
              <legend className="font-medium text-sm">Items</legend>
              <p className="text-ink-faint text-xs">
                Enter the supplier's SKUs, and quantities. You see your agreed prices before you order.
              </p>
              {fields.map((field, index) => (
                <div key={field.id} className="flex gap-2">
                  <TextField
                    form={form}
                    name={`items.${index}.variant_id`}
                    label="SKU"
                    hideLabel
                    placeholder="SKU"
                    className="min-w-0 flex-1"
                  />
                  <NumberField
                    form={form}
                    name={`items.${index}.quantity`}
                    label="Quantity"
                    hideLabel
                    digits={2}
                    className="w-24"
                  />
                  {fields.length > 1 && (
                    <IconButton label="Remove item" icon={<Trash2 />} onClick={() => remove(index)} />
                  )}
                </div>
              ))}
              <FieldError>{problem?.root?.message ?? problem?.message}</FieldError>
              <Button size="sm" icon={<Plus />} className="self-start" onClick={() => append(BLANK_ITEM)}>
                Add item
              </Button>
            </fieldset>
            <TextField
              form={form}
              name="note"
              label="Note (optional)"
              hint="Name the branch or place here if the goods shouldn’t go to your store’s address."
            />
          </>
        )}
      </FormDialog>
      {dialog}
    </>
  )
}
