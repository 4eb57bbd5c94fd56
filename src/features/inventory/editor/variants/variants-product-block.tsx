/*
 * Shows the fields that belong to the product as a whole in a section that can be folded. Folded,
 * it is a single line of text drawn from the form; open, it renders the inputs bound to that same
 * form. The parent holds the folded state, and the heading's button only asks for a change through
 * `onFold`. All edits go directly into the form, so nothing is handed back from here.
 */
import { useId } from 'react'
import { useWatch } from 'react-hook-form'
import { TextField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { CategoryFields, type CategoryFieldsProps } from '../category-fields'
import { ListingFields } from '../listing-fields'
import { MainImageField, type MainImageFieldProps } from '../main-image-field'
import { OnlineSwitch } from '../online-switch'
import type { DetailsValues } from '../shared-fields'
import { DescriptionField, type DescriptionFieldProps } from '../text/description-field'

export interface VariantsProductBlockProps
  extends Pick<CategoryFieldsProps, 'storeId' | 'categories'>,
    Pick<DescriptionFieldProps, 'description'>,
    Pick<MainImageFieldProps, 'upload'> {
  /**
   * Typed by the shared product details alone, so this block does not depend on the variants or
   * options of the form.
   */
  form: ZodForm<DetailsValues>
  isFolded: boolean
  onFold: () => void
}

/** The product-level fields, shared by all variants. */
export function VariantsProductBlock(props: VariantsProductBlockProps) {
  const { isFolded, onFold } = props
  // Connects the section to the text of its heading, which gives the region its accessible name
  // without the words "Configure" or "Hide".
  const id = useId()
  return (
    <section aria-labelledby={id} className="rounded-xl border border-line">
      <h3>
        <button
          type="button"
          aria-expanded={!isFolded}
          onClick={onFold}
          className="focus-ring-inside tap-height flex w-full items-center justify-between gap-3 rounded-xl px-4 py-2.5 text-left text-sm"
        >
          <span id={id} className="font-semibold text-ink">
            Product details
          </span>
          <span className="text-brand-700">{isFolded ? 'Configure' : 'Hide'}</span>
        </button>
      </h3>
      {isFolded ? <Summary {...props} /> : <Fields {...props} />}
    </section>
  )
}

function Summary({ form, categories }: VariantsProductBlockProps) {
  // Subscribes to these three values only, so typing in other fields does not render the summary
  // again.
  const [name, category, brand] = useWatch({ control: form.control, name: ['name', 'category', 'brand'] })
  // The form holds the category's id. If it is not in the list, the name is undefined and is left
  // out of the line: "Shirt", an unknown category and the brand "Linen" read "Shirt · Linen".
  const categoryName = categories.find(({ id }) => id === category)?.name
  return (
    <p className="truncate px-4 pb-3 text-ink-soft text-sm">
      {[name || 'Unnamed product', categoryName, brand].filter(Boolean).join(' · ')}
    </p>
  )
}

/**
 * From the `sm` width on there are two columns, and the switch, the image and the description each
 * span both. Below that width everything is stacked in the order given here.
 */
function Fields({ form, description, storeId, categories, upload }: VariantsProductBlockProps) {
  return (
    <div className="grid items-start gap-4 border-line-soft border-t p-4 sm:grid-cols-2">
      <TextField
        form={form}
        name="name"
        label="Product Name"
        required
        placeholder="Enter product name"
        data-no-code
        autoComplete="off"
      />
      <CategoryFields
        form={form}
        storeId={storeId}
        categories={categories}
        subcategoryPlaceholder="Select subcategory"
        allowClear
      />
      <TextField form={form} name="brand" label="Brand" placeholder="e.g., Apple, Samsung, Nike" />
      <div className="sm:col-span-2">
        <OnlineSwitch form={form} />
      </div>
      <ListingFields form={form} />
      <div className="sm:col-span-2">
        <MainImageField
          form={form}
          upload={upload}
          hint="One image per product. Upload or paste a URL (JPEG, PNG, GIF, WebP, max 5MB)."
        />
      </div>
      <div className="min-w-0 sm:col-span-2">
        <DescriptionField form={form} description={description} />
      </div>
    </div>
  )
}
