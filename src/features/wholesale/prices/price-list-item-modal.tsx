/*
 * Adds a variant's wholesale terms to a price list, or edits them if the list already has that
 * variant. Choosing a variant fills the form from its stored item and remembers that item. On
 * submit the schema tidies the numbers and tiers, a price of zero has to be confirmed, and the
 * save merges the typed terms with a fresh read of the list before it writes them. A failed save
 * is shown inside the dialog.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useFieldArray } from 'react-hook-form'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getTaxSettings, usualTaxRate } from '@/services/settings/tax-settings-service'
import { listPriceListItems, upsertPriceListItem } from '@/services/wholesale/prices-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { ControlField, MoneyField, NumberField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { moneyAmount, optionalMoneyAmount, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { moneyText } from '@/ui/money-text'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { SaveError } from '../save-error'
import { VariantSelect } from '../variant-select'

/**
 * Cuts off decimals and lifts the result to the least value; an empty field counts as 0. With a
 * least of 1, 2.7 becomes 2, and empty, 0 and -3 all become 1.
 */
const wholeNumber = (least: number) =>
  z
    .number()
    .nullable()
    .transform((typed) => Math.max(least, Math.trunc(typed ?? 0)))

/**
 * A tier row whose quantity is empty or 0 counts as unused: it needs no price and is dropped. The
 * rest are sorted by quantity, so rows of 50 at 8, an empty one and 10 at 9 are saved as 10 at 9,
 * then 50 at 8. A kept tier has passed the price check, so the fallback to 0 never turns a
 * forgotten price into a free one.
 */
const schema = z.object({
  variant_id: requiredText('Pick a variant.'),
  unit_price: moneyAmount('Enter a unit price.'),
  moq: wholeNumber(1),
  pack_size: wholeNumber(1),
  tier_breaks: z
    .array(
      z.object({ min_qty: wholeNumber(0), price: optionalMoneyAmount('Price must be ≥ 0.') }).refine(
        // The best price wins, so a forgotten one would give the goods away.
        (tier) => tier.min_qty === 0 || tier.price !== null,
        { path: ['price'], message: 'Enter a price.' },
      ),
    )
    .transform((tiers) =>
      tiers
        .filter((tier) => tier.min_qty > 0)
        .map(({ min_qty, price }) => ({ min_qty, price: price ?? 0 }))
        .sort((a, b) => a.min_qty - b.min_qty),
    ),
})

type B2BPriceListItem = Awaited<ReturnType<typeof listPriceListItems>>[number]

/**
 * Narrows a stored item to the fields that the form edits, so that its id and label take no part
 * in the merge or the write.
 */
const termsOf = ({ variant_id, unit_price, moq, pack_size, tier_breaks }: z.output<typeof schema>) => ({
  variant_id,
  unit_price,
  moq,
  pack_size,
  tier_breaks,
})

interface PriceListItemModalProps {
  listId: string
  /** Choosing the variant of one of them edits it. */
  items: B2BPriceListItem[]
  onClose: () => void
}

