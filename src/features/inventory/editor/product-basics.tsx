import { useCurrency } from '@/foundation/money/use-currency'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { CategoryFields, type CategoryFieldsProps } from './category-fields'
import { PriceField } from './price-field'
import type { ProductFieldsProps } from './product-fields'
import { profitPreviewOf } from './product-form'

export interface ProductBasicsProps
  extends ProductFieldsProps,
    Pick<CategoryFieldsProps, 'storeId' | 'categories'> {}

export function ProductBasics({ draft, errors, onChange, storeId, categories }: ProductBasicsProps) {
  return (
    <div className="grid items-start gap-4 sm:grid-cols-2">
      <Field label="Product Name" required error={errors.name}>
        <Input
          value={draft.name}
          placeholder="Enter product name"
          autoComplete="off"
          onValueChange={(name) => onChange({ name })}
        />
      </Field>
      <Field label="SKU" required error={errors.sku}>
        <Input
          value={draft.sku}
          placeholder="Enter SKU"
          autoComplete="off"
          onValueChange={(sku) => onChange({ sku })}
        />
      </Field>
      <CategoryFields
        storeId={storeId}
        categories={categories}
        category={draft.category}
        subcategory={draft.subcategory}
        onChange={onChange}
        error={errors.category}
        subcategoryPlaceholder="Select Subcategory (Optional)"
      />
    </div>
  )
}

export function ProductPricing({ draft, errors, onChange }: ProductFieldsProps) {
  const { currencySymbol, formatPrice } = useCurrency()
  const preview = profitPreviewOf(draft)
  const figures = preview && [
    { label: 'Profit:', value: preview.profit, text: formatPrice(preview.profit) },
    { label: 'Margin:', value: preview.margin, text: `${preview.margin.toFixed(1)}%` },
    { label: 'Markup:', value: preview.markup, text: `${preview.markup.toFixed(1)}%` },
  ]
  return (
    <div className="grid items-start gap-4 sm:grid-cols-2">
      <PriceField
        label={`Selling Price (${currencySymbol})`}
        aside="(Customer pays)"
        value={draft.price}
        onChange={(price) => onChange({ price })}
        error={errors.price}
      />
      <PriceField
        label="Cost Price (COGS)"
        aside="(What you paid)"
        value={draft.cost_price}
        onChange={(cost_price) => onChange({ cost_price })}
        error={errors.cost_price}
        hint={!errors.cost_price && 'Required for accurate accounting and profit tracking'}
      />
      {figures && (
        <div className="flex flex-wrap items-baseline gap-x-6 gap-y-1 rounded-lg bg-canvas px-4 py-2.5 sm:col-span-2">
          <h4 className="font-medium text-ink text-sm">Profit Preview</h4>
          <dl className="contents">
            {figures.map(({ label, value, text }) => (
              <div key={label} className="flex gap-1.5 text-sm">
                <dt className="text-ink-soft">{label}</dt>
                <dd
                  className={cn(
                    'font-medium tabular-nums',
                    value >= 0 ? 'text-success-ink' : 'text-danger-ink',
                  )}
                >
                  {text}
                </dd>
              </div>
            ))}
          </dl>
        </div>
      )}
    </div>
  )
}
