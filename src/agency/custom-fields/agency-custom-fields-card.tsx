/*
 * Lists the custom fields an agency gives to all its stores and lets fields be added or removed.
 * The card owns the list query, the removal and the state that opens the form; the form owns the
 * adding and reports back through `onClose`. Both mutations invalidate the same query key, so the
 * list is read again after a change. Their errors appear as notices in the card or form instead of
 * toasts. The buttons for adding and removing sit inside `ManagersOnly`, while the list itself
 * does not.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import {
  CUSTOM_FIELD_CHOICE_TYPES,
  CUSTOM_FIELD_ENTITY_OPTIONS,
  CUSTOM_FIELD_TYPE_OPTIONS,
  type CustomFieldEntity,
} from '@/services/custom-fields'
import { CheckboxField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { Skeleton } from '@/ui/skeleton'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { FailureNotice } from '../failure-notice'
import { ManagersOnly } from '../managers-only'
import { TitledCell } from '../titled-cell'
import {
  type AgencyCustomFieldSummary,
  agencyCustomFieldsQuery,
  provisionAgencyCustomField,
  withdrawAgencyCustomField,
} from './custom-fields-service'
import { fieldSchema, type NewAgencyField } from './field-schema'

/**
 * Falls back to the raw value, so an entry that has no option here still shows something readable
 * instead of a blank.
 */
const labelIn = (options: { value: string; label: string }[], raw: string) =>
  options.find(({ value }) => value === raw)?.label ?? raw

/**
 * Flags that are off leave `false` in the array, and the filter drops them before joining. A field
 * that is required but not public gives its type label, 'required' and false, which reads as the
 * label, a dot and "required".
 */
const describe = ({ field_type, is_required, is_public }: AgencyCustomFieldSummary) =>
  [
    labelIn(CUSTOM_FIELD_TYPE_OPTIONS, field_type),
    is_required && 'required',
    is_public && 'shown to shoppers',
  ]
    .filter(Boolean)
    .join(' · ')

/**
 * The first column is hidden on mobile because the list's `primary` and `secondary` already carry
 * the same label and description there.
 */
const COLUMNS: DataListColumn<AgencyCustomFieldSummary>[] = [
  {
    key: 'field',
    header: 'Field',
    mobile: 'hidden',
    cell: (field) => <TitledCell title={field.field_label} detail={describe(field)} />,
  },
  { key: 'on', header: 'On', cell: ({ entity_type }) => labelIn(CUSTOM_FIELD_ENTITY_OPTIONS, entity_type) },
  { key: 'clients', header: 'Clients', numeric: true, cell: ({ stores }) => stores },
]

interface FieldFormProps {
  agencyId: string
  /**
   * Preselected record type. It is read as a default value when the form mounts, so a later change
   * of this prop is not meant to alter an open form.
   */
  record: CustomFieldEntity
  /** Called with the record type that was chosen last, the next form's default. */
  onClose: (record: CustomFieldEntity) => void
}

function FieldForm({ agencyId, record, onClose }: FieldFormProps) {
  // The form closes only after a successful request; a failed one leaves it open with everything
  // typed still there and the error shown above the buttons.
  const add = useAppMutation({
    mutationFn: (field: NewAgencyField) => provisionAgencyCustomField(agencyId, field),
    invalidates: [agencyCustomFieldsQuery(agencyId).queryKey],
    errorToast: false,
    // The second argument is the submitted input, so the record type handed back is the one that
    // was really sent, even if the select has changed since.
    onSuccess: (_, { entity_type }) => onClose(entity_type),
  })
  // The values here are the form's raw input. The schema adds `field_name` and `field_options` on
  // submit and takes `choices` out, so the mutation receives a different shape. The choices box is
  // rendered only for the types that need it, following the watched `field_type`.
  const form = useZodForm({
    schema: fieldSchema,
    defaultValues: {
      field_label: '',
      entity_type: record,
      field_type: 'text',
      choices: '',
      is_required: false,
      is_public: false,
    },
    onSubmit: add.mutateAsync,
  })
  return (
    <Form form={form}>
      <div className="grid gap-4 sm:grid-cols-3">
        <TextField
          form={form}
          name="field_label"
          label="Field name"
          placeholder="Account manager"
          autoFocus
        />
        <SelectField form={form} name="entity_type" label="Record" options={CUSTOM_FIELD_ENTITY_OPTIONS} />
        <SelectField
          form={form}
          name="field_type"
          label="Kind of information"
          options={CUSTOM_FIELD_TYPE_OPTIONS}
        />
      </div>
      {CUSTOM_FIELD_CHOICE_TYPES.includes(form.watch('field_type')) && (
        <TextareaField
          form={form}
          name="choices"
          label="Choices"
          rows={3}
          placeholder={'Standard\nExpress'}
          hint="One per line."
        />
      )}
      <CheckboxField form={form} name="is_required" label="Must be filled in" />
      <CheckboxField
        form={form}
        name="is_public"
        label="Show this to shoppers"
        hint="Leave off for anything internal to your clients’ businesses."
      />
      <FailureNotice error={add.error} fallback="Could not add the field" />
      <div className="flex gap-2">
        <Button type="submit" variant="primary" busy={add.isPending}>
          {add.isPending ? 'Adding…' : 'Add to every client'}
        </Button>
        <Button onClick={() => onClose(form.getValues('entity_type'))}>Cancel</Button>
      </div>
    </Form>
  )
}

