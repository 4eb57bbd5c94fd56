/*
 * Shows the known barcode formats in a labelled select that holds no state: the caller passes the
 * value and stores the change.
 */
import { BARCODE_TYPES, type BarcodeType } from '@/services/products/barcode-types'
import { Field } from '@/ui/field'
import { Select } from '@/ui/select'

export interface BarcodeFormatFieldProps {
  label: string
  hint?: string
  value: BarcodeType
  onChange: (type: BarcodeType) => void
}

export function BarcodeFormatField({ label, hint, value, onChange }: BarcodeFormatFieldProps) {
  return (
    <Field label={label} hint={hint} className="sm:max-w-64">
      <Select
        options={BARCODE_TYPES}
        value={value}
        onValueChange={(next) => {
          // Looking the choice up in the list gives `onChange` a `BarcodeType`. A value that isn't
          // listed changes nothing.
          const type = BARCODE_TYPES.find((one) => one.value === next)
          if (type) onChange(type.value)
        }}
      />
    </Field>
  )
}
