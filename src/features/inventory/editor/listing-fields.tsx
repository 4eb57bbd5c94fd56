/*
 * Renders three text fields bound by name to the product form, which holds their values; nothing
 * is kept here. The tags are typed as one text, separated by commas. No element wraps the fields,
 * so the parent lays them out, and the column span of the tags takes effect only in a grid.
 */
import { TextField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import type { DetailsValues } from './shared-fields'

/** How marketplaces and the store's own search classify a product. */
export function ListingFields({ form }: { form: ZodForm<DetailsValues> }) {
  return (
    <>
      <TextField
        form={form}
        name="google_product_category"
        label="Google category"
        hint="Google's own category name for this product, if you list on Google."
        placeholder="e.g. Apparel & Accessories > Shoes"
      />
      <TextField
        form={form}
        name="meta_product_category"
        label="Meta category"
        hint="The equivalent category for Facebook and Instagram listings."
        placeholder="e.g. Clothing & Accessories"
      />
      <TextField
        form={form}
        name="tags"
        label="Tags"
        hint="Your own labels for grouping and filtering products."
        placeholder="Comma separated tags (e.g. summer, sale, new)"
        className="sm:col-span-2"
      />
    </>
  )
}
