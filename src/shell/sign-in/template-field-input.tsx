/*
 * Picks the control for a question from `field.type` and reports each change through `onChange`.
 * Files go to a component of their own and checkboxes are laid out here, while the rest share one
 * labelled field around a select or a plain input.
 */
import { useId } from 'react'
import { Checkbox } from '@/ui/checkbox'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import type { TemplateFieldProps } from './template-field-props'
import { TemplateFileField } from './template-file-field'

/** One question of an application, by its type. */
export function TemplateFieldInput(props: TemplateFieldProps) {
  const { field, value, error, onChange } = props
  // Called before the returns below, since hooks must run in the same order on each render.
  const errorId = useId()
  if (field.type === 'file_url') return <TemplateFileField {...props} />
  if (field.type === 'checkbox') {
    // No `Field` surrounds the checkbox, so the asterisk, the error text and the link between the
    // two are made here. Only `true` counts as ticked, so an answer of '' shows an empty box.
    return (
      <div>
        <Checkbox
          checked={value === true}
          onCheckedChange={onChange}
          label={field.required ? `${field.label} *` : field.label}
          hint={field.help}
          aria-invalid={error ? true : undefined}
          aria-errormessage={error && errorId}
        />
        {error && (
          <p id={errorId} role="alert" className="mt-1.5 text-danger-ink text-xs">
            {error}
          </p>
        )}
      </div>
    )
  }
  // These controls work with text, so the answer is converted. `step="any"` lets a number input
  // accept decimals, which the browser's default step of 1 would mark as invalid.
  const control = { size: 'lg', value: String(value), onValueChange: onChange } as const
  return (
    <Field label={field.label} required={field.required} hint={field.help} error={error}>
      {field.type === 'select' ? (
        <Select
          {...control}
          options={[
            { value: '', label: 'Select…' },
            ...(field.options ?? []).map((option) => ({ value: option, label: option })),
          ]}
        />
      ) : (
        <Input {...control} type={field.type} step="any" />
      )}
    </Field>
  )
}
