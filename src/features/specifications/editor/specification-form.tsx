/*
 * Lays out a template's fields as a form and submits the whole sheet. The form state holds the
 * values by position; the schema checks them and turns them back into named entries before
 * onSubmit receives them. Whether there are unsaved changes is tracked by the parent, which is
 * told through onEdit and passes the answer back as isChanged. The fields scroll while the row of
 * buttons stays in view.
 */
import { Save } from 'lucide-react'
import type { ReactNode } from 'react'
import type {
  SpecificationData,
  SpecificationTemplate,
} from '@/services/specifications/specification-records'
import { ControlField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { SpecFieldInput } from './field-inputs'
import { formValuesOf, sheetSchema } from './sheet-rules'

interface SpecificationFormProps {
  template: SpecificationTemplate
  /** Read once: give the form a new key to start it from other values. */
  initialData: SpecificationData
  /**
   * Together with isDraft this decides whether saving is possible: a draft can be saved as it is,
   * anything else needs an edit first.
   */
  isChanged: boolean
  /** Stored, but not shown to shoppers until it is saved here. */
  isDraft: boolean
  /**
   * Blocks both buttons while the parent saves or copies.
   */
  isBusy: boolean
  /**
   * Called at each change of a value, not just the first, so it must be cheap to repeat.
   */
  onEdit: () => void
  /**
   * Receives the parsed sheet by field name, including the stored entries that belong to no field
   * of the template.
   */
  onSubmit: (values: SpecificationData) => unknown
  onCancel: () => void
  /** Shown under the fields. */
  children: ReactNode
}

export function SpecificationForm({
  template,
  initialData,
  isChanged,
  isDraft,
  isBusy,
  onEdit,
  onSubmit,
  onCancel,
  children,
}: SpecificationFormProps) {
  const { fields } = template
  // Schema and starting values come from the same fields and the same data, so position 2 means
  // the same field in both, and in the input named values.2 below. Reordering one of them alone
  // would store values under the wrong names.
  const form = useZodForm({
    schema: sheetSchema(fields, initialData),
    defaultValues: formValuesOf(fields, initialData),
    onSubmit,
  })
  return (
    <Form form={form} className="min-h-0 flex-1 gap-0">
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-5">
        <div>
          <h3 className="font-semibold text-ink text-sm">{template.name}</h3>
          <p className="text-ink-soft text-sm">Fill out the specifications for this product</p>
        </div>
        <div className="grid gap-4 sm:grid-cols-2">
          {fields.map((field, at) => (
            <ControlField
              key={field.id}
              form={form}
              name={`values.${at}`}
              label={
                <>
                  {field.field_label}
                  {field.unit_type && (
                    <span className="font-normal text-ink-faint text-xs"> ({field.unit_type})</span>
                  )}
                </>
              }
              required={field.is_required}
              hint={field.help_text}
              className={field.field_type === 'textarea' ? 'sm:col-span-2' : undefined}
            >
              {({ value, onValueChange }) => (
                <SpecFieldInput
                  field={field}
                  value={value}
                  onValueChange={(next) => {
                    // Runs when the control reports a change, not when the form is filled at the
                    // start, so a brand put in beforehand doesn't count as an unsaved edit.
                    onValueChange(next)
                    onEdit()
                  }}
                />
              )}
            </ControlField>
          ))}
        </div>
        {children}
      </div>
      <div className="flex flex-wrap items-center justify-end gap-2 border-line-soft border-t px-5 pt-3 pb-[calc(0.75rem+var(--safe-bottom))]">
        {(isChanged || isDraft) && (
          <p className="mr-auto text-sm text-warning-ink max-sm:w-full">
            {isChanged ? 'You have unsaved changes' : 'Shoppers see this draft once you save it'}
          </p>
        )}
        <Button disabled={isBusy} onClick={onCancel}>
          Cancel
        </Button>
        <Button
          type="submit"
          variant="primary"
          icon={<Save />}
          busy={isBusy}
          disabled={!isChanged && !isDraft}
        >
          Save Specifications
        </Button>
      </div>
    </Form>
  )
}
