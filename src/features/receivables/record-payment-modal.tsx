/*
 * Records a payment against a collection, and for one with line items also settles which stock
 * units the customer gets. Such a sale must be paid in full, so its amount is locked to the
 * balance; without items the user may enter a part. Invoiced units are polled while the dialog is
 * open and merged with the user's picks, and submitting sends the merged units with the form
 * values. The total paid so far, as shown to the user, goes along with them.
 */
import { useState } from 'react'
import * as z from 'zod'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import {
  type Collection,
  getInvoicedUnits,
  getLatestPayment,
  recordCollectionPayment,
} from '@/services/receivables/receivables-service'
import { useStoreToday } from '@/services/reports/use-store-today'
import { DateField, MoneyField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { moneyAmount, optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { UnitPicker } from '@/shared/products/unit-picker'
import { DetailList } from '@/ui/detail-list'
import { Field } from '@/ui/field'
import { moneyText } from '@/ui/money-text'
import { refusalToast } from './refusal-toast'

/**
 * The value is what gets recorded and the label is only what the user reads, so the two may
 * differ. The cheque hint in the form compares with 'Check', so a change to that value must be
 * made there too.
 */
const COLLECTION_PAYMENT_METHODS = [
  { value: 'Credit Card', label: 'Credit Card' },
  { value: 'Debit Card', label: 'Debit Card' },
  { value: 'Online Payment', label: 'Online Payment Link' },
  { value: 'Bank Transfer', label: 'Bank Transfer' },
  { value: 'Cash', label: 'Cash' },
  { value: 'Check', label: 'Check/Cheque' },
  { value: 'Cryptocurrency', label: 'Cryptocurrency' },
  { value: 'Other', label: 'Other' },
]

/** A till may sell one of the units meanwhile. */
const LOOK_AGAIN_MS = 5000

/**
 * Built from the current balance and day, as both are limits. With a balance of 50, an amount of
 * 50 passes, 50.01 exceeds the maximum and 0 gives 'Amount is required'. The day is compared as
 * text, which follows the calendar only while both strings are zero-padded and run from year to
 * day.
 */
const paymentSchema = (balance: number, balanceText: string, today: string) =>
  z.object({
    amount: moneyAmount(
      'Amount is required',
      z
        .number()
        .min(0, 'Amount must be greater than 0')
        .positive('Amount is required')
        .max(balance, `Amount cannot exceed the remaining balance of ${balanceText}`),
    ),
    payment_date: requiredText('Payment date is required').refine(
      (day) => day <= today,
      'A payment cannot be dated after today',
    ),
    payment_method: requiredText('Payment method is required'),
    transaction_reference: optionalText(),
    notes: optionalText(),
  })

export function RecordPaymentModal({ collection, onClose }: { collection: Collection; onClose: () => void }) {
  const { formatPrice } = useCurrency()
  const { balance, has_items: isSale } = collection
  // Passing the function itself makes React call it for the first render only. The id thus stays
  // the same while the dialog is open, and a second try after a failure names the same payment
  // instead of a new one.
  const [id] = useState(newId)
  const today = useStoreToday()
  // Runs only for a sale and asks again every five seconds. Until it answers, and for a collection
  // without items, goods is an empty list, so no unit pickers are shown and no unit codes are
  // sent.
  const { data: goods = [] } = useStoreQuery(
    ['collections', collection.id, 'units'],
    (storeId) => getInvoicedUnits(storeId, collection.id),
    { enabled: isSale === true, staleTime: 0, refetchInterval: LOOK_AGAIN_MS },
  )
  // Whoever goes through a bank statement again recognises what is recorded already.
  const { data: latest } = useStoreQuery(
    ['collections', collection.id, 'latest-payment'],
    (storeId) => getLatestPayment(storeId, collection.id),
    { enabled: collection.amount_paid > 0, staleTime: 0 },
  )
  // Holds only what the user picked, by variant id. The suggested units are merged in below and
  // not stored, so a refetch can change the suggestion without touching a pick.
  const [chosenUnits, setChosenUnits] = useState<Record<string, string[]>>({})
  // Picks come first and the oldest units fill up the rest, without duplicates and up to the
  // invoiced quantity. With 2 invoiced, X9 picked and A1 and A2 the oldest, the customer gets X9
  // and A1. The result keeps the order of goods, as the submit handler and the field hints look it
  // up by index.
  const unitsToGive = goods.map(({ variantId, quantity, oldest }) =>
    [...new Set([...(chosenUnits[variantId] ?? []), ...oldest])].slice(0, quantity),
  )
  // Recording a sale also changes what the products and sales history queries show, so these are
  // invalidated with the collections. A plain payment touches the collections alone.
  const record = useStoreMutation({
    mutationFn: recordCollectionPayment,
    invalidates: isSale ? [['collections'], ['products'], ['sales-history']] : [['collections']],
    errorToast: refusalToast('Failed to record payment. Please try again.'),
    onClose,
  })
  // The amount starts as the whole balance with two decimals. For a sale the field is read-only,
  // so this value is also the one submitted.
  const form = useZodForm({
    schema: paymentSchema(balance, formatPrice(balance), today),
    defaultValues: {
      amount: moneyText(balance, 2),
      payment_date: today,
      payment_method: 'Bank Transfer',
      transaction_reference: '',
      notes: '',
    },
    // Besides the fields it sends seenPaid, the amount paid that this dialog displayed, so the
    // call carries the state on which the user decided. Unit codes become an object from variant
    // id to codes, and an empty one if there are no goods.
    onSubmit: (values) =>
      record.mutateAsync({
        ...values,
        id,
        collection_id: collection.id,
        seenPaid: collection.amount_paid,
        unit_codes: Object.fromEntries(
          goods.map(({ variantId }, index) => [variantId, unitsToGive[index] ?? []]),
        ),
      }),
  })
  // The picker passes on the last codes up to the quantity, so one pick too many pushes out the
  // earliest: with 2 invoiced, choosing A, B and then C leaves B and C. Each field's hint lists
  // the merged units, including those the user didn't pick. Notes are offered only for a
  // collection without items, and the last payment row appears once that query has found one.
  return (
    <FormDialog
      form={form}
      title="Record Payment for Collection"
      description={`Check it first: a payment can’t be changed once it is recorded.${isSale ? ' If the till has sold this already, don’t record it again: download the invoice, then delete it.' : ''}`}
      submitLabel={isSale ? `Record Payment of ${formatPrice(balance)}` : 'Record Payment'}
      sentByButton
      onClose={onClose}
    >
      <DetailList
        className="rounded-lg bg-canvas p-3 tabular-nums"
        items={[
          { label: 'Customer:', value: collection.customer_name ?? 'N/A' },
          { label: 'Total Amount:', value: formatPrice(collection.amount) },
          { label: 'Amount Paid:', value: formatPrice(collection.amount_paid) },
          ...(latest
            ? [
                {
                  label: 'Last Payment:',
                  value: [
                    formatPrice(latest.amount),
                    formatStoreDate(latest.payment_date),
                    latest.transaction_reference,
                  ]
                    .filter(Boolean)
                    .join(', '),
                },
              ]
            : []),
          { label: 'Remaining Balance:', value: <strong>{formatPrice(balance)}</strong> },
        ]}
      />
      {goods.map(({ variantId, name, quantity }, index) => (
        <Field
          key={variantId}
          label={`Units of ${name} for the customer`}
          hint={`Taken from the stock: ${unitsToGive[index]?.join(', ')}`}
        >
          <UnitPicker
            variantId={variantId}
            values={chosenUnits[variantId]}
            onValuesChange={(codes) =>
              setChosenUnits({ ...chosenUnits, [variantId]: codes.slice(-quantity) })
            }
          />
        </Field>
      ))}
      <div className="grid gap-4 sm:grid-cols-2">
        <MoneyField
          form={form}
          name="amount"
          label="Payment Amount"
          placeholder="Enter payment amount"
          readOnly={isSale}
          hint={
            isSale
              ? 'An invoice with line items is paid in full, as a sale. If only a part has come for work, lower its price until the total is what is still owed, and enter the part as an invoice of its own, with a custom row and what came as its total. For goods, or many lines, leave the prices until the rest has come, or a return gives too little back: debit Cash or Bank and credit Accounts Receivable with the part by a journal entry, which the owner can make. Note it in the invoice’s Description for your colleagues, and in a custom row at 0 for the customer: the balance stays, and the invoice and its mail ask for the whole sum. When you record the whole payment, debit Accounts Receivable with the part, and credit Cash if you record it as cash, else Bank. Enter what the bank kept of it as an expense.'
              : 'Enter all that the customer paid, and what the bank kept of it as an expense.'
          }
        />
        <DateField form={form} name="payment_date" label="Payment Date" />
      </div>
      <SelectField
        form={form}
        name="payment_method"
        label="Payment Method"
        options={COLLECTION_PAYMENT_METHODS}
        hint={
          form.watch('payment_method') === 'Check' &&
          'Record a cheque only once the bank has paid it out: it may come back.'
        }
      />
      <TextField
        form={form}
        name="transaction_reference"
        label="Transaction Reference"
        placeholder="Enter transaction reference (optional)"
      />
      {!isSale && (
        <TextareaField
          form={form}
          name="notes"
          label="Notes"
          rows={2}
          placeholder="Additional notes (optional)"
        />
      )}
    </FormDialog>
  )
}
