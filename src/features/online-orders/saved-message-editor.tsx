/*
 * Creates a saved message, or edits the one passed as `preset`, in one form. The watched name and
 * body drive the submit button, the token buttons and the live preview. On submit the single
 * `scope` choice is turned into its stored columns, and the mutation then either creates a message
 * or merges the edits into the stored one. Success refreshes the preset queries and closes the
 * dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { appendToken, fillOrderNoteTemplate, NOTE_INSERT_TOKENS } from '@/services/online-orders/note-tokens'
import {
  createOrderStatusNotePreset,
  listOrderStatusNotePresets,
  type OrderStatusNotePreset,
  type PresetFields,
  updateOrderStatusNotePreset,
} from '@/services/online-orders/order-notes-service'
import { PRESET_STEPS, statusOptions } from '@/services/online-orders/order-statuses'
import { CheckboxField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { messageScopesQuery, scopeColumns, scopeLabel, scopeOf } from './message-scopes'

/**
 * Name and body are trimmed before the length check, so blanks alone don't pass. The submit button
 * applies the same test to the watched values.
 */
const schema = z.object({
  name: z.string().trim().min(1),
  to_status: z.string(),
  body: z.string().trim().min(1),
  scope: z.string(),
  enabled: z.boolean(),
  send_message: z.boolean(),
})

export function SavedMessageEditor({
  preset,
  onClose,
}: {
  /**
   * Leaving this out makes the dialog create a message instead of updating one.
   */
  preset?: OrderStatusNotePreset
  onClose: () => void
}) {
  const { storeName } = useCurrentStore()
  const { data: scopes = [] } = useQuery(messageScopesQuery(useStoreId()))
  // Kept for as long as the dialog is mounted, so saving a new message again after an error reuses
  // the id. Edits ignore it and use the id of the preset.
  const [id] = useState(newId)
  const save = useStoreMutation({
    mutationFn: async (storeId, fields: Omit<PresetFields, 'id'>) => {
      if (!preset) return createOrderStatusNotePreset(storeId, { ...fields, id })
      // Looks the message up in a fresh list, and falls back to the copy the dialog was opened
      // with when it is no longer there. The `id` inside the callback is the list entry's and
      // shadows the generated one.
      const readAgain = async () =>
        (await listOrderStatusNotePresets(storeId)).find(({ id }) => id === preset.id) ?? preset
      // Gets the typed fields, the message as it was opened and a way to read its present state.
      // Only what comes back is sent, not the whole form.
      const changes = await mergedEdits(fields, preset, readAgain)
      return updateOrderStatusNotePreset(storeId, { ...changes, id: preset.id })
    },
    invalidates: [['order-presets']],
    successToast: preset ? 'Message updated' : 'Message saved',
    errorToast: { title: 'Could not save that message' },
    onClose,
  })
  // A new message starts on the "All orders" entry, which shares this value.
  const storedScope = preset ? scopeOf(preset) : ''
  // The flags need `??` rather than `||`: a stored `enabled` of false has to stay false, while a
  // missing one becomes true.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: preset?.name ?? '',
      to_status: preset?.to_status ?? 'processing',
      body: preset?.body ?? '',
      scope: storedScope,
      enabled: preset?.enabled ?? true,
      send_message: preset?.send_message ?? true,
    },
    // `scope` exists only in the form. It is taken out here and replaced by what scopeColumns
    // makes of it.
    onSubmit: ({ scope, ...fields }) => save.mutateAsync({ ...fields, ...scopeColumns(scope) }),
  })
  // Watching without a field name re-renders on any change, which keeps the preview and the submit
  // button in step with the typing.
  const { name, body } = form.watch()
  // The stored scope must be among the options or the select could not show it. That also matters
  // while `scopes` is still loading and only the first entry exists: the stored one is then added
  // for the time being.
  const offeredScopes = [{ value: '', label: 'All orders' }, ...scopes]
  // Its category may have been switched off since.
  if (!offeredScopes.some(({ value }) => value === storedScope))
    offeredScopes.push({ value: storedScope, label: scopeLabel(storedScope, []) })

  return (
    <FormDialog
      form={form}
      title={preset ? 'Edit message' : 'New message'}
      submitLabel={preset ? 'Save changes' : 'Save message'}
      submitDisabled={!name.trim() || !body.trim()}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        required
        label="Name"
        placeholder="e.g. Preparing your mirror"
        hint="Only you see this."
      />
      <SelectField
        form={form}
        name="to_status"
        label="Use it when an order moves to"
        options={statusOptions(PRESET_STEPS)}
      />
      <TextareaField
        form={form}
        name="body"
        required
        label="What the customer reads"
        rows={5}
        placeholder="Hi {{customer_name}}, your order {{order_number}} is being prepared now..."
      />
      <div className="-mt-2 flex flex-wrap items-center gap-2 text-ink-faint text-xs">
        Insert:
        {NOTE_INSERT_TOKENS.map(({ token, label }) => (
          <Button
            key={token}
            size="sm"
            onClick={() => form.setValue('body', appendToken(body, token), { shouldDirty: true })}
          >
            {label}
          </Button>
        ))}
      </div>
      {body.trim() && (
        <div className="rounded-lg bg-canvas p-3 text-sm">
          <p className="font-medium text-ink-soft text-xs">Preview</p>
          <p className="whitespace-pre-wrap break-words text-ink">
            {fillOrderNoteTemplate(body, { store_name: storeName })}
          </p>
        </div>
      )}
      <SelectField
        form={form}
        name="scope"
        label="Use it for"
        options={offeredScopes}
        hint="Narrow it to say something different about particular products. When an order matches more than one message, the most specific one is used."
      />
      <CheckboxField
        form={form}
        name="enabled"
        label="Turned on"
        hint="Off, it stays here as a draft and never fills in."
      />
      <CheckboxField
        form={form}
        name="send_message"
        label="Also send it as a message by default"
        hint="Starts a conversation for the order and mails it. The customer answers to your store's email address. You can change this each time before sending."
      />
    </FormDialog>
  )
}
