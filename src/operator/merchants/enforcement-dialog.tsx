/*
 * Asks for a reason and then suspends or rejects a merchant. The `ACTIONS` table supplies the call
 * and the wording for the chosen action, so the component itself is the same for both. While the
 * operator types, a query looks up what the merchant still has open, and the dialog warns about
 * booked ads, unshipped orders, returns and money owed. On closing, the parent is handed the text
 * to keep as a draft.
 */
import { useQuery } from '@tanstack/react-query'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatAmount } from '@/foundation/money/format-amount'
import { formatCount } from '@/foundation/text/plural'
import { asSentence } from '@/foundation/text/words'
import { TextareaField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Notice } from '@/ui/notice'
import {
  MERCHANT_KEYS,
  type Merchant,
  openBusinessQuery,
  rejectMerchant,
  suspendMerchant,
} from './merchants-service'

/**
 * Both `run` functions are called with the store id and the reason, so an action added here must
 * accept the same arguments. Its key joins the `Enforcement` type by itself, but the component
 * treats only `reject` as needing a reason.
 */
const ACTIONS = {
  suspend: {
    run: suspendMerchant,
    verb: 'Suspend',
    pending: 'Suspending…',
    done: 'Merchant suspended',
    effect: (name: string) =>
      `${name} goes off the storefront and loses its API access. Its staff are locked out of till and back office at once, also where they are at work now. You can reactivate it later.`,
  },
  reject: {
    run: rejectMerchant,
    verb: 'Reject',
    pending: 'Rejecting…',
    done: 'Merchant rejected',
    effect: (name: string) =>
      `${asSentence(`This declines ${name}`)} They are removed from the storefront, and their staff are locked out of till and back office at once. You can reactivate later if needed.`,
  },
}

export type Enforcement = keyof typeof ACTIONS

/**
 * Accepts an empty reason, because a suspension may go without one. That a rejection needs one is
 * enforced through the submit button below.
 */
const schema = z.object({ reason: z.string() })

interface EnforcementDialogProps {
  store: Merchant
  action: Enforcement
  /** What had been typed when the dialog was last closed. */
  draft: string
  onClose: (draft: string) => void
}

export function EnforcementDialog({ store, action, draft, onClose }: EnforcementDialogProps) {
  const { run, verb, pending, done, effect } = ACTIONS[action]
  const enforce = useAppMutation({
    mutationFn: ({ reason }: z.output<typeof schema>) => run(store.id, reason),
    invalidates: MERCHANT_KEYS,
    successToast: { title: done, description: store.store_name, variant: 'success' },
    errorToast: `${verb} failed`,
    // Closes with an empty draft, since the reason has been used. Cancelling takes the other path
    // and hands back the typed text, so it is there again when the dialog is reopened.
    onSuccess: () => onClose(''),
  })
  const form = useZodForm({ schema, defaultValues: { reason: draft }, onSubmit: enforce.mutateAsync })
  const reason = form.watch('reason')
  // Undefined until the answer arrives, and also when the request fails. The warnings are then
  // left out, but the action can still be submitted.
  const open = useQuery(openBusinessQuery(store.id)).data
  // Collects one phrase for each kind of open business. A count of 0 yields `false`, which
  // `filter(Boolean)` removes, so an empty array means nothing is open. For money owed the sign
  // gives the direction: 40 reads as owed to the merchant, and -40 as 40 owed by the merchant,
  // with `Math.abs` taking the minus sign out of the amount.
  const openBusiness =
    open &&
    [
      open.orders_to_ship > 0 && `${formatCount(open.orders_to_ship, 'paid order')} still to be shipped`,
      open.returns > 0 && formatCount(open.returns, 'open return'),
      open.wholesale_orders > 0 && `${formatCount(open.wholesale_orders, 'open order')} of wholesale buyers`,
      ...open.owed.map(
        ({ currency, amount }) =>
          `${formatAmount(Math.abs(amount), currency)} still owed ${amount > 0 ? 'to' : 'by'} the merchant`,
      ),
    ].filter(Boolean)
  // Rejecting stays disabled until the reason holds more than spaces. The advice to switch to
  // operator fulfilment appears only if paid orders are waiting and the store isn't in that mode
  // already.
  return (
    <FormDialog
      form={form}
      title={`${verb} merchant`}
      description={effect(store.store_name)}
      submitLabel={verb}
      pendingLabel={pending}
      submitVariant="danger"
      submitDisabled={action === 'reject' && !reason.trim()}
      guarded={form.isSubmitting}
      onClose={() => onClose(reason)}
    >
      {open && open.booked_ads > 0 && (
        <Notice tone="warning">
          {`${formatCount(open.booked_ads, 'booked ad')} will end. The merchant gets the money back and is told by email; reactivating the store doesn’t bring the ads back.`}
        </Notice>
      )}
      {openBusiness && openBusiness.length > 0 && (
        <Notice tone="warning" title="This merchant has open business">
          {`${openBusiness.join(', and ')}. The merchant is told so, too.`}
          {open.orders_to_ship > 0 &&
            store.fulfillment_mode !== 'operator' &&
            ' To ship or cancel these orders yourself, choose “Operator-fulfilled” on the merchant’s page.'}
        </Notice>
      )}
      <TextareaField
        form={form}
        name="reason"
        label="Reason"
        rows={3}
        hint="The merchant is emailed this reason, and it is kept in the audit log."
      />
    </FormDialog>
  )
}
