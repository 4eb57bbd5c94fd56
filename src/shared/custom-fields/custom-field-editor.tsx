import { useState } from 'react'
import type { Json } from '@/foundation/backend/database'
import type { CustomFieldDefinition, CustomFieldPendingValue } from '@/services/custom-fields'
import { Checkbox } from '@/ui/checkbox'
import { DateInput } from '@/ui/date-input'
import { useFieldLabelId } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'

export interface CustomFieldEditorProps {
  definition: CustomFieldDefinition
  value: Json
  onChange: (pending: CustomFieldPendingValue) => void
}

const textOf = (value: Json) => (value === null ? '' : String(value))
const choices = (options: readonly { value: string; label: string }[]) => [
  { value: '', label: 'Not set' },
  ...options,
]
/** A record may still have a choice that the field no longer offers. */
const optionsOf = ({ field_options }: CustomFieldDefinition, chosen: readonly Json[]) => [
  ...new Set([...field_options, ...chosen.map(String)]),
]
const YES_OR_NO = choices([
  { value: 'true', label: 'Yes' },
  { value: 'false', label: 'No' },
])

function parsed(text: string): CustomFieldPendingValue {
  try {
    return { valueJson: JSON.parse(text) }
  } catch {
    return { value: text }
  }
}

function Choices({ definition, value, onChange }: CustomFieldEditorProps) {
  const chosenOptions = Array.isArray(value) ? value : []
  const offeredOptions = chosenOptions.filter((one) => definition.field_options.includes(String(one)))
  return (
    <fieldset aria-labelledby={useFieldLabelId()} className="flex flex-wrap gap-x-5 gap-y-2">
      {optionsOf(definition, chosenOptions).map((option) => (
        <Checkbox
          key={option}
          label={option}
          checked={chosenOptions.includes(option)}
          onCheckedChange={(checked) =>
            onChange({
              valueJson: checked
                ? [...offeredOptions, option]
                : offeredOptions.filter((one) => one !== option),
            })
          }
        />
      ))}
    </fieldset>
  )
}

/** Reformatted only on blur: on the way to 1.05 it would turn "1.0" into "1". */
function StructuredText({ value, onChange }: CustomFieldEditorProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Textarea
      className="font-mono"
      value={typed ?? (typeof value === 'string' ? value : JSON.stringify(value, null, 2))}
      onValueChange={(text) => {
        setTyped(text)
        onChange(parsed(text))
      }}
      onBlur={() => setTyped(null)}
    />
  )
}

/** The control that fits the kind of information. */
export function CustomFieldEditor(props: CustomFieldEditorProps) {
  const { definition, value, onChange } = props
  const placeholder = definition.placeholder_text ?? undefined
  const setText = (text: string) => onChange({ value: text || null })
  switch (definition.field_type) {
    case 'textarea':
      return (
        <Textarea
          value={textOf(value)}
          placeholder={placeholder}
          onValueChange={(text) => onChange({ value: text })}
        />
      )
    case 'boolean':
      return <Select options={YES_OR_NO} value={textOf(value)} onValueChange={setText} />
    case 'select':
      return (
        <Select
          options={choices(
            optionsOf(definition, value ? [value] : []).map((option) => ({ value: option, label: option })),
          )}
          value={textOf(value)}
          onValueChange={setText}
        />
      )
    case 'multiselect':
      return <Choices {...props} />
    case 'json':
    case 'dimensions':
    case 'weight':
      return <StructuredText {...props} />
    case 'date':
      return <DateInput value={textOf(value)} onValueChange={setText} />
    default:
      return (
        <Input
          type={definition.field_type === 'number' ? 'number' : 'text'}
          step="any"
          value={textOf(value)}
          placeholder={placeholder}
          onValueChange={setText}
        />
      )
  }
}
