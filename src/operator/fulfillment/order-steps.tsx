/*
 * Offers the steps an order can take from its present status and carries them out. Shipping first
 * asks for tracking details and cancelling asks for consent, while the other steps run at once.
 * All go through one mutation, which refreshes the queue, its counts and the list of refunds to
 * send.
 */
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { Button } from '@/ui/button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { usePromptDialog } from '@/ui/use-prompt-dialog'
import { refundsToSendQuery } from '../payouts/payouts-service'
import {
  type FulfillmentAction,
  type FulfillmentQueueRow,
  isCalledOff,
  operatorFulfillTransition,
  type Shipment,
} from './fulfillment-service'

/**
 * `from` lists the statuses in which a step is offered. A `processing` order gets Ship and Cancel,
 * a `shipped` one only Delivered, and a delivered or cancelled order no buttons.
 */
const STEPS: { action: FulfillmentAction; label: string; done: string; from: string[] }[] = [
  { action: 'accept', label: 'Accept', done: 'accepted', from: ['pending', 'confirmed'] },
  { action: 'ship', label: 'Ship', done: 'shipped', from: ['pending', 'confirmed', 'processing'] },
  { action: 'deliver', label: 'Delivered', done: 'delivered', from: ['shipped'] },
  { action: 'cancel', label: 'Cancel', done: 'cancelled', from: ['pending', 'confirmed', 'processing'] },
]

type Step = (typeof STEPS)[number]

export function OrderSteps({ order }: { order: FulfillmentQueueRow }) {
  const question = useConfirmDialog()
  const input = usePromptDialog()
  const move = useAppMutation({
    // The whole step is passed as the variable, because the success message needs its `done` word.
    // The refunds query is invalidated as well, since a cancelled order can add an entry there.
    mutationFn: ({ action, ...shipment }: Step & Shipment) =>
      operatorFulfillTransition(order.order_id, action, shipment),
    invalidates: [['operator', 'fulfillment'], refundsToSendQuery.queryKey],
    successToast: (_, { done }) => `Order ${done}`,
    errorToast: 'Could not update order',
  })
  // Pickup orders have nobody to deliver them, so the operator is warned that shipping tells the
  // buyer to collect at the merchant's.
  const message = order.is_pickup
    ? `Optional. The buyer is told to collect the order at ${order.merchant_name}: if nobody can hand it over there, cancel it instead.`
    : 'Optional.'
  const ask = (label: string, confirmLabel: string) =>
    input.prompt({ title: 'Ship order', message, label, placeholder: label, confirmLabel })

  async function take(step: Step) {
    if (step.action === 'ship') {
      // Null means that the prompt was dismissed, and it ends the step without a change, in either
      // prompt. An empty answer is not null, so both fields can be left blank and the order still
      // ships.
      const trackingNumber = await ask('Tracking number', 'Next')
      const carrier = trackingNumber === null ? null : await ask('Carrier', 'Ship')
      if (trackingNumber !== null && carrier !== null) move.mutate({ ...step, trackingNumber, carrier })
      return
    }
    // Only cancelling waits for the dialog; for accept and deliver the left side is already true
    // and `confirm` is never called.
    const isWanted =
      step.action !== 'cancel' ||
      (await question.confirm({
        title: 'Cancel order?',
        message: `Cancel order ${order.order_number}? What the platform took for it is then listed under “Refunds to send”. Any other payment is the merchant’s to give back. The goods are for sale again.`,
        confirmLabel: 'Cancel order',
        cancelLabel: 'Keep order',
        tone: 'danger',
        undo: null,
      }))
    if (isWanted) move.mutate(step)
  }

  // An order whose money is all back keeps only Cancel. For a `pending` one that removes Accept
  // and Ship, so refunded goods can't be sent from here. A partly refunded order keeps all its
  // steps.
  const steps = STEPS.filter(
    ({ action, from }) => from.includes(order.order_status) && (action === 'cancel' || !isCalledOff(order)),
  )
  return (
    <>
      {steps.map((step) => (
        <Button
          key={step.action}
          data-deliberate
          size="sm"
          variant={step.action === 'cancel' ? 'ghost' : 'secondary'}
          disabled={move.isPending}
          onClick={() => take(step)}
        >
          {step.label}
        </Button>
      ))}
      {question.dialog}
      {input.dialog}
    </>
  )
}
