/*
 * Lets the user write a double-entry journal entry by hand, shows whether it balances and posts it
 * to the books. The form holds amounts as text; the schema turns that draft into the entry to
 * post, while the totals on screen are parsed from the draft at each render. The rows for the
 * lines work on the same form object, so what is typed there flows back into the totals. After a
 * successful post the retry key is renewed and the form blanked before the parent is told and the
 * dialog closes.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useEffect } from 'react'
import { useFieldArray, useWatch } from 'react-hook-form'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { roundToCents } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { postJournalEntryAtomic } from '@/services/accounting/posting-engine'
import { sumOf } from '@/services/accounting/statement-rules'
import { useStoreToday } from '@/services/reports/use-store-today'
import {
  DateField,
  FieldError,
  MoneyField,
  SelectField,
  TextareaField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm, type ZodForm } from '@/shared/forms/use-zod-form'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { parseMoney } from '@/ui/money-text'
import { Notice } from '@/ui/notice'
import { accountOptions } from '../account-options'
import { accountsQuery, BOOKS, LOAD_FAILURES } from '../accounting-queries'
import { useIsWide } from '../book-parts'
import { bookingFailure, successToast } from '../toasts'
import {
  BLANK_LINE,
  blankEntry,
  type ManualEntry,
  type ManualEntryDraft,
  manualEntrySchema,
  toPosting,
} from './manual-entry'

/**
 * The value CLOSING is also compared in the editor, where it brings up the instructions for
 * closing a year, so the two have to change together.
 */
const REFERENCE_TYPES = [
  { value: 'MANUAL', label: 'Manual Entry' },
  { value: 'ADJUSTMENT', label: 'Adjustment' },
  { value: 'CLOSING', label: 'Closing Entry' },
  { value: 'CORRECTION', label: 'Correction' },
]

/**
 * Shared by the heading row and the line rows so that their columns align. The five tracks stand
 * for account, description, debit, credit and the remove button; a new cell needs a new track.
 * Tailwind finds classes by scanning the source, so this has to remain one whole literal.
 */
const LINE_COLUMNS = 'md:grid-cols-[3fr_3fr_2fr_2fr_3rem]'

/**
 * Text that does not parse counts as 0, so a half-typed amount cannot turn the running totals into
 * NaN.
 */
const amountOf = (text: string) => parseMoney(text, 2) ?? 0

interface JournalEntryEditorProps {
  isOpen: boolean
  /**
   * Called on cancel as well as after a successful post. Closing by itself does not reset the
   * form.
   */
  onClose: () => void
  /**
   * Runs once the post has succeeded, just before onClose.
   */
  onSuccess: () => void
}

