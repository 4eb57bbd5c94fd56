import { useRef, useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { humanizeSnakeCase } from '@/foundation/text/words'
import {
  CUSTOM_FIELD_CHOICE_TYPES,
  CUSTOM_FIELD_TYPE_LABELS,
  CUSTOM_FIELD_TYPE_OPTIONS,
  type CustomFieldEntity,
  type CustomFieldType,
  customFieldKeyFromLabel,
  parseCustomFieldChoices,
  setCustomFieldDefinition,
} from '@/services/custom-fields'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'

export interface InlineCustomFieldCreatorProps {
  storeId: string
  entityType: CustomFieldEntity
  onCancel: () => void
  onCreated: () => Promise<void>
}

const isType = (value: string): value is CustomFieldType => value in CUSTOM_FIELD_TYPE_LABELS

/** Gives every record of a kind one more field, from the record that someone is filling in. */
export function InlineCustomFieldCreator({
  storeId,
  entityType,
  onCancel,
  onCreated,
}: InlineCustomFieldCreatorProps) {
  const [name, setName] = useState('')
  const [type, setType] = useState<CustomFieldType>('text')
  const [options, setOptions] = useState('')
  const input = useRef<HTMLInputElement>(null)
  const hasChoices = CUSTOM_FIELD_CHOICE_TYPES.includes(type)

  /** Returns the error to show, or '' once the field is added. */
  async function add(): Promise<string> {
    const fieldLabel = name.trim()
    if (!fieldLabel) return 'Give the field a name.'
    const fieldName = customFieldKeyFromLabel(fieldLabel)
    if (!fieldName) return 'Start the name with a letter.'
    const fieldOptions = parseCustomFieldChoices(type, options)
    if (hasChoices && fieldOptions.length === 0) return 'Add at least one choice.'
    const answer = await setCustomFieldDefinition({
      storeId,
      entityType,
      fieldName,
      fieldLabel,
      fieldType: type,
      fieldOptions,
      isNew: true,
    })
    if (!answer.ok) return answer.error || 'Could not add the field'
    await onCreated()
    return ''
  }

  const {
    mutate: submit,
    isPending: adding,
    data: error,
  } = useAppMutation({
    mutationFn: () => add().catch(() => 'Could not add the field'),
    onSuccess: () => input.current?.focus(),
  })

  return (
    <section className="flex flex-col gap-4 rounded-lg border border-line bg-canvas p-4">
      <h4 className="font-medium text-sm">Add a field</h4>
      {error && <Notice tone="danger">{error}</Notice>}
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label="Name">
          <Input
            ref={input}
            autoFocus
            value={name}
            placeholder="Buyer PO number"
            onValueChange={setName}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return
              // It would send the form of the record instead.
              event.preventDefault()
              if (!adding) submit()
            }}
          />
        </Field>
        <Field label="Kind of information">
          <Select
            options={CUSTOM_FIELD_TYPE_OPTIONS}
            value={type}
            onValueChange={(next) => isType(next) && setType(next)}
          />
        </Field>
      </div>
      {hasChoices && (
        <Field label="Choices" hint="One per line.">
          <Textarea value={options} placeholder={'Standard\nExpress'} onValueChange={setOptions} />
        </Field>
      )}
      <p className="text-ink-faint text-xs">
        Added for every {humanizeSnakeCase(entityType)} record, and private until you publish it in Settings →
        Custom Fields.
      </p>
      <div className="flex gap-2">
        <Button variant="primary" size="sm" busy={adding} onClick={() => submit()}>
          {adding ? 'Adding…' : 'Add field'}
        </Button>
        <Button size="sm" variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
      </div>
    </section>
  )
}
