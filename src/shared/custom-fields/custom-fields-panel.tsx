/*
 * Shows a record's custom fields, lays unsaved edits over the loaded values, and saves them. Edits
 * gather in pending by field name, while seen keeps the value that each edit began from. With an
 * entityId, save merges the edits against freshly read values, sends them, refetches, and then
 * drops what was sent. Without one, change hands the edits to onPendingChange and saving is left
 * to the parent.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import {
  type CustomFieldDefinition,
  type CustomFieldEntity,
  type CustomFieldErrors,
  type CustomFieldPendingValue,
  type CustomFieldPendingValues,
  formatCustomFieldValue,
  getCustomFieldsForEntity,
  getMissingRequiredCustomFields,
  saveCustomFieldValues,
} from '@/services/custom-fields'
import { CustomFieldEditor } from '@/shared/custom-fields/custom-field-editor'
import { customFieldsKey } from '@/shared/custom-fields/custom-fields-key'
import { InlineCustomFieldCreator } from '@/shared/custom-fields/inline-custom-field-creator'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { Spinner } from '@/ui/spinner'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'

export interface CustomFieldsPanelHandle {
  /** Saves what has been typed for a record that exists; returns whether all of it was taken. */
  save: () => Promise<boolean>
  /** Whether something typed isn't saved. */
  isChanged: () => boolean
}

export interface CustomFieldsPanelProps {
  storeId: string
  entityType: CustomFieldEntity
  /** Without one the record does not exist yet: the values are handed over instead of saved. */
  entityId?: string
  readOnly?: boolean
  title?: string
  /**
   * Gets the whole set of edits each time, not just the field that changed.
   */
  onPendingChange?: (values: CustomFieldPendingValues) => void
  externalErrors?: CustomFieldErrors
  ref?: Ref<CustomFieldsPanelHandle>
}

interface Loaded {
  definitions: CustomFieldDefinition[]
  /**
   * Messages by field name, for required fields that the stored record leaves empty.
   */
  missing: CustomFieldErrors
}

/**
 * One shared object, so that resetting to it twice in a row is no change to React.
 */
const NOTHING: CustomFieldPendingValues = {}

/**
 * A text edit has no valueJson and falls back to value, where null means cleared. An empty list is
 * kept as it is, since only null and undefined fall through.
 */
const editedValue = ({ value, valueJson }: CustomFieldPendingValue) => valueJson ?? value

async function load(
  storeId: string,
  entityType: CustomFieldEntity,
  entityId: string | undefined,
): Promise<Loaded> {
  // A record that does not exist yet has nothing stored to check, so nothing is reported missing
  // for it.
  const [definitions, missing] = await Promise.all([
    getCustomFieldsForEntity(storeId, entityType, entityId),
    entityId ? getMissingRequiredCustomFields({ storeId, entityType, entityId }) : {},
  ])
  return { definitions, missing }
}

/** The fields that a store has given its records, on the screen of one of them. */
export function CustomFieldsPanel(props: CustomFieldsPanelProps) {
  // Another record begins afresh, without what was typed for the one before.
  return <Panel key={`${props.storeId} ${props.entityType} ${props.entityId}`} {...props} />
}

