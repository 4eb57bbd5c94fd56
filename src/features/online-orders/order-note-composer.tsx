/*
 * Lets the merchant write a note to an order, either on its own or as a step of moving the order
 * to another status. A saved message for that step fills in the text, and a fresh read of the
 * order tells whether somebody else has made the move already. The composer changes nothing
 * itself: it hands the finished note to onSave, or calls onSkip to move without one. Whether
 * toStatus is given decides on titles, buttons and warnings throughout.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { fillOrderNoteTemplate, type NoteTokenValues } from '@/services/online-orders/note-tokens'
import { type OnlineOrder, orderQuery } from '@/services/online-orders/online-orders-service'
import { type OrderNoteInput, resolvedPresetQuery } from '@/services/online-orders/order-notes-service'
import { getOrderStatusLabel, isSent, isUnpaid } from '@/services/online-orders/order-statuses'
import { CheckboxField, TextareaField } from '@/shared/forms/fields'
import { keepEnter } from '@/shared/forms/keep-enter'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { DraftDialog } from '@/ui/draft-dialog'
import { Notice } from '@/ui/notice'
import { SameGoodsNotice } from './same-goods-notice'

/**
 * The parts of a note that are decided here. The caller adds whatever else OrderNoteInput asks
 * for.
 */
export type OrderNoteEntry = Pick<
  OrderNoteInput,
  'id' | 'body' | 'isCustomerVisible' | 'sendMessage' | 'presetId'
>

interface OrderNoteComposerProps {
  order: OnlineOrder
  /** Left out for a plain note. */
  toStatus?: string
  /**
   * Values for the placeholders in a saved message, filled in before the merchant sees the text.
   */
  tokens: NoteTokenValues
  /** The saved message is for those who get their order delivered, and this one is collected. */
  isSavedForOthers: boolean
  onCancel: () => void
  /**
   * Reached just through "Move without a note", which is offered only when there is a toStatus.
   * What was typed isn't passed along.
   */
  onSkip: () => void
  /**
   * The promise is handed on to the form, so that it can tell when saving has ended.
   */
  onSave: (entry: OrderNoteEntry) => Promise<void>
}

/**
 * Trimming comes before the length check, so a note of spaces is refused. The submit button
 * applies the same rule to the unsaved text.
 */
const schema = z.object({
  body: z.string().trim().min(1),
  isCustomerVisible: z.boolean(),
  sendMessage: z.boolean(),
})