/** Stays mounted while closed, so that an entry survives a look at the journal behind it. */
export function JournalEntryEditor({ isOpen, onClose, onSuccess }: JournalEntryEditorProps) {
  const { formatPrice } = useCurrency()
  const today = useStoreToday()
  const sellsWholesale = useB2BEnabled()
  // Supplies the key that goes out with the posting. It stays the same after an ordinary failure,
  // so a second try of the same entry carries the same key as the first.
  const retry = useRetryKey()
  const post = useStoreMutation({
    // toPosting returns the remaining arguments as a list, which is spread after the store, so its
    // order has to match the parameters of postJournalEntryAtomic.
    mutationFn: (storeId, entry: ManualEntry) =>
      postJournalEntryAtomic(storeId, ...toPosting(entry, retry.keyFor('entry'))),
    invalidates: [BOOKS],
    successToast: successToast('Journal entry created successfully'),
    errorToast: bookingFailure('Failed to create journal entry'),
    // Whoever was told that the first try had arrived may still want a second entry.
    onError: (error) => {
      // Recognises this case by the opening words of the message. If that wording changes, the key
      // is no longer renewed here and the next submit goes out under the old one.
      if (error.message.startsWith('The books already have')) retry.renew()
    },
  })
  // Has two types because the input differs from the output: the draft is what the fields hold,
  // the entry is what the schema makes of it. The callback may refer to form itself, since it runs
  // only after the assignment.
  const form: ZodForm<ManualEntryDraft, ManualEntry> = useZodForm({
    schema: manualEntrySchema,
    defaultValues: blankEntry(today),
    onSubmit: async (entry) => {
      // A rejected post throws here and skips the steps below, so the draft stays as typed and the
      // dialog stays open for another try.
      await post.mutateAsync(entry)
      // The entry is booked, so the next one needs a key of its own; under the old key it would
      // look like a repeat of this one.
      retry.renew()
      // Resetting also makes the form clean again, which lets the date follow the current day once
      // more.
      form.reset(blankEntry(today))
      onSuccess()
      onClose()
    },
  })
  const { resetField, formState } = form
  const { isDirty } = formState
  // The page may have been open since yesterday.
  useEffect(() => {
    // Moves the date only while the draft is untouched, so a draft begun on 2027-01-01 keeps that
    // day when it is reopened on the 2nd. Passing the day as defaultValue shifts the default
    // together with the value; the form therefore still counts as clean and can follow the next
    // change of day.
    if (isOpen && !isDirty) resetField('entry_date', { defaultValue: today })
  }, [isOpen, isDirty, today, resetField])
  // Subscribes to these fields so that totals, notice and date hint follow each change. The day is
  // later compared with today as text, which gives the right order because both are written year
  // first: "2027-01-02" is greater than "2027-01-01".
  const [lines, kind, day] = useWatch({
    control: form.control,
    name: ['lines', 'reference_type', 'entry_date'],
  })
  const debits = sumOf(lines, (line) => amountOf(line.debit_amount))
  const credits = sumOf(lines, (line) => amountOf(line.credit_amount))
  // Rounding removes tiny floating-point remainders that would otherwise block an entry that
  // balances. Debits of 100 against credits of 99.50 give 0.5, which disables the submit button
  // and shows "Out by". An entry without amounts gives 0 and counts as balanced here, so judging
  // it is left to the schema.
  const difference = roundToCents(Math.abs(debits - credits))
  const linesError = form.formState.errors.lines
  // Has to stay below all the hooks: React needs the same hooks at each render, and the form state
  // must live on while nothing is shown.
  if (!isOpen) return null

  return (
    <FormDialog
      form={form}
      size="xl"
      title="New Journal Entry"
      description="Create a new double-entry journal entry for your accounting records."
      submitLabel="Create Entry"
      pendingLabel="Creating..."
      submitDisabled={difference > 0}
      guarded={form.isSubmitting}
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-3">
        <DateField
          form={form}
          name="entry_date"
          label="Date"
          required
          hint={day > today && 'This day is still to come: statements leave the entry out until then.'}
        />
        <SelectField form={form} name="reference_type" label="Reference Type" options={REFERENCE_TYPES} />
        <TextField form={form} name="reference_id" label="Reference ID" placeholder="Optional reference" />
      </div>
      {kind === 'CLOSING' && (
        <Notice title="How to close a year">
          Once its last day is over, and earlier years are closed, take that date and the amounts of the
          income statement: debit revenue, credit expenses and whatever is marked "Less", and enter the net
          income as a credit to Retained Earnings (a loss as a debit). Sales, expenses and payments that are
          entered for the year from then on count today; it takes no other journal entries, and opening
          balances stay as they are. An inactive account is missing below until you add its code to the chart
          again: the trial balance names it. To reopen the year, enter the same lines with debit and credit
          swapped, as a closing entry of the same date.
          {sellsWholesale && (
            <p className="mt-2">
              Wholesale orders are revenue from their invoice on, but a cost only once they ship. For what was
              invoiced and not shipped by that date, first add an entry of the type “Adjustment” with its
              amount without tax, dated that day: debit Sales Revenue and credit Accrued Expenses. Add another
              with the two swapped for the next day.
            </p>
          )}
        </Notice>
      )}
      <TextareaField
        form={form}
        name="description"
        label="Description"
        required
        rows={2}
        placeholder="Describe the journal entry..."
      />
      <EntryLines form={form} />
      <FieldError>{linesError?.root?.message ?? linesError?.message}</FieldError>
      <div className="flex flex-wrap justify-end gap-x-6 gap-y-1 border-line-soft border-t pt-3 text-ink-soft text-sm tabular-nums">
        <p>
          Total Debits: <b className="font-semibold text-ink">{formatPrice(debits)}</b>
        </p>
        <p>
          Total Credits: <b className="font-semibold text-ink">{formatPrice(credits)}</b>
        </p>
        <p role="status">
          Balance:{' '}
          <Badge tone={difference ? 'danger' : 'success'}>
            {difference ? `Out by ${formatPrice(difference)}` : 'Balanced'}
          </Badge>
        </p>
      </div>
    </FormDialog>
  )
}

