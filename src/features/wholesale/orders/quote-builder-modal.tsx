/*
 * Builds a wholesale quote in a dialog: the merchant picks a buyer, adds lines, has them priced
 * from the buyer's price list, and sends it. The form is the single source of the lines; `pricing`
 * reads a snapshot of it, fetches prices, and writes back only those that still fit. `listPrices`
 * remembers which prices came from a list, so a change of quantity may replace them but not a
 * price typed by hand. On sending, the schema drops unfinished lines and turns price texts into
 * numbers.
 */
import { Plus, Sparkles, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useFieldArray, useWatch } from 'react-hook-form'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import { settings } from '@/foundation/runtime/settings'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { formatCount, plural } from '@/foundation/text/plural'
import { getTaxSettings, usualTaxRate } from '@/services/settings/tax-settings-service'
import { taxedTotals } from '@/services/settings/taxed-totals'
import { type B2BBuyerAccount, customerLabel } from '@/services/wholesale/buyers-service'
import { createWholesaleQuote } from '@/services/wholesale/orders-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { ControlField, DateField, FieldError, MoneyField, NumberField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { addIssues, optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { parseMoney } from '@/ui/money-text'
import { SearchableSelect } from '@/ui/searchable-select'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { SaveError } from '../save-error'
import { VariantSelect } from '../variant-select'
import { buyerPrices } from './quote-prices'

/**
 * Tells the dialog where it was opened from, and so what is already filled in.
 */
export interface QuoteTarget {
  /** Empty where it is still to be chosen. */
  accountId: string
  /**
   * When set, the buyer can't be changed, the title speaks of the RFQ, and the id is sent along
   * with the quote.
   */
  rfqId?: string
  /**
   * Missing or empty, the form starts with one blank line. Prices given here count as list prices
   * until someone types over them.
   */
  lines?: QuoteBuilderLine[]
}

/**
 * The shape while typing: quantity is null when the field is cleared, and the price stays text so
 * that half-typed input isn't lost.
 */
const lineSchema = z.object({
  variant_id: z.string(),
  quantity: z.int('Whole units only').nullable(),
  unit_price: z.string(),
})
type QuoteBuilderLine = z.input<typeof lineSchema>

/**
 * Starts with no variant, and lines without one are dropped on sending, so a spare blank line
 * doesn't block a quote.
 */
const BLANK_LINE = { variant_id: '', quantity: 1, unit_price: '' }

/**
 * Turns a typed line into numbers that can be used at any moment. An empty or zero quantity counts
 * as 1, and an unreadable or negative price as 0: quantity null with price "12.50" gives 1 × 12.5.
 */
const priced = (line: QuoteBuilderLine) => ({
  variant_id: line.variant_id,
  quantity: Math.max(1, line.quantity ?? 1),
  unit_price: Math.max(0, parseMoney(line.unit_price, 2) ?? 0),
})
const totalOf = (line: QuoteBuilderLine) => priced(line).quantity * priced(line).unit_price

/**
 * The order of the steps matters. Unreadable prices are reported first, on the raw lines, because
 * `priced` would turn them into 0, and because the index in the error path must still match the
 * row on screen. Only then are lines without a variant dropped, and at least one must remain.
 */
const schema = z.object({
  buyer_account_id: requiredText('Choose a buyer'),
  line_items: z
    .array(lineSchema)
    .superRefine((lines, context) =>
      addIssues(
        context,
        Object.fromEntries(
          lines.map((line, index) => [
            `${index}.unit_price`,
            Boolean(line.variant_id) && parseMoney(line.unit_price, 2) === null && 'Enter a price.',
          ]),
        ),
      ),
    )
    .transform((lines) => lines.filter((line) => line.variant_id).map(priced))
    .refine((lines) => lines.length > 0, 'Add at least one priced line.'),
  valid_until: optionalText(),
})

