/*
 * Picks a control by field type and turns each edit into a pending value for the parent, which
 * must pass it back as value for the control to show it. Text goes out as value, lists and JSON
 * that parses as valueJson. StructuredText and NumberText also hold the text as typed, so that a
 * tidied value coming back doesn't disturb the typing.
 */
import { useState } from 'react'
import type { Json } from '@/foundation/backend/database'
import type { CustomFieldDefinition, CustomFieldPendingValue } from '@/services/custom-fields'
import { Checkbox } from '@/ui/checkbox'
import { DateInput } from '@/ui/date-input'
import { useFieldLabelId } from '@/ui/field'
import { Input } from '@/ui/input'
import { parseMoney } from '@/ui/money-text'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'
import { useMarkedNumber } from '@/ui/use-marked-number'

export interface CustomFieldEditorProps {
  definition: CustomFieldDefinition
  value: Json
  onChange: (pending: CustomFieldPendingValue) => void
}

/**
 * The controls need a string: null becomes an empty one, and a stored true becomes "true", which
 * matches an option of YES_OR_NO.
 */
const textOf = (value: Json) => (value === null ? '' : String(value))
/**
 * The empty value stands for no choice; setText turns it into null, so picking it clears the
 * field.
 */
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

/**
 * Half-typed JSON is an ordinary state here, not an error: it is passed on as text until it
 * parses.
 */
function parsed(text: string): CustomFieldPendingValue {
  try {
    return { valueJson: JSON.parse(text) }
  } catch {
    return { value: text }
  }
}

function Choices({ definition, value, onChange }: CustomFieldEditorProps) {
  // An unset field may arrive as an empty text, which counts as no choices.
  const chosenOptions = Array.isArray(value) ? value : []
  // Edits start from these, so the first one drops choices that are no longer offered. With Wool
  // and Linen offered and Wool and Silk stored, ticking Linen gives Wool and Linen.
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
  // Null while nobody is typing: a string value is then shown as it is, anything else as indented
  // JSON.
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

/** What the backend takes as a number. */
const isPlainNumber = (text: string) => /^-?(\d+|\d*\.\d+)$/.test(text)

/** "-2,25" and "+1.50" as plain numbers. What can't be read stays as it is, for the backend to refuse. */
function toPlainNumber(typed: string): string {
  // A text that is now plain is returned without parsing, because a JavaScript number would round
  // 8944501234567890123 and cut "1.50" to "1.5".
  const text = typed.trim().replace(/^\+/, '')
  // "-1.75 90" is two numbers.
  const number = isPlainNumber(text) || /\d\s+\d/.test(text) ? null : parseMoney(text, 6)
  return number === null ? text : String(number)
}

/** Holds text, unlike `NumberInput`: "-2.50" keeps its zero, and a serial number all of its digits. */
function NumberText({ definition, value, onChange }: CustomFieldEditorProps) {
  // Pairs the typed text with the value made from it. While the parent's value equals draft.value,
  // the typed text is shown: "-2,25" stays on screen although "-2.25" was passed on. Any other
  // value from the parent, such as after a discard, takes its place.
  const [draft, setDraft] = useState({ typed: '', value: '', isLeft: false })
  const text = textOf(value)
  // A stored text that is no number, from before the field became one, holds up no form.
  const isUnread = text !== '' && text === draft.value && !isPlainNumber(text)
  return (
    <Input
      {...useMarkedNumber({})}
      {...(isUnread && draft.isLeft && { 'aria-invalid': true })}
      data-unread={isUnread || undefined}
      autoComplete="off"
      className="tabular-nums"
      value={text === draft.value ? draft.typed : text}
      placeholder={definition.placeholder_text ?? undefined}
      onValueChange={(typed) => {
        const next = toPlainNumber(typed)
        setDraft({ typed, value: next, isLeft: false })
        // Only an empty text becomes null; "0" is a string with a character in it and stays.
        onChange({ value: next || null })
      }}
      onBlur={() => text === draft.value && setDraft({ typed: text, value: text, isLeft: true })}
    />
  )
}

/** The control that fits the kind of information. */
export function CustomFieldEditor(props: CustomFieldEditorProps) {
  const { definition, value, onChange } = props
  const placeholder = definition.placeholder_text ?? undefined
  // For the controls where an empty text means that the field isn't set.
  const setText = (text: string) => onChange({ value: text || null })
  switch (definition.field_type) {
    // An emptied text area passes on an empty text, not null.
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
      // An unset value adds no option of its own, as choices already supplies the empty one.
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
    case 'number':
      return <NumberText {...props} />
    // Field types without a case of their own are edited as one line of text.
    default:
      return <Input value={textOf(value)} placeholder={placeholder} onValueChange={setText} />
  }
}