export function OrderNoteComposer({
  order,
  toStatus,
  tokens,
  isSavedForOthers,
  onCancel,
  onSkip,
  onSave,
}: OrderNoteComposerProps) {
  // Made once per opened dialog. If saving fails and the merchant submits again, the note goes out
  // under the same id instead of a new one.
  const [id] = useState(newId)
  // For a plain note toStatus is undefined. The text below looks at isPending only together with
  // toStatus, as a query that doesn't run would stay pending and "Checking your saved messages…"
  // would never go away.
  const { data: savedMessage, isPending } = useQuery(
    resolvedPresetQuery(useStoreId(), order.id, toStatus, order.order_status),
  )
  // Withheld from the form, but savedMessage itself is kept, because the hint names the message
  // that wasn't filled in.
  const preset = isSavedForOthers ? null : savedMessage
  // A plain note moves nothing, so there is no need to read the order again for it.
  const { data: current, isFetchedAfterMount } = useQuery({
    ...orderQuery(order.store_id, order.id),
    enabled: Boolean(toStatus),
  })
  const form = useZodForm({
    schema,
    // The saved message fills in when it arrives, unless the merchant has begun to type.
    values: {
      body: fillOrderNoteTemplate(preset?.body ?? '', tokens),
      isCustomerVisible: true,
      sendMessage: preset?.send_message ?? true,
    },
    // An internal note is saved with sendMessage false even if the box was ticked before: the form
    // keeps that tick, and showing the note to the customer again brings it back. presetId stays
    // set when the merchant has edited the saved text, and is null when the message was withheld.
    onSubmit: (entry) =>
      onSave({
        ...entry,
        id,
        sendMessage: entry.isCustomerVisible && entry.sendMessage,
        presetId: preset?.id ?? null,
      }),
  })
  // Watched so that the button, the second checkbox and the closing notice follow each change.
  const { body, isCustomerVisible, sendMessage } = form.watch()
  // Both are needed: isSubmitting covers the time while the save runs, and submitCount the time
  // after it. A failed save leaves the count at 1, so the merchant's own move isn't blamed on a
  // colleague.
  const { isSubmitting, submitCount } = form.formState
  // What was read earlier may be from before the order was moved back.
  // Once this form was submitted, it may have moved the order itself.
  const isMovedAlready =
    toStatus !== undefined &&
    isFetchedAfterMount &&
    current?.order_status === toStatus &&
    !isSubmitting &&
    submitCount === 0

  // Three cases in this order: filled in, found but withheld as the order is collected, or none.
  // The middle one can only be reached when preset is null while savedMessage is not.
  const source = preset
    ? `Filled in from your saved message “${preset.name}”. Edit it however you like — this is what the customer reads.`
    : savedMessage
      ? `The customer collects this order, so your saved message “${savedMessage.name}” is not filled in.`
      : 'No saved message for this step yet. Write one here, or set one up in Orders → Customer updates so it fills in automatically next time.'
  // No email tells of a move back to "Pending".
  const effect =
    toStatus && toStatus !== 'pending'
      ? 'The usual status email still goes out as normal — this note is the extra detail only you can give.'
      : 'This is added to the order the customer sees.'

  // The payment warnings are about moves, so a plain note shows neither. The ending "refunded"
  // matches both "refunded" and "partially_refunded", which then get different texts. The message
  // checkbox is set by hand because its tick depends on two fields, and shouldDirty makes a change
  // to it count as unsaved like any other.
  return (
    <DraftDialog
      title={toStatus ? `Moving to ${getOrderStatusLabel(toStatus, order)}` : 'Add a note to this order'}
      description={
        order.order_number ? `Order ${order.order_number}` : 'Tell the customer what is happening.'
      }
      onClose={onCancel}
      onSubmit={form.submit}
      isSending={form.isSending}
      unsaved={form.formState.isDirty}
      guarded={form.formState.isDirty || form.isSubmitting}
      bodyClassName="flex flex-col gap-4"
      footer={
        <>
          {toStatus && (
            <Button variant="ghost" className="sm:me-auto" disabled={form.isSubmitting} onClick={onSkip}>
              Move without a note
            </Button>
          )}
          <Button disabled={form.isSubmitting} onClick={onCancel}>
            Cancel
          </Button>
          <Button type="submit" variant="primary" busy={form.isSubmitting} disabled={!body.trim()}>
            {toStatus ? 'Save and move' : 'Save note'}
          </Button>
        </>
      }
    >
      {isUnpaid(order) && toStatus && toStatus !== 'pending' && (
        <Notice tone="warning">
          Not paid yet.{' '}
          {order.marketplace_order_group_id
            ? 'The customer pays the marketplace, so send nothing before it has the payment. After a day without one, the order is cancelled.'
            : 'Move it on only if the customer pays you on delivery or in the store.'}
        </Notice>
      )}
      {toStatus && !isSent(order) && order.payment_status?.endsWith('refunded') && (
        <Notice tone="warning">
          {order.payment_status === 'refunded'
            ? 'This order was refunded. Send nothing without asking whoever did that.'
            : 'Part of this order was refunded. Ask whether all of it is still to be sent.'}
        </Notice>
      )}
      {toStatus && <SameGoodsNotice order={order} />}
      {isMovedAlready && (
        <Notice
          tone="warning"
          title={`Already marked as ${getOrderStatusLabel(toStatus, order).toLowerCase()}`}
        >
          A colleague has done so since you opened the orders. Ask before you send the same goods or news
          again.
        </Notice>
      )}
      <p className="text-ink-soft text-sm">
        {isPending && toStatus ? 'Checking your saved messages…' : source}
      </p>
      <TextareaField
        form={form}
        name="body"
        label="Note"
        hideLabel
        rows={5}
        placeholder="e.g. We are checking the frame and packing it carefully — it will be on its way shortly."
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Enter on a box would send the note, which was just being made internal. */}
      <div className="contents" onKeyDown={keepEnter}>
        <CheckboxField
          form={form}
          name="isCustomerVisible"
          label="Show this to the customer"
          hint="Unchecked, it stays an internal note — visible to your team only, never sent and never shown on their order."
        />
        <Checkbox
          label="Also send it as a message"
          hint="Starts (or continues) the conversation for this order, and mails it. The customer answers to your store's email address."
          disabled={!isCustomerVisible}
          checked={isCustomerVisible && sendMessage}
          onCheckedChange={(checked) => form.setValue('sendMessage', checked, { shouldDirty: true })}
        />
      </div>
      <Notice>{isCustomerVisible ? effect : 'Internal only — the customer will not see this.'}</Notice>
    </DraftDialog>
  )
}
