/*
 * Offers three product conditions in a select and reports the choice to the parent, which holds
 * the value.
 */
import type { Condition } from '@/services/products/product-records'
import { Field } from '@/ui/field'
import { Select } from '@/ui/select'

const CONDITIONS: readonly { value: Condition; label: string }[] = [
  { value: 'new', label: 'New' },
  { value: 'refurbished', label: 'Refurbished' },
  { value: 'used', label: 'Used' },
]

export interface ConditionFieldProps {
  value: string
  onChange: (condition: Condition) => void
  hint?: string
}

export function ConditionField({ value, onChange, hint }: ConditionFieldProps) {
  return (
    <Field label="Condition" hint={hint}>
      <Select
        options={CONDITIONS}
        value={value}
        onValueChange={(next) => {
          // The select's value is looked up in the list, which narrows it to Condition without a
          // cast; one that isn't listed is ignored.
          const chosen = CONDITIONS.find((one) => one.value === next)
          if (chosen) onChange(chosen.value)
        }}
      />
    </Field>
  )
}
