/*
 * Edits the details of a return for one sale and shows what it comes to. The form belongs to the
 * parent; values are watched here, so each change works out the lines, the gifts kept and the
 * total anew. Changes to the lines also renew the preview of gifts, whose amounts are taken off.
 * Photos and conditions are written back into the form by line, since lines can be removed at any
 * time.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useRef } from 'react'
import { useFieldArray, useWatch } from 'react-hook-form'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { saleNumber } from '@/services/sales/sale-number'
import { SelectField, TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { formPart } from '@/shared/forms/use-zod-form'
import { ReasonField } from '@/shared/returns/reason-field'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { keptGiftsQuery, type SaleToReturn, uploadReturnPhotos } from '../new-return-service'
import { isComingBack, lineAmount, type ReturnForm, usualCondition } from './return-form'
import { ReturnLineFields } from './return-line-fields'

/**
 * Per line, over several uploads. A single upload brings five at most, so two full ones reach it.
 */
const MAX_PHOTOS = 10

const TYPES = [
  { value: 'full_refund', label: 'Full refund' },
  { value: 'partial_refund', label: 'Partial refund' },
  { value: 'exchange', label: 'Exchange' },
  { value: 'store_credit', label: 'Store credit' },
]

interface ReturnDetailsFormProps {
  form: ReturnForm
  sale: SaleToReturn
  onCancel: () => void
}

/**
 * Expects the form to hold the lines of `sale` already, as they are not loaded here. State that is
 * kept in this component, such as which conditions were set by hand, ends when another sale is
 * chosen, while the form's own values live on.
 */
