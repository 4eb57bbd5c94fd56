/*
 * Edits and displays the categories and products that a gift card can't be used for. The form
 * holds the entries as lists of strings; useExclusions reads and changes one such list, Chips
 * shows it, and ExclusionPicker ticks rows in and out of it. ExcludedCategories and
 * ExcludedProducts join these parts for their kind of row. useExcludedNames serves a saved card
 * instead and resolves its entries to names.
 */
import { Package, Plus, Tag, X } from 'lucide-react'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { GiftCard } from '@/services/marketing/gift-cards-service'
import { getStoreProducts } from '@/services/products/product-items'
import { getCategories } from '@/services/taxonomy/category-service'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { ExclusionPicker } from './exclusion-picker'
import type { GiftCardForm } from './gift-card-form'

/**
 * The keys double as the form's field names, so useExclusions can pick the texts and the field
 * with one name.
 */
const TEXTS = {
  categories: {
    title: 'Excluded Categories',
    help: 'Categories that cannot be purchased with this gift card.',
    add: 'Add categories',
    remove: 'Remove category',
    none: 'No categories excluded — this gift card works on all categories.',
  },
  products: {
    title: 'Excluded Products',
    help: 'Products that cannot be purchased with this gift card.',
    add: 'Add products',
    remove: 'Remove product',
    none: 'No products excluded — this gift card works on all products.',
  },
}

/**
 * The one place that sets the query key, so that the callers below ask for the same list.
 */
const useCategories = () => useStoreQuery(['categories', 'catalogue'], getCategories)

/** Most cards exclude no product, and the catalogue can be large. */
const useProducts = (enabled: boolean) =>
  useStoreQuery(['products', 'excludable'], getStoreProducts, { enabled })

/**
 * Returns the category names first, then the product names, each group sorted by itself. An entry
 * that matches no loaded row is left out, so the list can be shorter than the rules, and it is
 * empty until the rows arrive.
 */
export function useExcludedNames({ usage_restrictions: rules }: Pick<GiftCard, 'usage_restrictions'>) {
  // A card without restrictions counts as one with two empty lists.
  const categories = rules?.excluded_categories ?? []
  const products = rules?.excluded_products ?? []
  const { data: categoryRows = [] } = useCategories()
  // The hook is called on each render, as hooks must be, and the flag alone decides whether the
  // products are fetched.
  const { data: productRows = [] } = useProducts(products.length > 0)
  // The Set merges equal names: a product whose three variant rows have the same name appears
  // once.
  const namesOf = (rows: { name: string }[]) => [...new Set(rows.map(({ name }) => name))].sort()
  return [
    ...namesOf(categoryRows.filter(({ id }) => categories.includes(id))),
    ...namesOf(
      productRows.filter((row) =>
        [row.id, row.variant_id, row.sku].some((entry) => products.includes(entry)),
      ),
    ),
  ]
}

/**
 * Keeps no copy of the entries. The form field is their one source, and only the open state of the
 * picker is local.
 */
function useExclusions(form: GiftCardForm, name: keyof typeof TEXTS) {
  const [isPicking, setIsPicking] = useState(false)
  // Watching makes the component render again after set, which updates the chips and the ticks in
  // the picker.
  const entries = form.watch(name)
  // setValue doesn't mark the field as changed unless asked to.
  const set = (next: string[]) => form.setValue(name, next, { shouldDirty: true })
  return {
    texts: TEXTS[name],
    entries,
    isPicking,
    setIsPicking,
    // Doesn't look for duplicates. It relies on being called for rows that aren't ticked, meaning
    // their entry isn't in the list yet; Chips uses the entries as React keys, so they must be
    // unique.
    add: (entry: string) => set([...entries, entry]),
    // Takes several values because a product may be listed by id, by SKU or by both. Values that
    // aren't in the list have no effect.
    remove: (...gone: string[]) => set(entries.filter((entry) => !gone.includes(entry))),
  }
}