function Panel({
  storeId,
  entityType,
  entityId,
  readOnly = false,
  title = 'Additional details',
  onPendingChange,
  externalErrors,
  ref,
}: CustomFieldsPanelProps) {
  // Decides whether fields can be added here, and whether the panel appears at all when there are
  // none.
  const mayDefine = usePermissions().hasPermission('manage_settings')
  const [pending, setPending] = useState(NOTHING)
  /** What the edited fields held when somebody began to edit them. */
  const seen = useRef<Record<string, unknown>>({})
  const [errors, setErrors] = useState<CustomFieldErrors>({})
  // Stays true after the first save; the word Saved is hidden whenever there are edits.
  const [isSaved, setIsSaved] = useState(false)
  const [creating, setCreating] = useState(false)
  // Counts entries, not differences: a field typed back to its old value is still a change.
  const isChanged = Object.keys(pending).length > 0
  useLeaveGuard(isChanged)
  useUnsavedChangesGuard(isChanged)
  // The key extends the shared one, so invalidating the shared key reaches this entry too.
  const { data, isPending, isLoadingError, refetch } = useQuery({
    queryKey: [...customFieldsKey(storeId, entityType, entityId), 'panel'],
    queryFn: () => load(storeId, entityType, entityId),
    enabled: Boolean(storeId),
    refetchOnMount: 'always',
  })

  // The form that collects the values may still hold those of the record before.
  useEffect(() => {
    // The callback should keep its identity between renders: a new function runs this again and
    // empties the parent's values, while the edits here remain.
    if (!entityId) onPendingChange?.(NOTHING)
  }, [entityId, onPendingChange])

  // Edits go through here and not straight to setPending, so that a parent creating a record keeps
  // the same set.
  function change(values: CustomFieldPendingValues) {
    setPending(values)
    if (!entityId) onPendingChange?.(values)
  }

  const write = useAppMutation({
    mutationFn: async (sent: { entityId: string; values: CustomFieldPendingValues }) => {
      // Compares three states of each field: what was typed, what it held when the edit began, and
      // what is stored now.
      const edits = await mergedEdits(
        Object.fromEntries(Object.entries(sent.values).map(([name, edit]) => [name, editedValue(edit)])),
        seen.current,
        async () => {
          // Read anew, because the loaded data may be older than what somebody else has saved
          // since.
          const stored = await getCustomFieldsForEntity(storeId, entityType, sent.entityId)
          return Object.fromEntries(stored.map(({ field_name, value }) => [field_name, value]))
        },
      )
      // The merge decides by name which edits go out, but the entries are taken from sent.values,
      // which still tell value and valueJson apart.
      const values = Object.fromEntries(Object.entries(sent.values).filter(([name]) => name in edits))
      const answer = await saveCustomFieldValues({ storeId, entityType, entityId: sent.entityId, values })
      // Awaited before the edits are dropped in onSuccess; otherwise the fields would fall back to
      // their old values until the new ones arrived.
      if (answer.ok) await refetch()
      return answer
    },
    onSuccess: (answer, { values }) => {
      // A refusal arrives here as well, since the request itself worked. Its messages are shown
      // and the edits stay.
      setErrors(answer.errors)
      if (!answer.ok) return
      // Edits made during the request stay unsaved.
      setPending((now) =>
        Object.fromEntries(Object.entries(now).filter(([name, edit]) => edit !== values[name])),
      )
      setIsSaved(true)
    },
    errorToast: false,
  })

  async function save(): Promise<boolean> {
    // With nothing to save the answer is true. That includes a record that does not exist yet,
    // whose edits are with the parent.
    if (!entityId || !isChanged) return true
    setErrors({})
    // A failed request becomes false instead of an exception; the notice further down reads it
    // from write.isError.
    return write.mutateAsync({ entityId, values: pending }).then(
      ({ ok }) => ok,
      () => false,
    )
  }
  // No dependency list, so the handle is rebuilt on each render and always works with the current
  // edits.
  useImperativeHandle(ref, () => ({ save, isChanged: () => isChanged }))

  // Without a store the query is disabled and stays pending, so it would show the spinner for
  // good.
  if (isPending && storeId) {
    return (
      <p className="flex items-center gap-2 text-ink-faint text-sm">
        <Spinner /> Loading additional details…
      </p>
    )
  }
  // True only when the first load fails; a failed refetch leaves the loaded fields on screen.
  if (isLoadingError) {
    const retry = (
      <Button size="sm" onClick={() => refetch()}>
        Try again
      </Button>
    )
    return <Notice tone="danger" title="Could not load the additional details" action={retry} />
  }
  const definitions = data?.definitions ?? []
  if (definitions.length === 0 && !mayDefine) return null

  return (
    <section
      className="flex flex-col gap-4"
      aria-label={title || 'Additional details'}
      // Read by the surrounding dialog, whose form knows nothing of these fields.
      data-unsaved={isChanged}
    >
      {(title || (isSaved && !isChanged)) && (
        <div className="flex items-baseline justify-between gap-3">
          <h3 className="font-medium text-sm">{title}</h3>
          {isSaved && !isChanged && (
            <span role="status" className="text-success-ink text-xs">
              Saved
            </span>
          )}
        </div>
      )}
      {definitions.map((definition) => {
        const { field_name, field_label, unit_type } = definition
        const edit = pending[field_name]
        // The choice depends on whether there is an edit, not on its value, so a cleared field
        // shows empty and not what is stored.
        const value = (edit ? editedValue(edit) : definition.value) ?? ''
        // The last save's messages come first, then the parent's. A missing required value is
        // reported only until the field is edited, since it describes the stored record.
        const error =
          errors[field_name] ?? externalErrors?.[field_name] ?? (!edit && data?.missing[field_name])
        const help = [
          definition.help_text,
          definition.owner_scope === 'agency' && 'Defined by your platform',
        ].filter(Boolean)
        return (
          <Field
            key={field_name}
            label={
              <>
                {field_label}
                {unit_type && <span className="font-normal text-ink-faint"> ({unit_type})</span>}
              </>
            }
            required={definition.is_required}
            error={error}
            hint={!error && help.length > 0 && help.join(' · ')}
          >
            {readOnly ? (
              <p className="text-sm">
                {formatCustomFieldValue(definition, value) || <span className="text-ink-faint">Not set</span>}
              </p>
            ) : (
              <CustomFieldEditor
                definition={definition}
                value={value}
                onChange={(next) => {
                  // Noted at the first edit only. Overwriting it on later keystrokes could take in
                  // a refetched value and hide from the merge that somebody else had changed the
                  // field.
                  if (!edit) seen.current[field_name] = definition.value
                  change({ ...pending, [field_name]: next })
                  // The old message was about the value just replaced; those of the other fields
                  // stay.
                  setErrors(({ [field_name]: _, ...others }) => others)
                }}
              />
            )}
          </Field>
        )
      })}
      {write.isError && <Notice tone="danger">The details could not be saved. Please try again.</Notice>}
      {!readOnly && entityId && isChanged && (
        <div className="flex gap-2">
          <Button variant="primary" size="sm" busy={write.isPending} onClick={save}>
            {write.isPending ? 'Saving…' : 'Save details'}
          </Button>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => {
              // Dropping the edits is enough to bring back the loaded values, as they were only
              // covered.
              change(NOTHING)
              setErrors({})
            }}
          >
            Discard
          </Button>
        </div>
      )}
      {!readOnly &&
        mayDefine &&
        (creating ? (
          <InlineCustomFieldCreator
            storeId={storeId}
            entityType={entityType}
            onClose={() => setCreating(false)}
          />
        ) : (
          <Button
            size="sm"
            variant="ghost"
            className="self-start"
            icon={<Plus aria-hidden="true" />}
            onClick={() => setCreating(true)}
          >
            Add a field
          </Button>
        ))}
    </section>
  )
}