export function PriceListItemModal({ listId, items, onClose }: PriceListItemModalProps) {
  const { formatPrice } = useCurrency()
  const { confirm, dialog } = useConfirmDialog()
  // The stored item that the form was last filled from, which the merge takes as its starting
  // point. It is undefined while no variant is chosen or the chosen one is new to the list.
  const [seenItem, setSeenItem] = useState<B2BPriceListItem>()
  const taxes = useStoreQuery(['tax-settings'], getTaxSettings).data ?? null
  const taxRate = usualTaxRate(taxes)
  // The error toast is off because SaveError shows the same failure in the dialog, next to what
  // was typed.
  const save = useStoreMutation({
    mutationFn: async (storeId, typed: z.output<typeof schema>) => {
      const readAgain = async () => {
        const storedItems = await listPriceListItems(storeId, listId)
        // If the list doesn't hold the variant at this moment, the typed terms stand in for the
        // stored ones, so there is nothing for them to differ from.
        return termsOf(storedItems.find((item) => item.variant_id === typed.variant_id) ?? typed)
      }
      // Also of a new item: somebody else may have added the same one meanwhile.
      const terms = await mergedRecord(typed, seenItem ?? {}, readAgain)
      await upsertPriceListItem(storeId, { ...terms, price_list_id: listId })
    },
    invalidates: [WHOLESALE_KEY],
    successToast: 'Price saved',
    errorToast: false,
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: { variant_id: '', unit_price: '', moq: 1, pack_size: 1, tier_breaks: [] },
    onSubmit: async (terms) => {
      // One free tier is enough to ask: a unit price of 5 with a tier of 100 at 0 brings up the
      // question. Tiers that the schema dropped are no longer in these terms.
      const isFree = [terms.unit_price, ...terms.tier_breaks.map((tier) => tier.price)].includes(0)
      const isMeant =
        !isFree ||
        (await confirm({
          title: `Sell at ${formatPrice(0)}?`,
          message: 'Buyers can then order this item for nothing.',
          confirmLabel: 'Save anyway',
        }))
      // Awaited so that the submit lasts as long as the save. A refused question skips it and
      // leaves the dialog open with its values.
      if (isMeant) await save.mutateAsync(terms)
    },
  })
  const tiers = useFieldArray({ control: form.control, name: 'tier_breaks' })
  // Going from a stored variant to a new one resets the terms to the defaults, and choosing a
  // stored one overwrites whatever was typed.
  const showStored = (variantId: string) => {
    const storedItem = items.find((item) => item.variant_id === variantId)
    // The setter takes effect with the next render, so seenItem in the check below is still the
    // item of the previous choice.
    setSeenItem(storedItem)
    // Terms typed before a new variant was chosen are its own; those of the one chosen before are not.
    if (!storedItem && !seenItem) return
    // The money fields hold text, so stored amounts are turned into text with two decimals, here
    // and in the tiers.
    form.setValue('unit_price', storedItem ? moneyText(storedItem.unit_price, 2) : '')
    form.setValue('moq', storedItem?.moq ?? 1)
    form.setValue('pack_size', storedItem?.pack_size ?? 1)
    tiers.replace(storedItem?.tier_breaks.map((tier) => ({ ...tier, price: moneyText(tier.price, 2) })) ?? [])
  }
  return (
    <FormDialog form={form} title="Price-list item" submitLabel="Save" onClose={onClose}>
      <ControlField form={form} name="variant_id" label="Variant">
        {(control) => (
          <VariantSelect
            {...control}
            onValueChange={(variantId) => {
              // This prop replaces the handler spread from control, so it has to pass the value
              // on, or the form would never learn the variant.
              control.onValueChange(variantId)
              showStored(variantId)
            }}
            placeholder="Select a product variant"
          />
        )}
      </ControlField>
      <div className="grid gap-4 sm:grid-cols-3">
        <MoneyField form={form} name="unit_price" label="Unit price" />
        <NumberField form={form} name="moq" label="MOQ" min={1} digits={0} />
        <NumberField form={form} name="pack_size" label="Pack size" min={1} digits={0} />
      </div>
      {taxRate > 0 && (
        <p className="text-ink-soft text-xs">
          {taxes?.prices_include_tax
            ? `Enter prices with tax: ${taxRate}% is included, as in your other prices.`
            : `Enter prices without tax: ${taxRate}% is added to orders.`}
        </p>
      )}
      <div className="flex items-start justify-between gap-3">
        <div>
          <h3 className="font-medium text-sm">Tier breaks (optional)</h3>
          <p className="text-ink-faint text-xs">
            At or above the min quantity, the tier price applies (best price wins).
          </p>
        </div>
        <Button size="sm" icon={<Plus />} onClick={() => tiers.append({ min_qty: null, price: '' })}>
          Add tier
        </Button>
      </div>
      {tiers.fields.map((field, index) => (
        <div key={field.id} className="grid grid-cols-[1fr_1fr_auto] items-end gap-2">
          <NumberField form={form} name={`tier_breaks.${index}.min_qty`} label="Min qty" min={1} digits={0} />
          <MoneyField form={form} name={`tier_breaks.${index}.price`} label="Price" />
          <IconButton label="Remove tier" icon={<Trash2 />} onClick={() => tiers.remove(index)} />
        </div>
      ))}
      <SaveError error={save.error} />
      {dialog}
    </FormDialog>
  )
}
