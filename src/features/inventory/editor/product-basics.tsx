/*
 * Holds the two top sections of the product form: name, SKU and category, then prices with a live
 * profit preview. The fields read and write the shared form, so nothing is stored here. The
 * preview combines the two typed prices with the share of the price that is left after tax, which
 * comes from the store's settings, and stays hidden until these can give a result.
 */
import { useWatch } from 'react-hook-form'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getTaxSettings, keptShare } from '@/services/settings/tax-settings-service'
import { MoneyField, TextField } from '@/shared/forms/fields'
import { formPart } from '@/shared/forms/use-zod-form'
import { cn } from '@/ui/cn'
import { priceDigits } from '@/ui/money-text'
import { CategoryFields, type CategoryFieldsProps } from './category-fields'
import { FINER_PRICE, type ProductForm, profitPreviewOf } from './product-form'

/**
 * Takes the types of the category inputs from `CategoryFieldsProps`, so the two can't drift apart.
 */
export interface ProductBasicsProps extends Pick<CategoryFieldsProps, 'storeId' | 'categories'> {
  form: ProductForm
}

/**
 * The rest object holds just `storeId` and `categories`, which go on to the category fields
 * unread.
 */
export function ProductBasics({ form, ...category }: ProductBasicsProps) {
  return (
    <div className="grid items-start gap-4 sm:grid-cols-2">
      <TextField
        form={form}
        name="name"
        label="Product Name"
        required
        placeholder="Enter product name"
        data-no-code
        autoComplete="off"
      />
      <TextField
        form={form}
        name="sku"
        label="SKU"
        required
        placeholder="Enter SKU"
        data-code
        hint="A short code of your own that no other product has, such as LOTION-400."
        autoComplete="off"
      />
      <CategoryFields
        {...category}
        form={formPart(form)}
        subcategoryPlaceholder="Select Subcategory (Optional)"
      />
    </div>
  )
}

/** For new products only: on a stored one, a lower cost price would write its stock off as a loss. */
export const NEW_COST_HINT =
  'Leave out sales tax that you reclaim. For what you make yourself, enter what its materials cost, except what you count off a product that you added before today. For a service, such as a repair, for goods on commission and for yesterday’s bread, enter 0.01: what they cost you is booked elsewhere.'

/**
 * `isNew` affects only the cost hint; the fields are the same for new and stored products.
 */
export function ProductPricing({ form, isNew }: { form: ProductForm; isNew: boolean }) {
  const { currencySymbol } = useCurrency()
  // The first sentence gives way once the cost field has an error of its own. A new product
  // without an error shows both sentences, and a stored one with an error shows none, because the
  // false entries are filtered out before joining.
  const hints = [
    !form.formState.errors.cost_price && 'Required for accurate accounting and profit tracking.',
    isNew && NEW_COST_HINT,
  ]
  // The number of digits follows the text in each field, so `watch` is needed here: it renders the
  // section again on every edit, and each price gets digits of its own.
  return (
    <div className="grid items-start gap-4 sm:grid-cols-2">
      <MoneyField
        form={form}
        name="price"
        label={`Selling Price (${currencySymbol})`}
        aside="(Customer pays)"
        digits={priceDigits(form.watch('price'))}
        finer={FINER_PRICE}
        required
      />
      <MoneyField
        form={form}
        name="cost_price"
        label="Cost Price (COGS)"
        aside="(What you paid)"
        digits={priceDigits(form.watch('cost_price'))}
        finer={FINER_PRICE}
        required
        hint={hints.filter(Boolean).join(' ')}
      />
      <ProfitFigures form={form} />
    </div>
  )
}

/**
 * Kept as its own component so that the tax settings are read where they are used. It renders
 * nothing while there is no preview to show.
 */
function ProfitFigures({ form }: { form: ProductForm }) {
  const { formatPrice } = useCurrency()
  // Follows both fields while the user types, before any save.
  const [price, cost] = useWatch({ control: form.control, name: ['price', 'cost_price'] })
  const taxes = useStoreQuery(['tax-settings'], getTaxSettings)
  // Without settings, for instance after a failed request, `keptShare` receives null and the
  // preview can still appear.
  const kept = keptShare(taxes.data ?? null)
  const preview = profitPreviewOf(price, cost, kept)
  // Waiting for the taxes prevents figures that ignore them from showing first and then jumping.
  if (!preview || taxes.isLoading) return null
  // The raw value stays beside its text because the colour depends on its sign. Margin and markup
  // are percentages already: 25 becomes `25.0%`.
  const figures = [
    { label: 'Profit:', value: preview.profit, text: formatPrice(preview.profit) },
    { label: 'Margin:', value: preview.margin, text: `${preview.margin.toFixed(1)}%` },
    { label: 'Markup:', value: preview.markup, text: `${preview.markup.toFixed(1)}%` },
  ]
  // The note about tax appears only if part of the price is not kept. A value of exactly zero
  // takes the success colour, so breaking even isn't shown as a loss.
  return (
    <div className="flex flex-wrap items-baseline gap-x-6 gap-y-1 rounded-lg bg-canvas px-4 py-2.5 sm:col-span-2">
      <h4 className="font-medium text-ink text-sm">Profit Preview</h4>
      {kept < 1 && <p className="text-ink-soft text-sm">Without the tax in the price</p>}
      <dl className="contents">
        {figures.map(({ label, value, text }) => (
          <div key={label} className="flex gap-1.5 text-sm">
            <dt className="text-ink-soft">{label}</dt>
            <dd
              className={cn('font-medium tabular-nums', value >= 0 ? 'text-success-ink' : 'text-danger-ink')}
            >
              {text}
            </dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
