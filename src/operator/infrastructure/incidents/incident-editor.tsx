/*
 * Edits one incident, new or existing, in a form checked by `incidentSchema`. The caller supplies
 * the starting values and the save function, so the editor itself doesn't know whether it creates
 * or updates. The affected services are toggle buttons that write to the form by hand, since they
 * are not ordinary inputs.
 */
import { API_WORKER_LABELS } from '@/foundation/deployment/api-workers'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { INCIDENT_SEVERITIES, INCIDENT_STATUSES, type IncidentForm, incidentSchema } from './incident-form'

/**
 * The gateway is not taken from the worker labels but added in front, so that an incident can name
 * it too. Keys are what gets stored; labels are only shown.
 */
const SERVICES = Object.entries({ gateway: 'Gateway', ...API_WORKER_LABELS })
/**
 * The stored words double as the visible text, so renaming a status in the schema also changes the
 * menu.
 */
const optionsOf = (values: readonly string[]) => values.map((value) => ({ value, label: value }))

/**
 * `onSave` returns a promise, which lets the form stay in its submitting state, with Cancel
 * disabled and Save busy, until saving is over.
 */
interface IncidentEditorProps {
  initial: IncidentForm
  onSave: (form: IncidentForm) => Promise<unknown>
  onCancel: () => void
}

export function IncidentEditor({ initial, onSave, onCancel }: IncidentEditorProps) {
  // `initial` serves as default values, so an editor for another incident should be mounted
  // afresh, for example with a different key.
  const form = useZodForm({ schema: incidentSchema, defaultValues: initial, onSubmit: onSave })
  // `watch` subscribes to the field, so a toggle redraws the buttons with their new pressed state.
  const affected = form.watch('affected_workers')
  // Builds a new array each time instead of changing the watched one. With `['gateway']`, toggling
  // `gateway` gives an empty list; toggling another key appends it, so a key is not added twice.
  const toggle = (key: string) =>
    form.setValue(
      'affected_workers',
      affected.includes(key) ? affected.filter((other) => other !== key) : [...affected, key],
    )
  // The schema accepts an empty title, so the Save button is what asks for one: a title of spaces
  // trims to nothing and leaves it disabled.
  return (
    <Form form={form} className="py-4">
      <TextField
        form={form}
        name="title"
        label="Title"
        required
        autoFocus
        placeholder="e.g. Elevated error rates on Orders"
      />
      <TextareaField
        form={form}
        name="body"
        label="Message"
        rows={3}
        placeholder="What's happening + what you're doing about it."
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField form={form} name="status" label="Status" options={optionsOf(INCIDENT_STATUSES)} />
        <SelectField form={form} name="severity" label="Severity" options={optionsOf(INCIDENT_SEVERITIES)} />
      </div>
      <fieldset>
        <legend className="mb-1.5 font-medium text-sm">Affected services</legend>
        <div className="flex flex-wrap gap-1.5">
          {SERVICES.map(([key, label]) => (
            <Button
              key={key}
              size="sm"
              aria-pressed={affected.includes(key)}
              className="aria-pressed:border-brand-600 aria-pressed:bg-brand-50 aria-pressed:text-brand-700"
              onClick={() => toggle(key)}
            >
              {label}
            </Button>
          ))}
        </div>
      </fieldset>
      <div className="flex flex-wrap justify-end gap-2">
        <Button disabled={form.isSubmitting} onClick={onCancel}>
          Cancel
        </Button>
        <Button
          type="submit"
          variant="primary"
          busy={form.isSubmitting}
          disabled={!form.watch('title').trim()}
        >
          {form.isSubmitting ? 'Saving…' : 'Save'}
        </Button>
      </div>
    </Form>
  )
}