export function AgencyCustomFieldsCard({ agencyId }: { agencyId: string }) {
  const query = useQuery(agencyCustomFieldsQuery(agencyId))
  // Both values live together because closing the form also records what was chosen in it. The
  // form unmounts on closing, so the record type has to be kept here: whoever adds or cancels with
  // another type selected finds that type preselected the next time. The first form starts with
  // 'online_orders'.
  const [{ isAdding, record }, setForm] = useState<{ isAdding: boolean; record: CustomFieldEntity }>({
    isAdding: false,
    record: 'online_orders',
  })
  const { confirm, dialog } = useConfirmDialog()
  // The mutation's input is the row object itself. The list compares `remove.pendingInput` with
  // each row by identity, so only the button of the field being removed looks busy; passing a copy
  // or just a name would break that comparison.
  const remove = useAppMutation({
    mutationFn: (field: AgencyCustomFieldSummary) => withdrawAgencyCustomField(agencyId, field),
    invalidates: [agencyCustomFieldsQuery(agencyId).queryKey],
    errorToast: false,
  })
  // Nothing is sent until the dialog's promise resolves with a confirmation. `undo` is null
  // because what was recorded in the field goes with it. The dialog element has to stay rendered
  // at the end of the card, or the question would never appear.
  async function askToRemove(field: AgencyCustomFieldSummary) {
    const isConfirmed = await confirm({
      title: `Remove "${field.field_label}" from every client?`,
      message: 'The field and everything recorded in it are removed from every store you run.',
      confirmLabel: 'Remove from all clients',
      tone: 'danger',
      undo: null,
    })
    // The removal isn't awaited here; its failure reaches the user through `remove.error` above
    // the list.
    if (isConfirmed) remove.mutate(field)
  }
  return (
    <Card
      title="Fields for every client"
      description={
        <span className="block max-w-2xl">
          Information you want every store on your platform to record — a case reference, an account manager,
          a delivery window. Clients fill these in but cannot rename or remove them, and a client you add
          later gets them automatically.
        </span>
      }
      actions={
        !isAdding && (
          <ManagersOnly>
            <Button icon={<Plus />} onClick={() => setForm({ isAdding: true, record })}>
              Add a field
            </Button>
          </ManagersOnly>
        )
      }
    >
      <div className="flex flex-col gap-4">
        <FailureNotice error={remove.error} fallback="Could not remove the field" />
        <QueryState
          query={query}
          loading={<Skeleton className="h-5" />}
          errorTitle="Could not load your fields"
          empty={!isAdding && <p className="text-ink-soft text-sm">You have not added any yet.</p>}
        >
          {(fields) => (
            <ResponsiveDataList
              label="Fields for every client"
              items={fields}
              rowKey={({ entity_type, field_name }) => `${entity_type}:${field_name}`}
              columns={COLUMNS}
              primary={({ field_label }) => field_label}
              secondary={describe}
              actionsHeader="Actions"
              actions={(field) => (
                <ManagersOnly>
                  <IconButton
                    label={`Remove ${field.field_label}`}
                    icon={<Trash2 />}
                    busy={remove.pendingInput === field}
                    onClick={() => askToRemove(field)}
                  />
                </ManagersOnly>
              )}
            />
          )}
        </QueryState>
        {isAdding && (
          <FieldForm
            agencyId={agencyId}
            record={record}
            onClose={(chosen) => setForm({ isAdding: false, record: chosen })}
          />
        )}
      </div>
      {dialog}
    </Card>
  )
}
