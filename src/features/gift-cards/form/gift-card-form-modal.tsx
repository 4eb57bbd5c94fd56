/*
 * Shows the dialog that issues a new gift card, or edits the one passed in. One form object is
 * shared by every field here and by the rule and exclusion sections; on submit, the schema turns
 * the typed text into column values and hands them to the save mutation. Without a card those
 * values are inserted whole. With a card they first pass through mergedChanges, which compares
 * them with the card as it was opened and rereads the stored one, so that a colleague's edits
 * aren't overwritten unnoticed.
 */
import { useState } from 'react'
import { clampDateToToday } from '@/foundation/locale/dates'
import { roundToCents } from '@/foundation/money/money'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getAllCustomersForStore } from '@/services/customers/customers-service'
import {
  createGiftCard,
  type GiftCard,
  getGiftCardById,
  updateGiftCard,
} from '@/services/marketing/gift-cards-service'
import {
  ControlField,
  DateField,
  MoneyField,
  RadioField,
  SelectField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { parseMoney } from '@/ui/money-text'
import { SearchableSelect } from '@/ui/searchable-select'
import { useScannerEnter } from '@/ui/use-scanner-enter'
import { STATUS_OPTIONS } from '../gift-card-rules'
import { ExcludedCategories, ExcludedProducts } from './exclusions'
import {
  type GiftCardForm,
  type GiftCardFormValues,
  giftCardSchema,
  mergedChanges,
  startingValues,
} from './gift-card-form'
import { RuleFields } from './rule-fields'

/**
 * The match is on text inside the error message. If that text changed, a duplicate code would end
 * in the general failure toast instead of a message at the code field.
 */
const isCodeTaken = (error: Error) => error.message.includes('gift_cards_code_key')

/**
 * The schema accepts any string as the type, so this list alone limits what can be picked.
 */
const TYPES = [
  { value: 'standard', label: 'Standard' },
  { value: 'loyalty', label: 'Loyalty Reward' },
  { value: 'promotional', label: 'Promotional' },
]

/**
 * These values must stay in step with the enum in the schema and with the keys of the previews
 * below, which are looked up by the chosen mode.
 */
const BALANCE_MODES = [
  { value: 'topup', label: 'Add difference to current balance (Recommended)' },
  { value: 'keep', label: 'Keep current balance unchanged' },
  { value: 'replace', label: 'Reset balance to new value (Override)' },
]

/**
 * Previews what each mode would do to the balance and saves nothing itself. It calculates from the
 * card as it was opened, so a top-up made elsewhere since then doesn't show.
 */
function BalanceMode({ form, card: { value, balance } }: { form: GiftCardForm; card: GiftCard }) {
  const [text, mode] = form.watch(['value', 'balanceUpdateMode'])
  // Text that yields no amount counts as the stored value: the difference is then 0 and the
  // preview line stays hidden while someone is still typing.
  const typedValue = parseMoney(text, 2) ?? value
  // Rounding removes the residue of floating-point subtraction: 100.1 - 100 gives 0.0999…, which
  // should read 0.1, and a mere residue must not pass the test against 0 below.
  const difference = roundToCents(typedValue - value)
  // With value 100 and balance 30, typing 120 gives a difference of 20: topup shows 50, keep 30
  // and replace 120. Typing 50 gives -50, and topup stops at 0 rather than showing -20.
  const previews = {
    topup: `${Math.max(0, roundToCents(balance + difference))} (Current ${balance} + difference ${difference})`,
    keep: `${balance} (unchanged)`,
    replace: `${typedValue} (reset to match value)`,
  }
  return (
    <div className="flex flex-col gap-2 rounded-lg bg-canvas p-3 text-sm sm:col-span-2">
      <RadioField form={form} name="balanceUpdateMode" label="Balance Update Mode" options={BALANCE_MODES} />
      <p className="text-ink-soft">{`Current: Balance = ${balance} | Value = ${value}`}</p>
      {difference !== 0 && <p className="font-medium">New balance will be: {previews[mode]}</p>}
    </div>
  )
}

function Recipient({ form }: { form: GiftCardForm }) {
  // A stale time of 0 has the list fetched again when the dialog is next opened, so a customer
  // added in between turns up. Until data arrives the list is empty.
  const {
    data: customers = [],
    isLoading,
    refetch,
  } = useStoreQuery(['customers', 'all'], getAllCustomersForStore, {
    staleTime: 0,
    meta: { errorToast: 'Failed to load customers' },
  })
  const options = customers.map(({ id, name, email }) => ({
    value: id,
    label: email ? `${name} (${email})` : name,
  }))
  // The form keeps id and name together, because a card may carry a name without a customer. An id
  // that isn't in the loaded list selects nothing, and the stored name shows as the placeholder
  // instead. Clearing finds no customer, so the name becomes empty and the schema refuses it.
  return (
    <ControlField
      form={form}
      name="recipient"
      label="Issued To"
      required
      hint="The till pays this customer’s next sale with it; the online store takes no gift cards. For a present, choose who gets it, not who buys it."
    >
      {({ value, onValueChange }) => (
        <SearchableSelect
          allowClear
          loading={isLoading}
          onMissing={refetch}
          options={options}
          placeholder={value.name || 'Select customer...'}
          emptyText="No matching customer. Add new ones under Customers."
          value={customers.some(({ id }) => id === value.id) ? value.id : ''}
          onChange={(id) => onValueChange({ id, name: customers.find((one) => one.id === id)?.name ?? '' })}
        />
      )}
    </ControlField>
  )
}

export function GiftCardFormModal({ giftCard: card, onClose }: { giftCard?: GiftCard; onClose: () => void }) {
  // Passing the function itself makes React call it once per mount, so another try after a failed
  // save sends the same id again.
  const [id] = useState(newId)
  const onKeyDown = useScannerEnter()
  const save = useStoreMutation({
    mutationFn: async (storeId, values: GiftCardFormValues) => {
      if (!card) return createGiftCard({ ...values, id, store_id: storeId })
      // If the card can't be found any more, the copy from opening stands in, and the merge then
      // sees no outside change. mergedChanges may call this more than once.
      const readAgain = async () => (await getGiftCardById(card.id, storeId)) ?? card
      return updateGiftCard(card.id, await mergedChanges(card, values, readAgain), storeId)
    },
    invalidates: [['gift-cards']],
    // A taken code gives false here instead of a text, because onError reports it at the field
    // where it can be corrected.
    errorToast: (error) => !isCodeTaken(error) && `Failed to ${card ? 'update' : 'issue'} gift card`,
    onError: (error): void => {
      // The form is declared further down, which works because this callback runs after a submit,
      // when the constant has long been set.
      if (isCodeTaken(error)) form.setError('code', { message: 'Another gift card already has this code' })
    },
    onClose,
  })
  const form: GiftCardForm = useZodForm({
    schema: giftCardSchema(card),
    defaultValues: startingValues(card),
    onSubmit: save.mutateAsync,
  })
  // A new card gets neither the balance mode nor the status field, so it is saved with the
  // starting values, "topup" and "active".
  return (
    <FormDialog
      form={form}
      size="lg"
      title={card ? 'Edit Gift Card' : 'Issue New Gift Card'}
      submitLabel={card ? 'Update Gift Card' : 'Issue Gift Card'}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <TextField
          form={form}
          name="code"
          label="Gift Card Code"
          placeholder="Enter gift card code"
          data-code
          onKeyDown={onKeyDown}
          hint={
            card
              ? 'If the card was lost, enter a new code: the old one stops working, and what is left stays.'
              : 'To replace a lost card, edit that one and give it a new code: a second card would be owed as well.'
          }
        />
        <MoneyField
          form={form}
          name="value"
          label="Value"
          placeholder="Enter card value"
          hint={
            card
              ? 'The books count what you add as given away. If it was paid for, credit Marketing Expense by a journal entry, and debit Cash or Bank.'
              : 'The books count it as given away. If it was paid for, credit Marketing Expense by a journal entry, and debit Cash or Bank. For one that you sold before you kept these books, or give for goods taken in trade, debit Owners Capital instead. If a sale or an online order sold it as a product, give it the value that was paid, with tax, and debit Sales Revenue and Sales Tax Payable instead, with what that sale booked there.'
          }
        />
        {card && <BalanceMode form={form} card={card} />}
        <SelectField form={form} name="type" label="Type" options={TYPES} />
        <Recipient form={form} />
        <DateField
          form={form}
          name="expiry_date"
          label="Expiry Date"
          min={clampDateToToday(card?.expiry_date)}
        />
        {card && (
          <SelectField
            form={form}
            name="status"
            label="Status"
            options={STATUS_OPTIONS}
            hint={
              form.watch('status') === 'expired' &&
              'This can’t be undone: for a pause, choose “Inactive”. After its date, a card expires by itself.'
            }
          />
        )}
      </div>
      <RuleFields form={form} />
      <ExcludedCategories form={form} />
      <ExcludedProducts form={form} />
    </FormDialog>
  )
}
