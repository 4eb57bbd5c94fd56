/*
 * Edits the lines of an invoice and shows its tax and totals. The lines live in the collection
 * form's `lines` array: rows are added and removed here, and each Line writes to its own index.
 * Watched values flow back into the totals, so these follow every keystroke. Tax settings must
 * have loaded before a row can be added, and the product catalogue is fetched only when a product
 * row needs it.
 */
import { Package, Plus, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { useFieldArray, useWatch } from 'react-hook-form'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getStoreProducts } from '@/services/products/product-items'
import type { InventoryItem } from '@/services/products/product-records'
import type { CollectionWithItems } from '@/services/receivables/receivables-service'
import { getTaxSettings, usualTaxRate } from '@/services/settings/tax-settings-service'
import { FieldError, MoneyField, NumberField, SearchableSelectField, TextField } from '@/shared/forms/fields'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { FailedState } from '@/ui/failed-state'
import { IconButton } from '@/ui/icon-button'
import { priceDigits, priceText } from '@/ui/money-text'
import { moveBetweenLines } from '@/ui/move-between-lines'
import type { SelectOption } from '@/ui/searchable-select'
import { type CollectionForm, type EditableLine, invoiceTotals, lineTotal, newLine } from './collection-form'

/**
 * Carries what a line copies from a product when it is picked, so no second lookup is needed.
 */
interface ProductOption extends SelectOption {
  productId: string
  price: number
  imageUrl: string | null
}

function toOption(item: InventoryItem, formatPrice: (amount: unknown) => string): ProductOption {
  // A stock of null is left out, but 0 is shown as "0 in stock", which is why it is compared with
  // null and not just tested.
  const facts = [
    item.sku && `SKU ${item.sku}`,
    formatPrice(item.price),
    item.stock !== null && `${item.stock} in stock`,
  ]
  // The variant is the value, as an invoice line names a variant and not a product. Its name joins
  // the label unless it is "Default": "Mug — Large", but plain "Mug". A product without a price
  // counts as 0.
  return {
    value: item.variant_id,
    productId: item.product_id,
    label: [item.name, item.variant_name !== 'Default' && item.variant_name].filter(Boolean).join(' — '),
    description: facts.filter(Boolean).join(' · '),
    keywords: item.sku ? [item.sku] : [],
    price: item.price ?? 0,
    imageUrl: item.primary_media_url || item.image || item.variant_image,
  }
}

interface InvoiceLinesProps {
  form: CollectionForm
  collection?: CollectionWithItems
  /**
   * Disables every field of the lines and hides the buttons that add and remove them.
   */
  locked: boolean
}

