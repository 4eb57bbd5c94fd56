import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { NumberInput } from '@/ui/number-input'
import { ConditionField } from './condition-field'
import { ListingFields } from './listing-fields'
import { OnlineSwitch } from './online-switch'
import type { ProductFieldsProps } from './product-fields'

/** A product's details for the storefront and other sales channels. */
export function ProductOnlineFields({ draft, onChange }: Omit<ProductFieldsProps, 'errors'>) {
  return (
    <div className="flex flex-col gap-4">
      <OnlineSwitch
        checked={draft.is_online_enabled}
        onChange={(is_online_enabled) => onChange({ is_online_enabled })}
      />
      <div className="grid items-start gap-4 border-line-soft border-t pt-4 sm:grid-cols-2">
        <ConditionField
          value={draft.condition}
          onChange={(condition) => onChange({ condition })}
          hint="Item condition reported to sales channels."
        />
        <Field
          label="GTIN (UPC / EAN)"
          hint="The manufacturer barcode (optional; improves channel matching)."
        >
          <Input
            className="font-mono"
            value={draft.gtin}
            placeholder="Global Trade Item Number"
            onValueChange={(gtin) => onChange({ gtin })}
          />
        </Field>
        <Field label="MPN" hint="The maker's own part number. Used when a product has no GTIN.">
          <Input
            className="font-mono"
            value={draft.mpn}
            placeholder="Manufacturer part number"
            onValueChange={(mpn) => onChange({ mpn })}
          />
        </Field>
        <ListingFields values={draft} onChange={onChange} />
      </div>
      <div className="grid items-start gap-4 border-line-soft border-t pt-4 sm:grid-cols-2">
        <Field label="Weight (grams)" hint="Shipped weight, used to work out delivery rates.">
          <NumberInput
            min={0}
            value={draft.weight_grams}
            placeholder="e.g. 500"
            onValueChange={(weight_grams) => onChange({ weight_grams })}
          />
        </Field>
        <Field label="Dimensions (cm)" hint="Length, width and height of the packed item.">
          <Input
            value={draft.dimensions_cm}
            placeholder="e.g. 20x15x5"
            onValueChange={(dimensions_cm) => onChange({ dimensions_cm })}
          />
        </Field>
      </div>
    </div>
  )
}
