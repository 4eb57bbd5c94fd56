/*
 * Creates a ledger account or edits an existing one in a dialog. The form starts from the account,
 * or from blanks for a new one; the schema checks the values and turns them into what the service
 * takes, and the mutation saves them and invalidates the store's book queries. The chosen type
 * steers the rest: it decides which parents are offered, what the hint at the opening balance says
 * and which facts are listed at the end. Accounts marked as the system's own keep some fields
 * locked.
 */
import { useWatch } from 'react-hook-form'
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  type AccountType,
  type ChartAccount,
  createAccount,
  getChartOfAccounts,
  updateAccount,
} from '@/services/accounting/accounting-records'
import { MoneyField, SelectField, SwitchField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { optionalMoneyAmount, optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { moneyText } from '@/ui/money-text'
import { Notice } from '@/ui/notice'
import { accountOptions } from '../account-options'
import { BOOKS } from '../accounting-queries'
import { bookingFailure, successToast } from '../toasts'

/**
 * Input and output differ: the opening balance is edited as text and leaves as a number, and an
 * empty field becomes 0 rather than staying unset. The plain number schema sets no lower limit of
 * its own, since an opening balance may have to go below 0.
 */
const schema = z.object({
  account_code: requiredText('Account code is required'),
  account_name: requiredText('Account name is required'),
  account_type_id: requiredText('Account type is required'),
  parent_account_id: optionalText(),
  opening_balance: optionalMoneyAmount('Enter an amount with at most two decimals', z.number()).transform(
    (amount) => amount ?? 0,
  ),
  description: optionalText(),
  is_active: z.boolean(),
})

const HELD_BEFORE = 'Enter what it held before the first sale or payment in these books.'

/** An opening balance may count the same twice, or never be used up. */
const OPENING_HINTS: Record<string, string> = {
  1001: HELD_BEFORE,
  1002: HELD_BEFORE,
  1101: 'Leave out what you enter under Collections: that is added by itself, as revenue.',
  1201: 'Leave out the goods in your inventory: their cost is added by itself.',
  2001: 'Record what you pay of it as an expense in a category named like this account, or it stays owed.',
  2003: 'Leave out the cards that you enter under Gift Cards: they are added by themselves.',
  2300: 'Leave out credit from earlier books: issue it as a gift card, so that the till can take it.',
}

/** Statements of a period, and closing entries, know what was posted only. */
const EARNED_BEFORE =
  'Leave it at 0: no income statement counts it. Enter what this year has earned and cost so far by a journal entry, ' +
  'dated before your first sale here, and the difference against Owners Capital.'

/**
 * The category is tested first, so a revenue or expense account gets its advice whatever its code.
 * Others are looked up by code, and one that isn't listed gives undefined. A new account has no
 * saved code, so it can only get the advice for revenue and expenses.
 */
const openingHint = ({ category }: AccountType, code = '') =>
  category === 'REVENUE' || category === 'EXPENSE' ? EARNED_BEFORE : OPENING_HINTS[code]

interface AccountFormProps {
  /** None for a new account. */
  account?: ChartAccount
  accountTypes: AccountType[]
  accounts: ChartAccount[]
  onClose: () => void
}

export function AccountForm({ account, accountTypes, accounts, onClose }: AccountFormProps) {
  const save = useStoreMutation({
    // Without an account the values are created as they are. An edit sends only what mergedEdits
    // returns, never the raw form values.
    mutationFn: async (storeId, values: z.output<typeof schema>) => {
      if (!account) return createAccount(values, storeId)
      // Reads the account afresh, as somebody else may have changed it while the form was open. If
      // it is no longer in the chart, the account that the form was opened with serves instead.
      const readAgain = async () =>
        (await getChartOfAccounts(storeId)).find(({ id }) => id === account.id) ?? account
      const changes = await mergedEdits(values, account, readAgain, ['account_type_id', 'parent_account_id'])
      return updateAccount(account.id, changes, storeId)
    },
    invalidates: [BOOKS],
    successToast: successToast(account ? 'Account updated successfully' : 'Account created successfully'),
    errorToast: bookingFailure('Failed to save account'),
    onClose,
  })
  // The fallbacks use ?? rather than ||, which matters for the status: an inactive account has
  // false there and must stay inactive, while a new account starts as active.
  const form = useZodForm({
    schema,
    defaultValues: {
      account_code: account?.account_code ?? '',
      account_name: account?.account_name ?? '',
      account_type_id: account?.account_type_id ?? '',
      parent_account_id: account?.parent_account_id ?? '',
      opening_balance: moneyText(account?.opening_balance, 2),
      description: account?.description ?? '',
      is_active: account?.is_active ?? true,
    },
    onSubmit: save.mutateAsync,
  })
  // Watching these two fields renders the form again when they change; the parents, hints and
  // notice below would otherwise keep showing the earlier choice.
  const [typeId, isActive] = useWatch({ control: form.control, name: ['account_type_id', 'is_active'] })
  const type = accountTypes.find(({ id }) => id === typeId)
  // A parent has to be of the same type, and an account can't be its own parent. Before a type is
  // chosen the list is normally empty, and the parent field is then not shown at all.
  const parents = accounts.filter((other) => other.account_type_id === typeId && other.id !== account?.id)
  // Locks the code, the type and the status. Name, parent, opening balance and description stay
  // open to edits even on a system account. For a new account this is undefined, so nothing is
  // locked.
  const isLocked = account?.is_system_account

  // Choosing another type clears the parent, because the old one belongs to the former type: it
  // would vanish from the choices yet still be submitted. The hint at the opening balance joins
  // its parts with a full stop and skips a missing one. Account 1201 with a debit type reads
  // 'Normal balance: ' and the side, then the advice about inventory; an account without advice
  // shows the side alone, and without a type there is no hint.
  return (
    <FormDialog
      form={form}
      title={account ? 'Edit Account' : 'Create New Account'}
      submitLabel={account ? 'Update Account' : 'Create Account'}
      pendingLabel="Saving..."
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-[1fr_2fr]">
        <TextField
          form={form}
          name="account_code"
          label="Account Code"
          required
          placeholder="e.g., 1001"
          disabled={isLocked}
        />
        <TextField
          form={form}
          name="account_name"
          label="Account Name"
          required
          placeholder="e.g., Cash on Hand"
        />
      </div>
      <SelectField
        form={form}
        name="account_type_id"
        label="Account Type"
        required
        placeholder="Select account type"
        disabled={isLocked}
        options={accountTypes.map(({ id, name, category }) => ({
          value: id,
          label: `${name} (${category})`,
        }))}
        onValueChange={() => form.setValue('parent_account_id', '')}
      />
      {parents.length > 0 && (
        <SelectField
          form={form}
          name="parent_account_id"
          label="Parent Account (Optional)"
          options={accountOptions('No parent account', parents)}
        />
      )}
      <MoneyField
        form={form}
        name="opening_balance"
        label="Opening Balance"
        placeholder="0.00"
        hint={
          type &&
          [`Normal balance: ${type.normal_balance}`, openingHint(type, account?.account_code)]
            .filter(Boolean)
            .join('. ')
        }
      />
      <TextareaField
        form={form}
        name="description"
        label="Description"
        rows={3}
        placeholder="Optional description"
      />
      <SwitchField
        form={form}
        name="is_active"
        label="Status"
        hint={isActive ? 'Active Account' : 'Inactive Account'}
        disabled={isLocked}
      />
      {type && (
        <Notice title="Account Type Information">
          <p>Category: {type.category}</p>
          <p>Normal Balance: {type.normal_balance}</p>
          {type.description && <p>Description: {type.description}</p>}
        </Notice>
      )}
    </FormDialog>
  )
}