export function InvoiceLines({ form, collection, locked }: InvoiceLinesProps) {
  const { formatPrice } = useCurrency()
  // Counts as stale at once, so opening the form asks for the settings again instead of relying on
  // an earlier copy.
  const taxes = useStoreQuery(['tax-settings'], getTaxSettings, { staleTime: 0 })
  // `fields` gives each row a stable id for its key, but doesn't follow typing. The watched
  // `lines` on the next line do, so the sums use those.
  const { fields, append, remove } = useFieldArray({ control: form.control, name: 'lines' })
  const [lines, tax_rate] = useWatch({ control: form.control, name: ['lines', 'tax_rate'] })
  // An invoice that is taxed already keeps its way when the store's changes.
  const isTaxIncluded = collection?.tax_amount
    ? collection.is_tax_included
    : Boolean(taxes.data?.prices_include_tax)
  // A new collection, or one without tax so far, goes by the store's present setting. At 16 %, a
  // line of 116 then totals 116 with 16 tax if prices include it, and 134.56 with 18.56 tax if
  // they don't.
  const { subtotal, tax, total } = invoiceTotals({ lines, tax_rate }, isTaxIncluded)
  // An invoice with custom rows only never loads the catalogue, nor does a locked one, whose
  // products can't be changed.
  const catalogue = useStoreQuery(['products', 'catalogue'], getStoreProducts, {
    enabled: !locked && fields.some((line) => line.is_product),
    staleTime: 0,
  })
  const products = useMemo(
    () => (catalogue.data ?? []).map((item) => toOption(item, formatPrice)),
    [catalogue.data, formatPrice],
  )
  const add = (isProduct: boolean) => {
    // Once there is a line, the amount field disappears and the description becomes optional, so
    // complaints about them no longer apply.
    form.clearErrors(['amount', 'description'])
    // Only the first row brings the store's usual rate, so a rate typed later survives further
    // rows. Removing all rows and starting again sets it anew. A usual rate of 0 leaves the field
    // blank.
    if (fields.length === 0) form.setValue('tax_rate', usualTaxRate(taxes.data ?? null) || null)
    append(newLine(isProduct))
  }

  // Rows are keyed by the field's id, not the index, so removing one doesn't hand its state to the
  // next. `lines[index] ?? field` covers a render in which the watched values don't have a new row
  // yet. The error under the totals belongs to the amount and is hidden as soon as the total is
  // above 0, without waiting for another check.
  return (
    <section className="flex flex-col gap-2">
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="mr-auto font-medium text-sm max-sm:w-full">Line items (optional)</h3>
        {!locked && (
          <>
            <Button size="sm" icon={<Package />} disabled={!taxes.isSuccess} onClick={() => add(true)}>
              Add product
            </Button>
            <Button size="sm" icon={<Plus />} disabled={!taxes.isSuccess} onClick={() => add(false)}>
              Add custom row
            </Button>
          </>
        )}
      </div>
      {taxes.isLoadingError && (
        <FailedState title="Failed to load tax settings" onRetry={() => void taxes.refetch()} />
      )}
      {fields.length === 0 ? (
        <p className="text-ink-faint text-xs">
          Add inventory products or custom rows (e.g. Delivery, Service fee). When the invoice is paid, in one
          sum, products reduce stock and the whole thing posts as a sale linked to the customer. Until then,
          count them as if they were still on the shelf. Leave empty for a plain amount-due collection, which
          can be paid in parts.
        </p>
      ) : (
        <>
          {catalogue.isLoadingError && (
            <FailedState title="Failed to load products" onRetry={() => void catalogue.refetch()} />
          )}
          <ul
            onKeyDown={(event) => {
              moveBetweenLines(event)
              // The next line may be of the other kind, without this field: only the last one saves.
              const { target, key } = event
              // Enter in an input submits a form by default. It is held back while another row
              // follows; on the last row it goes through. Buttons are no inputs, so Enter still
              // presses them.
              if (
                key === 'Enter' &&
                target instanceof HTMLInputElement &&
                target.closest('li')?.nextElementSibling
              )
                event.preventDefault()
            }}
            className="divide-y divide-line-soft border-line-soft border-y"
          >
            {fields.map((field, index) => (
              <Line
                key={field.id}
                {...{ form, index, locked, products }}
                line={lines[index] ?? field}
                isLoading={catalogue.isLoading}
                onMissing={catalogue.refetch}
                onRemove={() => remove(index)}
              />
            ))}
          </ul>
          <div className="flex flex-wrap items-end gap-x-2 gap-y-3 tabular-nums">
            <NumberField
              form={form}
              name="tax_rate"
              label="Tax %"
              className="w-24"
              min={0}
              step={0.01}
              digits={4}
              placeholder="0"
              disabled={locked}
            />
            <p className="pb-2 text-ink-soft">{`= ${formatPrice(tax)}${isTaxIncluded ? ' (included)' : ''}`}</p>
            <div className="ml-auto text-right">
              <p className="text-ink-soft">{`Subtotal ${formatPrice(subtotal)}`}</p>
              <p className="font-semibold text-base">{`Total ${formatPrice(total)}`}</p>
            </div>
          </div>
          {!locked && fields.some((line) => line.is_product) && (
            <p className="text-ink-faint text-xs">
              Products are sold in whole units: put 1.5 hours of work into a custom row. Until the invoice is
              paid, its products stay on sale. If few are left, switch them off online, or they may be sold
              twice. Bread and the like, which you count off each evening, belongs in custom rows, or it costs
              you twice.
            </p>
          )}
          {total <= 0 && <FieldError>{form.formState.errors.amount?.message}</FieldError>}
        </>
      )}
    </section>
  )
}