function Chips({
  excluded,
  labelOf,
}: {
  excluded: ReturnType<typeof useExclusions>
  /**
   * May return undefined or an empty text, for example while the rows are loading. The chip then
   * shows the raw entry, so it can still be recognized and removed.
   */
  labelOf: (entry: string) => string | undefined
}) {
  const { texts, entries } = excluded
  return (
    <section className="flex flex-col gap-2 text-sm">
      <div className="flex items-start justify-between gap-3">
        <div>
          <h4 className="font-medium text-ink">{texts.title}</h4>
          <p className="text-ink-faint text-xs">{texts.help}</p>
        </div>
        <Button size="sm" icon={<Plus />} onClick={() => excluded.setIsPicking(true)}>
          {texts.add}
        </Button>
      </div>
      {entries.length === 0 ? (
        <p className="text-ink-soft">{texts.none}</p>
      ) : (
        <ul className="flex flex-wrap gap-2">
          {entries.map((entry) => (
            <li key={entry} className="flex items-center rounded-lg bg-ink/6 pl-2.5">
              {labelOf(entry) || entry}
              <IconButton
                size="sm"
                label={texts.remove}
                icon={<X />}
                onClick={() => excluded.remove(entry)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

export function ExcludedCategories({ form }: { form: GiftCardForm }) {
  const excluded = useExclusions(form, 'categories')
  // Fetched even while the picker is closed, since the chips need the names.
  const query = useCategories()
  return (
    <>
      <Chips excluded={excluded} labelOf={(entry) => query.data?.find(({ id }) => id === entry)?.name} />
      {excluded.isPicking && (
        <ExclusionPicker
          noun="Categories"
          placeholder="Search categories by name..."
          query={query}
          searchedTexts={({ name }) => [name]}
          choiceOf={({ id, name, image }) => ({
            name,
            image,
            symbol: <Tag />,
            details: [`ID: ${id}`],
            checked: excluded.entries.includes(id),
            // A category is listed by its id alone, so one value is enough to add or remove it.
            onCheckedChange: (isOn) => (isOn ? excluded.add(id) : excluded.remove(id)),
          })}
          onClose={() => excluded.setIsPicking(false)}
        />
      )}
    </>
  )
}

/** An entry is a SKU, or a product's id, which the rows of all its variants share. */
export function ExcludedProducts({ form }: { form: GiftCardForm }) {
  const { formatPrice } = useCurrency()
  const excluded = useExclusions(form, 'products')
  // Taken from the form, not from the saved card, so excluding a category marks its products at
  // once.
  const excludedCategories = form.watch('categories')
  const { data: categories } = useCategories()
  // With no entries and the picker closed there is nothing to name, so the products aren't
  // fetched. Opening the picker or having one entry is enough to start the request.
  const query = useProducts(excluded.isPicking || excluded.entries.length > 0)
  const labelOf = (entry: string) => {
    // An id can match several variant rows, in which case the first one supplies the label.
    const row = query.data?.find(({ id, sku }) => id === entry || sku === entry)
    return row?.name || row?.sku
  }
  return (
    <>
      <Chips excluded={excluded} labelOf={labelOf} />
      {excluded.isPicking && (
        <ExclusionPicker
          noun="Products"
          placeholder="Search products by name or SKU..."
          query={query}
          searchedTexts={({ name, sku }) => [name, sku]}
          choiceOf={({ id, name, sku, image, price, category_id: categoryId }) => {
            // A product without a category can't be covered by a category exclusion. For the
            // others the checkbox is disabled, but a tick they already have stays visible.
            const disabled = categoryId !== null && excludedCategories.includes(categoryId)
            // "Unknown" is used until the categories have loaded, or if the id isn't among them.
            const category = categories?.find((one) => one.id === categoryId)?.name ?? 'Unknown'
            return {
              name,
              image,
              symbol: <Package />,
              disabled,
              details: [
                `SKU: ${sku}`,
                `ID: ${id}`,
                ...(disabled ? [`Category: ${category} is excluded`] : []),
              ],
              aside: (
                <div className="text-right tabular-nums">
                  <p>{formatPrice(price)}</p>
                  {disabled && <Badge tone="warning">Category Excluded</Badge>}
                </div>
              ),
              checked: excluded.entries.includes(id) || excluded.entries.includes(sku),
              // Ticking adds the product's id, so the rows of its other variants become ticked
              // too. Unticking removes both the id and this row's SKU, because either one would
              // keep the row ticked: with p1 and S1 listed, removing only p1 would leave S1
              // behind. A different variant listed by its own SKU stays excluded.
              onCheckedChange: (isOn) => (isOn ? excluded.add(id) : excluded.remove(id, sku)),
            }
          }}
          onClose={() => excluded.setIsPicking(false)}
        />
      )}
    </>
  )
}
