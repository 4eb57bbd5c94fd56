/*
 * Lays out the fields that describe a product to the storefront and sales channels: whether it is
 * online, its condition and codes, the listing details, and its weight and size. It keeps no
 * state; each field reads and writes the form passed in, and the messages come from that form's
 * schema.
 */
import { NumberField, SelectField, TextField } from '@/shared/forms/fields'
import { formPart } from '@/shared/forms/use-zod-form'
import { CONDITIONS } from './conditions'
import { ListingFields } from './listing-fields'
import { OnlineSwitch } from './online-switch'
import type { ProductForm } from './product-form'

/** A product's details for the storefront and other sales channels. */
export function ProductOnlineFields({ form }: { form: ProductForm }) {
  // `OnlineSwitch` and `ListingFields` are typed for a smaller form than this one, so they get it
  // through `formPart`. The other fields bind directly, and their `name` must be a key of
  // `ProductInput`.
  return (
    <div className="flex flex-col gap-4">
      <OnlineSwitch form={formPart(form)} />
      <div className="grid items-start gap-4 border-line-soft border-t pt-4 sm:grid-cols-2">
        <SelectField
          form={form}
          name="condition"
          label="Condition"
          options={CONDITIONS}
          hint="Item condition reported to sales channels."
        />
        <TextField
          form={form}
          name="gtin"
          label="GTIN (UPC / EAN)"
          hint="The manufacturer barcode (optional; improves channel matching)."
          placeholder="Global Trade Item Number"
          data-code
          inputClassName="font-mono"
        />
        <TextField
          form={form}
          name="mpn"
          label="MPN"
          hint="The maker's own part number. Used when a product has no GTIN."
          placeholder="Manufacturer part number"
          data-code
          inputClassName="font-mono"
        />
        <ListingFields form={formPart(form)} />
      </div>
      <div className="grid items-start gap-4 border-line-soft border-t pt-4 sm:grid-cols-2">
        <NumberField
          form={form}
          name="weight_grams"
          label="Weight (grams)"
          hint="Shipped weight, sent along in your product feed."
          min={0}
          placeholder="e.g. 500"
        />
        <TextField
          form={form}
          name="dimensions_cm"
          label="Dimensions (cm)"
          hint="Length, width and height of the packed item."
          placeholder="e.g. 20x15x5"
        />
      </div>
    </div>
  )
}
