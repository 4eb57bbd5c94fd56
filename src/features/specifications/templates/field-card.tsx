/*
 * Edits one field of a specification template as part of a larger form. FieldCard binds its inputs
 * to the form paths under its own index and leaves moving and removing to the parent's callbacks.
 * It watches the field type, since the options input shows just for select and multiselect.
 * OptionsInput keeps the text being typed to itself and reports each new list through
 * onValueChange, so the form owns the options.
 */
import { ArrowDown, ArrowUp, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useWatch } from 'react-hook-form'
import { fieldNameFromLabel } from '@/foundation/text/slug'
import { capitalize } from '@/foundation/text/words'
import { SPEC_FIELD_TYPES } from '@/services/specifications/specification-records'
import { CheckboxField, ControlField, SelectField, TextField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { RemovableChip } from '../removable-chip'
import { type TemplateForm, withOptions } from './template-form'

const TYPES = SPEC_FIELD_TYPES.map((type) => ({
  value: type,
  label: capitalize(type),
}))

/**
 * Options are told apart by their text, which is the React key and also what removal filters on,
 * so the list must not hold the same text twice.
 */
function OptionsInput({
  value,
  onValueChange,
}: {
  value: string[]
  onValueChange: (options: string[]) => void
}) {
  // Text that isn't an option yet. It stays out of the form's value until Enter or a comma is
  // pressed, and data-waits-for marks the input meanwhile.
  const [newOption, setNewOption] = useState('')
  return (
    <>
      {value.length > 0 && (
        <div className="flex flex-wrap gap-1">
          {value.map((option) => (
            <RemovableChip
              key={option}
              text={option}
              onRemove={() => onValueChange(value.filter((other) => other !== option))}
            />
          ))}
        </div>
      )}
      <Input
        placeholder="Type and press Enter or comma..."
        value={newOption}
        data-waits-for={newOption.trim() ? 'Enter' : undefined}
        onValueChange={setNewOption}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' && event.key !== ',') return
          // Keeps Enter from submitting a surrounding form and the comma from being typed into the
          // input that is about to be cleared.
          event.preventDefault()
          onValueChange(withOptions(value, newOption))
          setNewOption('')
        }}
      />
    </>
  )
}

/**
 * at counts from zero, and onMove takes the index to move to, not a distance. The first and last
 * card disable the button that would leave the list.
 */
interface FieldCardProps {
  form: ZodForm<TemplateForm>
  at: number
  isLast: boolean
  onMove: (to: number) => void
  onRemove: () => void
}

/**
 * Typing a label overwrites field_name with the name derived from it, which is why that input is
 * read-only.
 */
export function FieldCard({ form, at, isLast, onMove, onRemove }: FieldCardProps) {
  // The const assertion keeps the literal type, so the names built from this path still check as
  // paths of the form.
  const path = `fields.${at}` as const
  const type = useWatch({ control: form.control, name: `${path}.field_type` })
  return (
    <fieldset
      aria-label={`Field ${at + 1}`}
      className="grid min-w-0 gap-3 rounded-lg border border-line p-3 sm:grid-cols-6"
    >
      <div className="flex items-center gap-1 sm:col-span-6">
        <p className="mr-auto font-medium text-ink text-sm">Field {at + 1}</p>
        <IconButton
          size="sm"
          label="Move up"
          icon={<ArrowUp />}
          disabled={at === 0}
          onClick={() => onMove(at - 1)}
        />
        <IconButton
          size="sm"
          label="Move down"
          icon={<ArrowDown />}
          disabled={isLast}
          onClick={() => onMove(at + 1)}
        />
        <IconButton size="sm" label="Remove field" icon={<Trash2 />} onClick={onRemove} />
      </div>
      <TextField
        form={form}
        name={`${path}.field_label`}
        label="Field Label"
        required
        placeholder="e.g., Screen Size"
        className="sm:col-span-2"
        onValueChange={(label) => form.setValue(`${path}.field_name`, fieldNameFromLabel(label))}
      />
      <TextField
        form={form}
        name={`${path}.field_name`}
        label="Field Name (auto-generated)"
        readOnly
        className="sm:col-span-2"
      />
      <SelectField
        form={form}
        name={`${path}.field_type`}
        label="Field Type"
        options={TYPES}
        className="sm:col-span-2"
      />
      <TextField
        form={form}
        name={`${path}.placeholder_text`}
        label="Placeholder Text"
        placeholder="e.g., Enter screen size"
        className="sm:col-span-3"
      />
      <TextField
        form={form}
        name={`${path}.help_text`}
        label="Help Text"
        placeholder="e.g., Diagonal measurement in inches"
        className="sm:col-span-3"
      />
      {(type === 'select' || type === 'multiselect') && (
        <ControlField
          form={form}
          name={`${path}.field_options`}
          label="Options (press Enter or comma to add)"
          hint="Tip: You can also paste comma-separated values"
          className="sm:col-span-6"
        >
          {(control) => <OptionsInput {...control} />}
        </ControlField>
      )}
      <CheckboxField
        form={form}
        name={`${path}.is_required`}
        label="Required field"
        className="sm:col-span-6"
      />
    </fieldset>
  )
}
