/*
 * Makes a customer a wholesale buyer, or edits the buyer passed as `account`. The schema first
 * drops values that the chosen options make meaningless. A new account is sent in one call, while
 * an edit goes through `editAccount`, which sends the credit limit in a request of its own because
 * it may wait for a colleague's confirmation or be refused. The text or toast it returns becomes
 * the success message; errors that it throws are shown inside the dialog.
 */
import * as z from 'zod'
import { isUnanswered } from '@/foundation/backend/backend-errors'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  type B2BBuyerAccount,
  createBuyerAccount,
  customerLabel,
  listBuyerAccounts,
  requestCreditLimitChange,
  updateBuyerAccount,
} from '@/services/wholesale/buyers-service'
import { paymentTermsLabel } from '@/services/wholesale/payment-terms'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import {
  CheckboxField,
  MoneyField,
  NumberField,
  SearchableSelectField,
  SelectField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { optionalMoneyAmount, optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { moneyText } from '@/ui/money-text'
import type { ToastRequest } from '@/ui/toast'
import { SaveError } from '../save-error'
import { B2B_PAYMENT_TERMS, BUYER_PAYMENT_MODE_OPTIONS, oneOf, orderCount } from './buyer-options'
import { useCustomerOptions } from './use-customer-options'

const TERMS = B2B_PAYMENT_TERMS.map((value) => ({ value, label: paymentTermsLabel(value) }))

/**
 * The last transform needs the fields side by side, as some depend on others. A certificate
 * reference is kept only with the tax exemption, and the number of upfront orders only under
 * `upfront_then_terms`: with `pay_now`, a 3 left in the hidden field becomes null. The empty
 * policy, "Use store default", is also sent as null, and a blank credit limit counts as 0.
 */
const schema = z
  .object({
    customer_id: requiredText('Pick a customer to make a buyer.'),
    payment_terms: oneOf(TERMS),
    credit_limit: optionalMoneyAmount('Credit limit must be ≥ 0.').transform((limit) => limit ?? 0),
    tax_exempt: z.boolean(),
    exemption_ref: optionalText(),
    checkout_policy: oneOf(BUYER_PAYMENT_MODE_OPTIONS),
    upfront_orders_required: orderCount,
  })
  .transform((values) => ({
    ...values,
    exemption_ref: (values.tax_exempt && values.exemption_ref) || undefined,
    checkout_policy: values.checkout_policy || null,
    upfront_orders_required:
      values.checkout_policy === 'upfront_then_terms' ? values.upfront_orders_required : null,
  }))
/**
 * The shape after the transforms, which is what the mutation receives, not what the inputs hold.
 */
type BuyerAccountInput = z.output<typeof schema>

/** Saves the other fields first, and returns what to say of the credit limit. */
async function editAccount(
  storeId: string,
  account: B2BBuyerAccount,
  { customer_id, ...fields }: BuyerAccountInput,
): Promise<ToastRequest | string> {
  // A first try may have been saved without an answer, and a colleague may have set other terms since.
  const readAgain = async () =>
    (await listBuyerAccounts(storeId)).find(({ id }) => id === account.id) ?? account
  // The limit is split off for its own request. `customer_id` was already left out of `fields`, so
  // an edit cannot move the account to another customer.
  const { credit_limit, ...changes } = await mergedEdits(fields, account, readAgain)
  // When only the limit was edited, `changes` is empty and this request is skipped.
  if (Object.keys(changes).length > 0) await updateBuyerAccount(storeId, { ...changes, id: account.id })
  // Compared with `undefined` rather than tested for truth, because 0 is a limit that can be set.
  if (credit_limit === undefined) return 'Buyer updated'
  try {
    const answer = await requestCreditLimitChange(storeId, { accountId: account.id, limit: credit_limit })
    if (!answer.pending_confirmation) return 'Buyer updated'
    return {
      title: 'Credit limit needs a second approval',
      description: 'It has been recorded and applies once a colleague confirms it.',
    }
  } catch (error) {
    // It may have been changed. Trying again finds out.
    if (isUnanswered(error)) throw error
    // A refusal is returned and not thrown. The other fields are already saved by now, so the
    // mutation has to end as a success, with a message that tells the two results apart.
    const refusal = failureToast('Credit limit not changed', {
      credit_approval_required: 'You do not have permission to raise a credit limit',
    })(error)
    // Cuts a closing full stop before adding its own, so "Not allowed." becomes "Not allowed. Your
    // other changes were saved." and not a sentence with two stops.
    return {
      ...refusal,
      description: `${refusal.description?.replace(/\.$/, '')}. Your other changes were saved.`,
    }
  }
}

export function BuyerAccountModal({
  account,
  accounts,
  onClose,
}: {
  /**
   * Left out for a new buyer. Its presence selects the update, the title and the default values,
   * and hides the customer field.
   */
  account?: B2BBuyerAccount
  accounts: B2BBuyerAccount[]
  onClose: () => void
}) {
  // The second argument is true only for a new account, the one case in which the customer field
  // is rendered.
  const customers = useCustomerOptions(accounts, !account)
  // The error toast is off because `SaveError` shows the failure in the dialog, which stays open
  // for another try with the values still in it.
  const save = useStoreMutation({
    mutationFn: (storeId, input: BuyerAccountInput) =>
      account
        ? editAccount(storeId, account, input)
        : createBuyerAccount(storeId, input).then(() => 'Buyer account created'),
    invalidates: [WHOLESALE_KEY],
    // Both branches of `mutationFn` resolve to what should be said, either a plain text or a whole
    // toast, so it is passed on as it is.
    successToast: (outcome) => outcome,
    errorToast: false,
    onClose,
  })
  // A new buyer starts as prepaid with a limit of 0, which leaves the limit field disabled until
  // other terms are picked. The 3 only prefills the number field and is sent just when the policy
  // uses it.
  const form = useZodForm({
    schema,
    defaultValues: {
      customer_id: account?.customer_id ?? '',
      payment_terms: account?.payment_terms ?? 'prepaid',
      credit_limit: moneyText(account?.credit_limit ?? 0, 2),
      tax_exempt: account?.tax_exempt ?? false,
      exemption_ref: account?.exemption_ref ?? '',
      checkout_policy: account?.checkout_policy ?? '',
      upfront_orders_required: account?.upfront_orders_required ?? 3,
    },
    onSubmit: save.mutateAsync,
  })
  // Watches the whole form, so that a change of terms, exemption or policy renders again and
  // enables, shows or hides the fields that depend on it.
  const values = form.watch()
  return (
    <FormDialog
      form={form}
      title={account ? 'Edit buyer account' : 'New buyer account'}
      description={account && customerLabel(account)}
      submitLabel="Save"
      onClose={onClose}
    >
      {!account && (
        <SearchableSelectField
          form={form}
          name="customer_id"
          label="Customer"
          placeholder="Select a customer…"
          searchPlaceholder="Search by name or email…"
          hint={`Nothing is mailed to them. To order by themselves, they open a store at ${location.origin}/register/owner with the email address that you have here, and find you there under Procurement.`}
          {...customers}
        />
      )}
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField form={form} name="payment_terms" label="Payment terms" options={TERMS} />
        <MoneyField
          form={form}
          name="credit_limit"
          label="Credit limit"
          disabled={values.payment_terms === 'prepaid'}
          hint={values.payment_terms === 'prepaid' ? undefined : 'At 0, their orders on terms are refused.'}
        />
      </div>
      <CheckboxField form={form} name="tax_exempt" label="Tax exempt" />
      {values.tax_exempt && (
        <TextField
          form={form}
          name="exemption_ref"
          label="Exemption certificate reference"
          hideLabel
          placeholder="Exemption certificate reference"
        />
      )}
      <SelectField
        form={form}
        name="checkout_policy"
        label="Direct checkout"
        options={BUYER_PAYMENT_MODE_OPTIONS}
        hint={[
          'Controls whether this buyer pays now or on terms when placing an order directly. "Use store default" follows your store-wide setting.',
          account &&
            'To take no more orders from them, delete their customer record: switching it to “Inactive” isn’t enough.',
        ]
          .filter(Boolean)
          .join(' ')}
      />
      {values.checkout_policy === 'upfront_then_terms' && (
        <NumberField
          form={form}
          name="upfront_orders_required"
          label="Orders paid up front before terms"
          min={0}
          digits={0}
        />
      )}
      <SaveError error={save.error} />
    </FormDialog>
  )
}
