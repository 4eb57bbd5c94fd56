/*
 * Creates a webhook endpoint, or edits the one it is given, in a single dialog. The schema checks
 * the input, the mutation picks between create and update, and only a create yields a signing
 * secret, which goes to the parent after the dialog has been told to close. An edit sends just the
 * changed fields, and changed events are first merged with what is stored by then. Errors of the
 * server appear inside the dialog, so the input is not lost.
 */
import { useState } from 'react'
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { editedFields } from '@/shared/forms/edited-fields'
import { CheckboxField, FieldError, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Checkbox } from '@/ui/checkbox'
import { Notice } from '@/ui/notice'
import { useWhileShown } from '@/ui/use-while-shown'
import { useWebhookEventGroups } from './event-catalogue'
import { type EndpointValues, type WebhookEndpoint, webhookEndpointService } from './webhook-service'

const schema = z.object({
  url: z
    .string()
    .trim()
    .startsWith('https://', 'URL must use HTTPS (https://...)')
    .refine((url) => URL.canParse(url), 'This is not a web address.'),
  events: z.array(z.string()).min(1, 'Select at least one event type'),
  enabled: z.boolean(),
})

/**
 * Holds no state: each click hands the full new selection to `onChange`. `*` stands alone, so
 * ticking "All events" replaces the single types by `['*']`, and unticking it leaves an empty
 * list. Single types are added at the end or filtered out, so a selected type that the shown
 * groups don't contain stays selected.
 */
function WebhookEventPicker({
  selected,
  error,
  onChange,
}: {
  selected: string[]
  error?: string
  onChange: (types: string[]) => void
}) {
  const groups = useWebhookEventGroups()
  const isAll = selected.includes('*')
  return (
    <div className="relative rounded-md sm:max-h-72 sm:overflow-y-auto border border-line p-3">
      <Checkbox
        label="All events"
        checked={isAll}
        // Gets the focus: on a phone the list is longer than the screen.
        aria-invalid={Boolean(error)}
        onCheckedChange={(isOn) => onChange(isOn ? ['*'] : [])}
      />
      <FieldError>{error}</FieldError>
      {!isAll && (
        <div className="mt-3 grid gap-4 sm:grid-cols-2">
          {groups.map(({ heading, types }) => (
            <fieldset key={heading} className="flex min-w-0 flex-col gap-1.5">
              <legend className="mb-1.5 font-semibold text-ink-soft text-xs">{heading}</legend>
              {types.map((type) => (
                <Checkbox
                  key={type}
                  label={<code className="font-mono text-xs">{type}</code>}
                  checked={selected.includes(type)}
                  onCheckedChange={(isOn) =>
                    onChange(isOn ? [...selected, type] : selected.filter((other) => other !== type))
                  }
                />
              ))}
            </fieldset>
          ))}
        </div>
      )}
    </div>
  )
}

interface WebhookEndpointFormProps {
  /** Left out for a new one. */
  endpoint?: WebhookEndpoint
  /**
   * Called only after a create, as an edit gives no secret.
   */
  onSecret: (secret: string) => void
  onClose: () => void
}

export function WebhookEndpointForm({ endpoint, onSecret, onClose }: WebhookEndpointFormProps) {
  const closeAfterwards = useWhileShown(onClose)
  // Made once for as long as the form is mounted. If a create fails and is submitted again, it
  // carries the same id, so both attempts name the same endpoint.
  const [id] = useState(newId)
  const save = useStoreMutation({
    // Resolves to the signing secret for a new endpoint and to undefined for an edit; the submit
    // handler tells the two apart by that.
    mutationFn: async (storeId, values: EndpointValues) => {
      if (!endpoint) return (await webhookEndpointService.create(storeId, { ...values, id })).signing_secret
      const changes = editedFields(values, endpoint)
      if (changes.events) {
        // The list is read again because the endpoint may have been changed elsewhere since the
        // form opened. The merge gets three versions: stored now, as opened and as chosen. If the
        // endpoint is gone from the list, the stored version counts as empty.
        const stored = (await webhookEndpointService.list(storeId)).find(({ id }) => id === endpoint.id)
        changes.events = mergedSelection(stored?.events ?? [], endpoint.events, changes.events)
      }
      // The id is added last, since unchanged fields are left out and the update still has to say
      // which endpoint it means.
      await webhookEndpointService.update(storeId, { ...changes, id: endpoint.id })
      return undefined
    },
    invalidates: [['webhooks']],
    errorToast: false,
  })
  // The defaults fill in only what is undefined. A new form starts with two order events, while an
  // endpoint stored with `[]` keeps its empty list.
  const { url = '', events = ['order.paid', 'order.fulfilled'], enabled = true } = endpoint ?? {}
  const form = useZodForm({
    schema,
    defaultValues: { url, events, enabled },
    // The order matters: if the save fails, the await throws, so the dialog stays open and shows
    // `save.error`. The secret is passed on last, after this dialog has been dealt with.
    onSubmit: async (values) => {
      const secret = await save.mutateAsync(values)
      closeAfterwards()
      if (secret) onSecret(secret)
    },
  })
  // Watched, so that the ticks and the count below them follow each change made through
  // `setValue`.
  const selectedEvents = form.watch('events')

  // The picker is no registered input, so its changes are written by `setValue`. They are
  // validated only once a submission has been tried: a new user isn't met with an error while
  // still choosing, but after a failed attempt the message goes as soon as one event is ticked.
  return (
    <FormDialog
      form={form}
      size="lg"
      title={endpoint ? 'Edit Webhook Endpoint' : 'Add Webhook Endpoint'}
      submitLabel={endpoint ? 'Save Changes' : 'Create Endpoint'}
      onClose={onClose}
    >
      {save.error && <Notice tone="danger">{getErrorMessage(save.error, 'Failed to save endpoint')}</Notice>}
      <TextField
        form={form}
        name="url"
        type="url"
        label="Endpoint URL"
        required
        placeholder="https://your-domain.com/webhooks"
        hint="Must be a publicly accessible HTTPS URL"
      />
      <fieldset className="flex min-w-0 flex-col gap-1.5">
        <legend className="mb-1.5 font-medium text-ink text-sm">
          Events to subscribe <span className="text-danger-ink">*</span>
        </legend>
        <WebhookEventPicker
          selected={selectedEvents}
          error={form.formState.errors.events?.message}
          onChange={(types) =>
            form.setValue('events', types, { shouldDirty: true, shouldValidate: form.formState.isSubmitted })
          }
        />
        <p className="text-ink-faint text-xs">
          Products that come or change by an import send no events. Have your system read them anew after one.
        </p>
        {selectedEvents.length > 0 && !selectedEvents.includes('*') && (
          <p className="text-ink-faint text-xs">{formatCount(selectedEvents.length, 'event')} selected</p>
        )}
      </fieldset>
      <CheckboxField form={form} name="enabled" label="Enable endpoint immediately" />
    </FormDialog>
  )
}