export function QuoteBuilderModal({
  target,
  accounts,
  onClose,
}: {
  target: QuoteTarget
  /**
   * Has to include the chosen buyer: the tax exemption and the email address are looked up here
   * too.
   */
  accounts: B2BBuyerAccount[]
  onClose: () => void
}) {
  const { formatPrice } = useCurrency()
  const { confirm, dialog } = useConfirmDialog()
  // One id for the whole dialog, so that a retry doesn't send a second quote.
  const [id] = useState(newId)
  // `onClose` belongs to this mutation, so the dialog closes after a successful send. The failure
  // toast is off because the error is shown inside the dialog, where the entries are kept.
  const send = useStoreMutation({
    mutationFn: createWholesaleQuote,
    invalidates: [WHOLESALE_KEY],
    // Decides what may be claimed about the mail. A buyer without an address, or with only spaces,
    // comes first, as no mail setup helps there. After that a configured sender says "sent", and
    // otherwise a warning asks the merchant to tell the buyer.
    successToast: (_, { buyer_account_id }) => {
      if (!accounts.find((account) => account.id === buyer_account_id)?.customers?.email?.trim())
        return {
          title: 'Quote saved',
          description: 'This buyer has no email address, so nothing was mailed.',
        }
      if (settings.mailSender) return 'Quote sent'
      return {
        title: 'Quote saved',
        description:
          'No mail server is set up. Unless your store has a mail provider of its own, tell the buyer yourself.',
        variant: 'warning',
      }
    },
    errorToast: false,
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: {
      buyer_account_id: target.accountId,
      line_items: target.lines?.length ? target.lines : [BLANK_LINE],
      valid_until: '',
    },
    // Gets the values after the schema, so prices are numbers and blank lines are gone. Prices of
    // 0 need a yes first: with lines at 0, 5 and 8 the question says that 1 of 3 items costs
    // nothing. A no ends here without a request.
    onSubmit: async (values) => {
      const free = values.line_items.filter((line) => line.unit_price === 0).length
      const isMeant =
        free === 0 ||
        (await confirm({
          title: `Send a price of ${formatPrice(0)}?`,
          message: `${free} of ${formatCount(values.line_items.length, 'item')} ${plural(free, 'costs', 'cost')} nothing in this quote, and the buyer can order at that price.`,
          confirmLabel: 'Send anyway',
        }))
      if (isMeant) await send.mutateAsync({ ...values, id, rfq_id: target.rfqId })
    },
  })
  const { fields, append, remove } = useFieldArray({ control: form.control, name: 'line_items' })
  // Watched so that the totals follow each keystroke. These values belong to the current render;
  // handlers that need the latest ones use `form.getValues()`.
  const [buyerId, lines] = useWatch({ control: form.control, name: ['buyer_account_id', 'line_items'] })
  const taxes = useStoreQuery(['tax-settings'], getTaxSettings, { staleTime: 0 }).data ?? null
  // This `id` is the account's and hides the quote's own id inside the callback. With no buyer
  // chosen the result is undefined, so the usual rate applies.
  const isExempt = accounts.find(({ id }) => id === buyerId)?.tax_exempt
  const isTaxIncluded = Boolean(taxes?.prices_include_tax)
  // Sums the lines with the same rounding-up of quantities and fallback prices as on sending, so a
  // line still being typed doesn't break the total. An exempt buyer gets a rate of 0.
  const { tax, total } = taxedTotals(
    lines.reduce((sum, line) => sum + totalOf(line), 0),
    isExempt ? 0 : usualTaxRate(taxes),
    isTaxIncluded,
  )
  const setPrice = (index: number, price: string) => form.setValue(`line_items.${index}.unit_price`, price)
  // By variant. While such a price stands, it follows the quantity to another tier.
  const [listPrices] = useState(
    () => new Map(target.lines?.map((line) => [line.variant_id, line.unit_price])),
  )
  const pricing = useStoreMutation({
    // `places` are row positions in the form, and the prices that come back are read by the same
    // positions. Rows may be edited, moved up or removed during the request, so each answer is
    // checked against the form before it is written.
    mutationFn: async (storeId, places: number[]) => {
      // The form changes its own lines in place.
      const quote = structuredClone(form.getValues())
      // All lines are sent, not just those to be priced, because quantities of the same goods
      // count together towards a tier.
      const prices = await buyerPrices(storeId, quote.buyer_account_id, quote.line_items.map(priced), places)
      const now = form.getValues()
      // Lists the quantities of every line with this variant, such as "10,5". Another line of the
      // same goods changing from 5 to 20 gives "10,20", and the old price is then out of date even
      // for the line that wasn't touched.
      const countsOf = (lines: QuoteBuilderLine[], variantId?: string) =>
        lines.flatMap((line) => (line.variant_id === variantId ? [line.quantity] : [])).join()
      // A price is still wanted only if the buyer, the row's variant and its price are as they
      // were, and no quantity of these goods has changed. A price typed during the request
      // therefore wins over the fetched one.
      const isStillAsked = (place: number) => {
        const line = quote.line_items[place]
        return (
          now.buyer_account_id === quote.buyer_account_id &&
          (['variant_id', 'unit_price'] as const).every(
            (key) => now.line_items[place]?.[key] === line?.[key],
          ) &&
          countsOf(now.line_items, line?.variant_id) === countsOf(quote.line_items, line?.variant_id)
        )
      }
      for (const place of places.filter(isStillAsked)) {
        const [line, price] = [quote.line_items[place], prices[place]]
        // Without a price for these goods the field stays as it is, and the merchant has to fill
        // it in.
        if (!line || !price) continue
        // Recorded along with writing the field: `followQuantity` recognises a list price by
        // finding the same text in both.
        listPrices.set(line.variant_id, price)
        setPrice(place, price)
      }
    },
    errorToast: false,
  })
  /** Lines of the same goods reach a tier together. */
  const followQuantity = (variantId = '') => {
    // Picks the rows of these goods whose price is empty or still the list price. If rows 0 and 2
    // share a variant listed at "9.00" and row 0 was changed to "7.50", only row 2 is priced
    // again.
    const places = form
      .getValues('line_items')
      .flatMap(({ variant_id, unit_price }, place) =>
        variant_id === variantId && (!unit_price || unit_price === listPrices.get(variant_id)) ? place : [],
      )
    // Without a variant there is nothing to look up, and if every price was typed by hand no
    // request is made.
    if (variantId && places.length > 0) pricing.mutate(places)
  }
  const problem = form.formState.errors.line_items
  return (
    <FormDialog
      form={form}
      size="xl"
      title={target.rfqId ? 'Quote against RFQ' : 'New quote'}
      submitLabel="Send quote"
      sentByButton
      submitDisabled={pricing.isPending}
      onClose={onClose}
    >
      <div className="flex flex-wrap items-end justify-between gap-3">
        <ControlField form={form} name="buyer_account_id" label="Buyer" className="w-full sm:w-72">
          {({ value, onValueChange }) => (
            <SearchableSelect
              disabled={Boolean(target.rfqId)}
              options={accounts.map((account) => ({ value: account.id, label: customerLabel(account) }))}
              value={value}
              placeholder="Select a buyer"
              onChange={(buyer) => {
                // Picking the same buyer again must not wipe the prices.
                if (buyer === value) return
                // The buyer goes into the form first, since `pricing` reads it from there and not
                // from an argument.
                onValueChange(buyer)
                // What was typed before any buyer was chosen is meant for this one.
                const places = [...fields.keys()].filter((place) => value || !lines[place]?.unit_price)
                // Clears the prices agreed for the previous buyer, so that none of them remains
                // where the new buyer's list has no price.
                for (const place of places) setPrice(place, '')
                pricing.mutate(places)
              }}
            />
          )}
        </ControlField>
        <Button
          icon={<Sparkles />}
          busy={pricing.isPending}
          disabled={!buyerId}
          onClick={() => pricing.mutate([...fields.keys()])}
        >
          Auto-price from list
        </Button>
      </div>
      {fields.map((field, index) => (
        <div
          key={field.id}
          className="grid grid-cols-2 items-end gap-2 sm:grid-cols-[minmax(0,1fr)_6rem_9rem_8rem_auto]"
        >
          <ControlField
            form={form}
            name={`line_items.${index}.variant_id`}
            label="Item"
            className="max-sm:col-span-2"
          >
            {(control) => (
              <VariantSelect
                {...control}
                onValueChange={(variantId) => {
                  control.onValueChange(variantId)
                  // The old price belonged to other goods. Emptied, it also lets `followQuantity`
                  // include this row.
                  setPrice(index, '')
                  followQuantity(variantId)
                  // The goods that were here before have lost a quantity, so their other lines may
                  // fall back to a lower tier. `control.value` still holds the earlier variant in
                  // this handler.
                  if (variantId !== control.value) followQuantity(control.value)
                }}
                placeholder="Select a variant"
              />
            )}
          </ControlField>
          <NumberField
            form={form}
            name={`line_items.${index}.quantity`}
            label="Qty"
            min={1}
            digits={2}
            onValueChange={() => followQuantity(lines[index]?.variant_id)}
          />
          <MoneyField form={form} name={`line_items.${index}.unit_price`} label="Unit price" />
          <p className="text-sm tabular-nums sm:text-right">
            <span className="block font-medium">Line total</span>
            <span className="mt-1.5 block leading-9">{formatPrice(totalOf(lines[index] ?? field))}</span>
          </p>
          <IconButton
            label="Remove line"
            icon={<Trash2 />}
            className="justify-self-end"
            onClick={() => {
              // Removed first, so that the remaining lines are priced without it. `lines` comes
              // from the render before the removal, so the same index still gives the removed
              // line's variant.
              remove(index)
              followQuantity(lines[index]?.variant_id)
            }}
          />
        </div>
      ))}
      <FieldError>{problem?.root?.message ?? problem?.message}</FieldError>
      <Button icon={<Plus />} className="self-start" onClick={() => append(BLANK_LINE)}>
        Add line
      </Button>
      <div className="flex flex-wrap items-end justify-between gap-3">
        <DateField form={form} name="valid_until" label="Valid until (optional)" />
        <p className="text-ink-soft text-sm">
          {tax > 0 && `${isTaxIncluded ? 'Includes tax of' : 'Tax'} ${formatPrice(tax)} · `}
          Total <strong className="ml-2 text-base text-ink tabular-nums">{formatPrice(total)}</strong>
        </p>
      </div>
      <SaveError error={pricing.error} />
      <SaveError error={send.error} />
      {dialog}
    </FormDialog>
  )
}
