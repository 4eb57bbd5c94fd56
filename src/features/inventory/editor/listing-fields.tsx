import { Field } from '@/ui/field'
import { Input } from '@/ui/input'

interface Listing {
  google_product_category: string
  meta_product_category: string
  /** Comma-separated, as typed. */
  tags: string
}

export interface ListingFieldsProps {
  values: Listing
  onChange: (changes: Partial<Listing>) => void
}

/** How other shops and people's searches file a product. */
export function ListingFields({ values, onChange }: ListingFieldsProps) {
  return (
    <>
      <Field
        label="Google category"
        hint="Google's own category name for this product, if you list on Google."
      >
        <Input
          value={values.google_product_category}
          placeholder="e.g. Apparel & Accessories > Shoes"
          onValueChange={(google_product_category) => onChange({ google_product_category })}
        />
      </Field>
      <Field label="Meta category" hint="The equivalent category for Facebook and Instagram listings.">
        <Input
          value={values.meta_product_category}
          placeholder="e.g. Clothing & Accessories"
          onValueChange={(meta_product_category) => onChange({ meta_product_category })}
        />
      </Field>
      <Field
        label="Tags"
        hint="Your own labels for grouping and filtering products."
        className="sm:col-span-2"
      >
        <Input
          value={values.tags}
          placeholder="Comma separated tags (e.g. summer, sale, new)"
          onValueChange={(tags) => onChange({ tags })}
        />
      </Field>
    </>
  )
}