export function ReturnDetailsForm({ form, sale, onCancel }: ReturnDetailsFormProps) {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const { fields, remove } = useFieldArray({ control: form.control, name: 'items' })
  // Gives the current values, whereas `fields` serves to render the rows and their keys and does
  // not follow each keystroke in them.
  const [type, reason, items] = useWatch({
    control: form.control,
    name: ['return_type', 'reason_code', 'items'],
  })
  const itemsBack = items.filter(isComingBack)
  // Asks which free units the customer keeps for the lines now coming back. An emptied quantity
  // counts as 1, so the request stays valid while a number is retyped. For 2 units of a line with
  // codes the first two codes are sent. The previous answer stays until the next one arrives, so
  // the gifts don't flicker with each change.
  const gifts = useQuery({
    ...keptGiftsQuery(
      useStoreId(),
      sale.id,
      itemsBack.map(({ sold, quantity_returned }) => ({
        original_sale_item_id: sold.id,
        quantity_returned: quantity_returned ?? 1,
        // Which ones come back makes no difference here.
        unit_codes: sold.unit_codes.slice(0, quantity_returned ?? 1),
      })),
    ),
    placeholderData: keepPreviousData,
  })
  // When no line comes back the query is disabled, but the previous answer would still be in
  // `data`. The check on the lines keeps an old gift from being taken off an empty return.
  const keptGifts = (itemsBack.length > 0 && gifts.data) || []
  // Lines of 40 and 25 with a kept gift of 10 come to 55. A line of 5 with a gift of 8 gives -3,
  // which is shown as 0 below.
  const total = [...items.map(lineAmount), ...keptGifts.map(({ amount }) => -amount)].reduce(
    (a, b) => a + b,
    0,
  )
  // The line is found by the id of its sale line, not by its index, which may have shifted during
  // the upload. Its photos are read from the form at that moment, so those added since the start
  // are kept: 8 photos and 5 new ones make 10, and the last three are left out. If the line is
  // gone, nothing is written.
  const upload = useStoreMutation({
    mutationFn: (storeId, { files }: { lineId: string; files: File[] }) => uploadReturnPhotos(storeId, files),
    onSuccess: (urls, { lineId }) => {
      // Lines may have been removed meanwhile.
      for (const [index, { sold, media }] of form.getValues('items').entries())
        if (sold.id === lineId)
          form.setValue(`items.${index}.media`, [...media, ...urls].slice(0, MAX_PHOTOS))
    },
    errorToast: 'Photo upload failed',
  })

  /** The sale lines whose condition was chosen by hand. It stays, whatever reasons are tried before the right one. */
  const judgedLines = useRef(new Set<string>())
  // Gets the new reason as an argument, because the watched `reason` is still the old one until
  // the next render. Lines judged by hand are passed over; the others are overwritten on every
  // change of reason, so they always match the latest one.
  function followReason(newReason: string) {
    for (const [index, { sold }] of items.entries())
      if (!judgedLines.current.has(sold.id))
        form.setValue(`items.${index}.condition`, usualCondition(newReason))
  }

  // Submitting waits for a reason, at least one line coming back and the end of any upload, since
  // photos reach the form only when their upload succeeds and would otherwise be missing from the
  // return. Each row prefers the watched line with the same id and falls back to the field, as the
  // two lists can differ for a moment after a removal. Type and reason also steer the text: store
  // credit without a customer brings up a hint, and the reason `other` makes the details required.
  return (
    <Form form={form}>
      <Card>
        <div className="flex flex-col gap-4">
          <DetailList
            className="sm:grid-cols-[auto_1fr_auto_1fr]"
            items={[
              { label: 'Sale', value: saleNumber(sale.id) },
              { label: 'Date', value: formatStoreDate(sale.created_at, timeZone) },
              { label: 'Total', value: formatPrice(sale.total) },
              { label: 'Customer', value: sale.customer_name ?? 'Walk-in' },
            ]}
          />
          <div className="grid gap-4 border-line-soft border-t pt-4 sm:grid-cols-2">
            <SelectField
              form={form}
              name="return_type"
              label="Return type"
              options={TYPES}
              hint={
                type === 'partial_refund'
                  ? 'The items below come back, for all that was paid for them. If the customer keeps an item and gets only part of its price back, make no return: by a journal entry, debit Returns & Refunds, and Sales Tax Payable with the tax in it, and credit Cash or Bank.'
                  : type === 'store_credit' &&
                    !sale.customer_id &&
                    'This sale names no customer to keep the credit for. Process the return as a refund, but keep the money, add the customer under Customers, and have a manager make them a gift card for it, as one that was paid for. What a gift card paid goes back onto that card.'
              }
            />
            <ReasonField form={formPart(form)} onValueChange={followReason} />
          </div>
          <TextareaField
            form={form}
            name="reason_description"
            label="Reason details"
            required={reason === 'other'}
            placeholder="Add any specifics about why the item is being returned..."
          />
        </div>
      </Card>
      <Card
        title="Items to return"
        description="Prices are what the customer paid, after discounts and with tax. What is missing has come back already, or waits in a return that isn’t processed yet: look under Returns first. If it came back without a receipt, choose another sale of the same goods."
      >
        <ul className="divide-y divide-line-soft">
          {fields.map((field, index) => (
            <ReturnLineFields
              key={field.id}
              form={form}
              index={index}
              line={items.find(({ sold }) => sold.id === field.sold.id) ?? field}
              uploadingId={upload.pendingInput?.lineId}
              onCondition={() => judgedLines.current.add(field.sold.id)}
              onPhotos={(files) => upload.mutate({ lineId: field.sold.id, files })}
              onRemove={() => remove(index)}
            />
          ))}
        </ul>
        {keptGifts.map(({ name, amount }) => (
          <p key={name} className="flex justify-between gap-4 pb-3 text-warning-ink">
            {`${name} was free with this purchase. It isn’t in the return, so its price is taken off${type === 'exchange' ? ' unless they are exchanged' : ''}.`}
            <span className="shrink-0 tabular-nums">{formatPrice(-amount)}</span>
          </p>
        ))}
        {gifts.isError && (
          <p role="alert" className="pb-3 text-danger-ink">
            {getErrorMessage(gifts.error, 'What the return comes to could not be worked out.')}
          </p>
        )}
        <p className="flex justify-between border-line border-t pt-3 font-semibold text-ink">
          Total return amount
          <span className="tabular-nums">{formatPrice(Math.max(0, total))}</span>
        </p>
      </Card>
      <TextareaField
        form={form}
        name="notes"
        label="Internal notes"
        placeholder="Notes for your team (not shown to the customer)..."
      />
      <div className="flex justify-end gap-2">
        <Button disabled={form.isSubmitting} onClick={onCancel}>
          Cancel
        </Button>
        <Button
          type="submit"
          variant="primary"
          busy={form.isSubmitting}
          disabled={!reason || itemsBack.length === 0 || upload.isPending}
        >
          {form.isSubmitting ? 'Creating…' : 'Create return'}
        </Button>
      </div>
    </Form>
  )
}
