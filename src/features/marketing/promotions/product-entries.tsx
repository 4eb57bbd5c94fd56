/*
 * Edits one product list of the promotion form in place. The entries live in the form: adding,
 * removing or changing a quantity builds a new array and writes it back through setEntries, while
 * a bundle price is typed straight into its own field. Names, pictures and shelf prices come from
 * the products map and are not stored in the entries. A pick in the dialog is written at once, so
 * closing the picker has nothing left to save.
 */
import { Search, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { useFormState, useWatch } from 'react-hook-form'
import { roundToCents } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'
import { FieldError, MoneyField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { ProductPicker } from '@/shared/products/product-picker'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { NumberInput } from '@/ui/number-input'
import { type ListedProduct, type PromotionFormData, withQuantity } from './promotion-form'

/**
 * The keys are the form's field names, so one name both finds the texts and addresses the list in
 * the form.
 */
const LISTS = {
  bundleProducts: { heading: 'Bundle Products', picker: 'Search Products for Bundle', empty: '' },
  bogoRequiredProducts: {
    heading: 'Required Products (Buy These)',
    picker: 'Search Required Products for BOGO',
    empty: 'No required products selected',
  },
  bogoFreeProducts: {
    heading: 'Free Products (Get These)',
    picker: 'Search Free Products for BOGO',
    empty: 'No free products selected',
  },
}

interface ProductEntriesProps {
  form: ZodForm<PromotionFormData, PromotionFormData>
  name: keyof typeof LISTS
  products: ReadonlyMap<string, ListedProduct>
  /**
   * Decides only whether a product missing from the map reads as loading or as unknown.
   */
  isLoading: boolean
}

/** One of a promotion's three product lists, with its picker. */
export function ProductEntries({ form, name, products, isLoading }: ProductEntriesProps) {
  const { heading, picker, empty } = LISTS[name]
  const { formatPrice } = useCurrency()
  const [isPicking, setIsPicking] = useState(false)
  const closePicker = () => setIsPicking(false)
  const entries = useWatch({ control: form.control, name })
  // The message for the list as a whole, such as a bundle without products. It can sit on the
  // error itself or under its root, so both are read at the end of the section. Messages about
  // single prices have paths of their own, by index.
  const error = useFormState({ control: form.control }).errors[name]
  const isBundle = name === 'bundleProducts'
  /** The products whose bundle price was typed, which follows no quantity. */
  const typed = useRef(new Set<string>())

  // Clears the free list's message even when a required product changes, because the BOGO message
  // about either missing list is put on bogoFreeProducts. shouldDirty is needed for the change to
  // count as an edit, which setValue does not do by itself.
  const setEntries = (next: typeof entries) => {
    form.clearErrors(['bundleProducts', 'bogoFreeProducts'])
    form.setValue(name, next, { shouldDirty: true })
  }
  // A bundle entry starts at the shelf price of one unit, so 12.5 becomes "12.5" and an unknown
  // price "0". In the BOGO lists isBundle is false, and spreading false adds no price at all.
  const add = ({ id, price }: { id: string; price: number | null }) =>
    setEntries([
      ...entries,
      { productId: id, quantity: 1, ...(isBundle && { discountedPrice: String(roundToCents(price ?? 0)) }) },
    ])

  // A new quantity goes through withQuantity, which moves a bundle price only while it is still
  // the regular one. At a shelf price of 10, "10" for one becomes "30" for three, while "8" stays
  // "8". Once a price has been typed, null is passed instead of the shelf price, so it stays even
  // if it equals the regular one. A cleared quantity counts as 1.
  return (
    <section aria-label={heading} className="flex flex-col gap-2">
      <div className="flex items-center justify-between gap-3">
        <h3 className="font-medium text-ink text-sm">{heading}</h3>
        <Button size="sm" icon={<Search />} onClick={() => setIsPicking(true)}>
          Search Products
        </Button>
      </div>
      {entries.length === 0 && empty && <p className="text-ink-faint text-sm">{empty}</p>}
      <ul className="divide-y divide-line-soft rounded-xl border border-line empty:hidden">
        {entries.map((entry, index) => {
          const product = products.get(entry.productId)
          const title = product?.name ?? (isLoading ? 'Loading...' : 'Unknown Product')
          // The shelf price of a single unit, whatever the quantity, whereas the bundle price
          // beside it is for the whole quantity.
          const regular = isBundle ? ` | Regular: ${formatPrice(product?.price ?? 0)}` : ''
          // Rows are keyed by product id, so a list may hold a product only once. Changes and
          // removals find their entry by object identity, and the price field finds it by index,
          // so the rows must keep the order of the form's array.
          return (
            <li
              key={entry.productId}
              className="flex flex-wrap items-start justify-end gap-2 px-3 py-2 text-sm"
            >
              {!isBundle && product?.image && <ProductPicture url={product.image} />}
              <div className="min-w-0 flex-1 basis-36">
                <p className="truncate font-medium text-ink">{title}</p>
                <p className="text-ink-soft text-xs">{`SKU: ${product?.sku || 'N/A'}${regular}`}</p>
              </div>
              <div className="flex items-start gap-2">
                <NumberInput
                  aria-label={`Quantity of ${title}`}
                  placeholder="Qty"
                  className="w-14"
                  min={1}
                  value={entry.quantity}
                  onValueChange={(quantity) =>
                    setEntries(
                      entries.map((one) =>
                        one === entry
                          ? withQuantity(
                              one,
                              quantity ?? 1,
                              typed.current.has(one.productId) ? null : product?.price,
                            )
                          : one,
                      ),
                    )
                  }
                />
                {isBundle && (
                  <MoneyField
                    form={form}
                    name={`bundleProducts.${index}.discountedPrice`}
                    label={`Bundle Price of ${title}`}
                    hideLabel
                    placeholder="Bundle Price"
                    className="w-36"
                    onValueChange={() => typed.current.add(entry.productId)}
                  />
                )}
                <IconButton
                  label={`Remove ${title}`}
                  icon={<X />}
                  onClick={() => setEntries(entries.filter((one) => one !== entry))}
                />
              </div>
            </li>
          )
        })}
      </ul>
      <FieldError>{error?.message ?? error?.root?.message}</FieldError>

      {isPicking && (
        <Dialog
          title={picker}
          onClose={closePicker}
          footer={
            <>
              <Button onClick={closePicker}>Cancel</Button>
              <Button variant="primary" onClick={closePicker}>
                Add Selected Products
              </Button>
            </>
          }
        >
          <ProductPicker
            withCodes
            emptyText="No products found"
            value={entries.map(({ productId }) => productId)}
            onPick={add}
          />
        </Dialog>
      )}
    </section>
  )
}