interface LineProps {
  form: CollectionForm
  index: number
  /**
   * The watched values of this row, not the field array's copy, so the line total and the picture
   * stay current.
   */
  line: EditableLine
  locked: boolean
  products: ProductOption[]
  isLoading: boolean
  onMissing: () => unknown
  onRemove: () => void
}

/**
 * One row of the invoice: a product with its picture, or a free text, then quantity, price and
 * line total. Its fields write straight into the form under `path`; the props only supply what has
 * to be shown or looked up.
 */
function Line({ form, index, line, locked, products, isLoading, onMissing, onRemove }: LineProps) {
  const { formatPrice } = useCurrency()
  // `as const` keeps the template's literal type, so the field names built from it are checked
  // against the form's.
  const path = `lines.${index}` as const
  const { variant_id, description } = line
  // A product may have left the catalogue since it was invoiced.
  const options = useMemo(
    () =>
      !variant_id || products.some(({ value }) => value === variant_id)
        ? products
        : [{ value: variant_id, label: description }, ...products],
    [products, variant_id, description],
  )
  // Copies label, price and picture into the line, where they stay as they are if the product
  // changes later. `variant_id` is still the value from the last render here, that is, the choice
  // before this one, which the price rule below depends on.
  const pick = (variantId: string) => {
    const product = products.find(({ value }) => value === variantId)
    // The option added for a product that has left the catalogue isn't in `products`, so choosing
    // it again leaves the line alone.
    if (!product) return
    form.setValue(`${path}.description`, product.label)
    // Another size keeps the price that was agreed for the first.
    const before = products.find(({ value }) => value === variant_id)
    // Say a size costs 10 and 8 was agreed. Another size of the same product at 10 keeps the 8,
    // but one at 12 sets the price to 12, and so does a different product at its own price. On a
    // first pick there is no `before`, so the price is always filled in.
    if (before?.productId !== product.productId || before.price !== product.price)
      form.setValue(`${path}.unit_price`, priceText(product.price))
    form.setValue(`${path}.image_url`, product.imageUrl)
  }

  // The kind of row is fixed when it is added: a product row offers no text field, since its
  // description comes from the pick, and a custom row offers no product. The number of decimals in
  // the price field follows the price itself.
  return (
    <li className="grid grid-cols-[4rem_1fr_auto] items-start gap-2 py-2 sm:grid-cols-[1fr_4.5rem_8.5rem_7.5rem_auto]">
      <div className="flex min-w-0 items-start gap-2 max-sm:col-span-3">
        {line.is_product ? (
          <>
            <ProductPicture url={line.image_url} className="mt-6.5 w-9" />
            <SearchableSelectField
              form={form}
              name={`${path}.variant_id`}
              label="Product"
              className="min-w-0 flex-1"
              options={options}
              loading={isLoading}
              onMissing={onMissing}
              disabled={locked}
              placeholder="Pick a product…"
              searchPlaceholder="Search products by name or SKU…"
              emptyText="No matching product"
              onValueChange={pick}
            />
          </>
        ) : (
          <TextField
            form={form}
            name={`${path}.description`}
            label="Item"
            className="flex-1"
            placeholder="e.g. Delivery, Service fee"
            disabled={locked}
          />
        )}
      </div>
      <NumberField form={form} name={`${path}.quantity`} label="Qty" digits={2} disabled={locked} />
      <MoneyField
        form={form}
        name={`${path}.unit_price`}
        label="Unit price"
        digits={priceDigits(line.unit_price)}
        disabled={locked}
      />
      {/* On a phone it has a row of its own, or a large amount would leave no room for the price. */}
      <div className="flex gap-1.5 text-right text-sm max-sm:order-last max-sm:col-span-3 max-sm:items-baseline max-sm:justify-end sm:flex-col">
        <span className="font-medium">Line</span>
        <span className="whitespace-nowrap tabular-nums sm:leading-9">{formatPrice(lineTotal(line))}</span>
      </div>
      {!locked && <IconButton className="mt-6.5" label="Remove line" icon={<Trash2 />} onClick={onRemove} />}
    </li>
  )
}
