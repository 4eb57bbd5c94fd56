/*
 * Shows the returns of an order with their state, and lets the shopper ask for another while some
 * item can still be returned. OrderReturns holds the list and a switch that swaps the button for
 * ReturnForm; the form checks its values against the schema, turns them into a request and hands
 * it to requestReturn, with or without a mailed link's token. On success it invalidates both the
 * account's queries and the linked order's, since either may be what is on screen. Keyboard focus
 * is moved by hand at each swap, because the element that had it disappears.
 */
import { useState } from 'react'
import * as z from 'zod'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { FieldError, NumberField, RadioField, TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { ReasonField } from '@/shared/returns/reason-field'
import { isExplained, NOT_EXPLAINED } from '@/shared/returns/return-reasons'
import { Badge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { formatKes } from '../../frame/format-kes'
import { requestReturn } from './order-history-service'
import type { ShopOrderView } from './shop-order-view'

/**
 * Badges by the return's stored status. A status missing here is shown by its own raw text without
 * a tone, so a new one from the backend doesn't break the list.
 */
const STATUSES: Record<string, { label: string; tone: Tone }> = {
  pending: { label: 'In review', tone: 'warning' },
  approved: { label: 'Approved', tone: 'brand' },
  processed: { label: 'Completed', tone: 'success' },
  cancelled: { label: 'Declined', tone: 'danger' },
}

/** Cancelling an order gives its money back, and ends its returns. */
const ENDED_WITH_ORDER = { label: 'Closed with the order', tone: 'neutral' } as const

/**
 * The value 'exchange' is compared by name in the schema, in the request and in the label of the
 * details field, so it has to change in all of them. The other choice is simply whatever is not an
 * exchange.
 */
const WISHES = [
  { value: 'refund', label: 'My money back' },
  { value: 'exchange', label: 'An exchange', hint: 'Say below for what, such as another size.' },
]

/**
 * At least one quantity must be neither zero nor null: [0, null, 2] passes and [0, null] does not.
 * That error belongs to the whole list, not to one field, which is why the form reads it from the
 * list's root. An exchange needs a description that isn't just spaces, as the store could not tell
 * what to send otherwise.
 */
const schema = z
  .object({
    quantities: z.array(z.number().nullable()),
    reason_code: requiredText('Select a reason'),
    reason_description: z.string(),
    wish: z.string(),
  })
  .refine(({ quantities }) => quantities.some((quantity) => quantity), {
    path: ['quantities'],
    message: 'Enter how many you want to send back.',
  })
  .refine(isExplained, NOT_EXPLAINED)
  .refine(({ wish, reason_description }) => wish !== 'exchange' || reason_description.trim(), {
    path: ['reason_description'],
    message: 'Say what you would like instead, such as another size.',
  })

/** For what takes the place of a button that was pressed, and may lie out of sight. */
const focusOn = (element: HTMLElement | null) => element?.focus()

interface OrderReturnsProps {
  order: ShopOrderView
  /** Of the mailed link, for whoever has no account. */
  token: string | undefined
}

function ReturnForm({ order, token, onEnd }: OrderReturnsProps & { onEnd: () => void }) {
  // As the form opened: a request whose answer was lost has made the list shorter, but can be sent again.
  const [items] = useState(() => order.items.filter(({ returnable }) => returnable > 0))
  // One key for as long as this form is mounted. Pressing the button again after an error sends
  // the same key, while closing the form and opening it anew makes another, and with it a separate
  // request.
  const [key] = useState(newId)
  const request = useAppMutation({
    mutationFn: ({ quantities, wish, ...reason }: z.output<typeof schema>) =>
      requestReturn(order.id, token, {
        ...reason,
        items: items.flatMap(({ id }, index) => {
          // Quantities are paired with items by position, which holds because the list of items
          // stays as it was when the form opened. For items A and B with quantities 0 and 2, only
          // B is sent, with a quantity of 2.
          const quantity = quantities[index]
          return quantity ? [{ id, quantity }] : []
        }),
        wants_exchange: wish === 'exchange',
        key,
      }),
    invalidates: [['shopper'], ['linked-order']],
    successToast: {
      title: 'Return requested',
      description: 'The store has your request and will email you. Keep the items until then.',
      variant: 'success',
    },
    // Prefers a message taken from the error and falls back to a plain 'Please try again.'
    errorToast: (error) => ({
      title: 'Could not request the return',
      description: getEdgeErrorMessage(error, 'Please try again.'),
    }),
  })
  // When a single item with a single unit can be returned, there is nothing to choose and its
  // quantity starts at 1. Otherwise each starts at 0, so that the shopper names what goes back.
  const form = useZodForm({
    schema,
    defaultValues: {
      quantities: items.map(({ returnable }) => (items.length === 1 && returnable === 1 ? 1 : 0)),
      reason_code: '',
      reason_description: '',
      wish: 'refund',
    },
    // The form closes only after the request has succeeded. When mutateAsync rejects, onEnd is
    // skipped, and the entries and the key stay for another try.
    onSubmit: async (values): Promise<void> => {
      await request.mutateAsync(values)
      onEnd()
    },
  })
  const quantityError = form.formState.errors.quantities?.root?.message
  // Decides only whether the label says the details are optional. The checks themselves are in the
  // schema, so a reason or wish that newly needs an explanation must be added in both places.
  const isUnexplained = form.watch('reason_code') !== 'other' && form.watch('wish') !== 'exchange'
  return (
    <Form form={form} className="self-stretch">
      <fieldset ref={focusOn} tabIndex={-1} className="flex flex-col gap-3 outline-none">
        <legend className="mb-3 font-medium text-ink text-sm">What do you want to send back?</legend>
        {items.map(({ id, name, returnable }, index) => (
          <NumberField
            key={id}
            form={form}
            name={`quantities.${index}`}
            label={name}
            hint={`Up to ${returnable}`}
            stepper
            min={0}
            max={returnable}
            digits={0}
            aria-invalid={quantityError ? true : undefined}
            onValueChange={() => form.clearErrors('quantities')}
          />
        ))}
        <FieldError>{quantityError}</FieldError>
      </fieldset>
      <ReasonField form={formPart(form)} />
      <RadioField form={form} name="wish" label="What would you like?" options={WISHES} />
      <TextareaField
        form={form}
        name="reason_description"
        label={isUnexplained ? 'Details (optional)' : 'Details'}
        rows={3}
        maxLength={2000}
      />
      <div className="flex gap-2">
        <Button type="submit" variant="primary" busy={form.isSubmitting}>
          Request Return
        </Button>
        <Button disabled={form.isSubmitting} onClick={onEnd}>
          Cancel
        </Button>
      </div>
    </Form>
  )
}

/** What of an order has been sent back or is to be. */
export function OrderReturns({ order, token }: OrderReturnsProps) {
  // Undefined until the button is first pressed, true while the form is open and false once it has
  // closed. The difference between undefined and false matters for focus: the container takes it
  // when the form gives way, but not when the order is first shown. As focusOn is one fixed
  // function, later renders don't call it again and steal the focus.
  const [isAsking, setAsking] = useState<boolean>()
  const isPossible = order.items.some(({ returnable }) => returnable > 0)
  return (
    <div
      ref={isAsking === false ? focusOn : undefined}
      tabIndex={-1}
      className="flex scroll-mt-40 flex-col items-start gap-3 text-sm outline-none"
    >
      {order.returns.length > 0 && (
        <ul className="flex flex-col gap-2">
          {order.returns.map(({ id, return_number, return_type, status, store_credit, goods }) => {
            // A declined return and one that ended because its order was cancelled have the same
            // status, so the order's own status tells them apart. With both cancelled the badge
            // says 'Closed with the order'; with only the return cancelled it says 'Declined'.
            const isEnded = status === 'cancelled' && order.status === 'cancelled'
            const { label, tone } = isEnded ? ENDED_WITH_ORDER : (STATUSES[status] ?? { label: status })
            return (
              <li key={id} className="flex flex-wrap items-center gap-x-2 text-ink">
                {return_type === 'exchange' ? 'Exchange' : 'Return'} {return_number}
                <Badge tone={tone}>{label}</Badge>
                <p className="w-full text-ink-soft">{goods}</p>
                {Boolean(store_credit) && (
                  <p className="w-full text-ink-soft">
                    You got {formatKes(store_credit ?? 0)} of store credit, which the store puts on a gift
                    card when you ask.
                  </p>
                )}
              </li>
            )
          })}
        </ul>
      )}
      {isPossible &&
        (isAsking ? (
          <ReturnForm order={order} token={token} onEnd={() => setAsking(false)} />
        ) : (
          <>
            {order.lastReturnDay && (
              <p className="text-ink-soft">{`You can return items until ${order.lastReturnDay}.`}</p>
            )}
            <Button onClick={() => setAsking(true)}>Return Items</Button>
          </>
        ))}
    </div>
  )
}
