import { Select } from '@/ui/select'

interface ChoiceSelectProps<Value extends string> {
  label: string
  title?: string
  options: readonly { value: Value; label: string }[]
  value: Value
  onValueChange: (value: Value) => void
}

/** A select for a page's header: as wide as its options, and typed by their values. */
export function ChoiceSelect<Value extends string>({
  label,
  onValueChange,
  ...props
}: ChoiceSelectProps<Value>) {
  return (
    <Select
      {...props}
      aria-label={label}
      className="w-auto"
      onValueChange={(next) => {
        const chosenOption = props.options.find((option) => option.value === next)
        if (chosenOption) onValueChange(chosenOption.value)
      }}
    />
  )
}