/**
 * Edits the lines inside the parent's form instead of keeping its own copy, which is how the
 * parent's totals see each change.
 */
function EntryLines({ form }: { form: ZodForm<ManualEntryDraft, ManualEntry> }) {
  const accounts = useQuery(accountsQuery(useStoreId()))
  // Each field comes with a generated id, used as the React key. With the index as key, removing
  // the first of three lines would match the remaining inputs to the wrong rows. Field names do
  // use the index, as the form addresses lines by position.
  const { fields, append, remove } = useFieldArray({ control: form.control, name: 'lines' })
  const isWide = useIsWide()
  // The data is undefined until the chart has loaded, and also if loading fails; in the latter
  // case a notice with a retry button appears above the lines.
  const options = accountOptions('Select account', accounts.data)
  // Two lines are the minimum: with three the remove buttons work, with two they are all disabled
  // and their title says why.
  const canRemove = fields.length > 2
  // On a wide screen the heading row names the columns, so the fields are asked to hide their own
  // labels.
  const fieldProps = { form, hideLabel: isWide }
  // Keeps a line to one side. Given the name of the opposite field, it returns the change handler:
  // typing 50 as debit empties a credit of 20 in the same line. An amount of 0 or text that does
  // not parse leaves the other side alone.
  const clearing = (otherSide: `lines.${number}.${'debit' | 'credit'}_amount`) => (text: string) => {
    if (amountOf(text) > 0) form.setValue(otherSide, '')
  }

  return (
    <section className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="font-semibold text-ink text-sm">Journal Entry Lines</h3>
        <Button size="sm" icon={<Plus />} onClick={() => append(BLANK_LINE)}>
          Add Line
        </Button>
      </div>
      {accounts.isError && (
        <Notice
          tone="danger"
          title={LOAD_FAILURES.chart}
          action={
            <Button size="sm" onClick={() => accounts.refetch()}>
              Try again
            </Button>
          }
        />
      )}
      <div
        aria-hidden="true"
        className={cn('hidden gap-2 font-medium text-ink-faint text-xs md:grid', LINE_COLUMNS)}
      >
        {['Account', 'Description', 'Debit', 'Credit', 'Actions'].map((heading) => (
          <span key={heading}>{heading}</span>
        ))}
      </div>
      {fields.map(({ id }, at) => (
        <fieldset
          key={id}
          aria-label={`Line ${at + 1}`}
          className={cn(
            'grid min-w-0 grid-cols-2 items-start gap-2 max-md:border-line-soft max-md:border-t max-md:pt-2',
            LINE_COLUMNS,
          )}
        >
          <p className="self-center font-medium text-ink text-sm md:hidden">Line {at + 1}</p>
          <SelectField
            {...fieldProps}
            name={`lines.${at}.account_id`}
            label="Account"
            className="max-md:col-span-2"
            options={options}
          />
          <TextField
            {...fieldProps}
            name={`lines.${at}.description`}
            label="Description"
            className="max-md:col-span-2"
            placeholder="Line description"
          />
          <MoneyField
            {...fieldProps}
            name={`lines.${at}.debit_amount`}
            label="Debit"
            placeholder="0.00"
            onValueChange={clearing(`lines.${at}.credit_amount`)}
          />
          <MoneyField
            {...fieldProps}
            name={`lines.${at}.credit_amount`}
            label="Credit"
            placeholder="0.00"
            onValueChange={clearing(`lines.${at}.debit_amount`)}
          />
          <IconButton
            label="Remove this line"
            title={canRemove ? undefined : 'An entry needs at least two lines'}
            icon={<Trash2 />}
            className="justify-self-end max-md:col-start-2 max-md:row-start-1"
            disabled={!canRemove}
            onClick={() => remove(at)}
          />
        </fieldset>
      ))}
    </section>
  )
}
