/*
 * Shows options as checkboxes in a fieldset and leaves the chosen values to the caller, who gets a
 * new array at each change.
 */
import { Checkbox } from '@/ui/checkbox'
import { useFieldLabelId } from '@/ui/field'

interface CheckboxListProps {
  options: readonly { value: string; label: string }[]
  /** In the order in which they were ticked. */
  value: string[]
  onValueChange: (value: string[]) => void
}

export function CheckboxList({ options, value, onValueChange }: CheckboxListProps) {
  // Ticking appends and unticking filters: with ['b'] chosen, ticking a gives ['b', 'a'], whatever
  // the options' order.
  return (
    <fieldset aria-labelledby={useFieldLabelId()} className="flex flex-wrap gap-x-5 gap-y-2">
      {options.map((option) => (
        <Checkbox
          key={option.value}
          label={option.label}
          checked={value.includes(option.value)}
          onCheckedChange={(checked) =>
            onValueChange(checked ? [...value, option.value] : value.filter((one) => one !== option.value))
          }
        />
      ))}
    </fieldset>
  )
}
