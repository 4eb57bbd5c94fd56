/*
 * Collects the details of a new Connect app in a form and creates the app for the current agency.
 * On submit the schema turns the form's values into the request's shape, and the mutation adds an
 * id and sends them. The issued secret goes straight to `onRegistered` and never becomes the
 * mutation's result. A failed request keeps its error in `register.error`, which the notice at the
 * top of the form displays.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useFieldArray } from 'react-hook-form'
import * as z from 'zod'
import { agencyDisplayName } from '@/foundation/auth/user-agencies'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { CONNECT_SCOPE_CATALOG } from '@/services/connect/scope-catalog'
import { ScopeChecklist } from '@/shared/connect/scope-checklist'
import { ControlField, FieldError, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { optionalLabel } from '../catalogue/template-parts'
import { FailureNotice } from '../failure-notice'
import { useAgency } from '../use-agency'
import {
  type AgencyConnectClientInput,
  agencyConnectClientsQuery,
  createAgencyConnectClient,
  type IssuedConnectSecret,
} from './connect-apps-service'

/**
 * The whole pattern is optional, so an empty string passes and each user of this schema decides
 * what blank means. Trimming runs first, which makes a value of spaces count as blank too. Plain
 * http is accepted as well as https, while other schemes and addresses with a space inside are
 * refused.
 */
const webAddress = z
  .string()
  .trim()
  .regex(/^(https?:\/\/\S+)?$/, 'Enter a full web address, starting with https://.')

/**
 * The output differs from what the form holds. A blank logo becomes null, and the redirect rows
 * become plain strings without the blank ones, because `flatMap` flattens the empty array away:
 * rows holding a, blank and b come out as [a, b]. The length check has to follow that transform,
 * since a form with one empty row would otherwise count as having one URI.
 */
const schema = z.object({
  name: requiredText('Give the app a name your merchants will recognise.'),
  description: optionalText(),
  logoUrl: webAddress.transform((url) => url || null),
  redirectUris: z
    .array(z.object({ uri: webAddress }))
    .transform((rows) => rows.flatMap(({ uri }) => uri || []))
    .refine(
      (uris) => uris.length > 0,
      'Add at least one redirect URI — where merchants return after authorizing.',
    ),
  allowedScopes: z.array(z.string()).min(1, 'Select at least one permission the app can request.'),
})

interface RegisterConnectAppDialogProps {
  /** Also called when the dialog was closed while the request ran: the secret is shown only this once. */
  onRegistered: (secret: IssuedConnectSecret) => void
  onClose: () => void
}

export function RegisterConnectAppDialog({ onRegistered, onClose }: RegisterConnectAppDialogProps) {
  const { agency } = useAgency()
  // `newId` is passed as the initialiser, so it runs for the first render only. Submitting again
  // after a failure therefore sends the same id instead of a new one.
  const [id] = useState(newId)
  // If creating the app throws, `onRegistered` is not reached and the error stays on the mutation.
  // The toast is off because the form shows that error itself.
  const register = useAppMutation({
    // Handed over at once, so that the mutation cache never holds the secret.
    mutationFn: async (input: AgencyConnectClientInput) =>
      onRegistered(await createAgencyConnectClient(agency.id, { ...input, id })),
    invalidates: [agencyConnectClientsQuery(agency.id).queryKey],
    errorToast: false,
  })
  // Every scope of the catalogue starts out selected, so the user removes permissions instead of
  // adding them. The redirect list starts with one blank row to type into.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: '',
      description: '',
      logoUrl: '',
      redirectUris: [{ uri: '' }],
      allowedScopes: CONNECT_SCOPE_CATALOG.map(({ value }) => value),
    },
    onSubmit: register.mutateAsync,
  })
  // Rows are objects because `useFieldArray` doesn't work with bare strings. It gives each row an
  // id that serves as the React key, so removing a middle row leaves the inputs of the others in
  // place. The Remove button is disabled at one row, which keeps at least one input on screen.
  const uris = useFieldArray({ control: form.control, name: 'redirectUris' })
  // An error about the list as a whole can sit under `root` or directly on the field, so the
  // message is looked up in both places. Errors of single rows belong to their own text fields.
  const refusal = form.formState.errors.redirectUris
  return (
    <FormDialog
      form={form}
      size="lg"
      title="Register a Connect app"
      description={`A "Login with ${agencyDisplayName(agency)}" app your merchants can authorize.`}
      submitLabel="Register app"
      pendingLabel="Registering…"
      onClose={onClose}
    >
      <FailureNotice error={register.error} fallback="Failed to register the app" />
      <TextField
        form={form}
        name="name"
        label="App name"
        required
        placeholder="Order Sync"
        hint="Shown to merchants on the authorization screen."
      />
      <TextareaField
        form={form}
        name="description"
        label="Description"
        rows={2}
        placeholder="What does this app do for the merchant?"
      />
      <TextField
        form={form}
        name="logoUrl"
        type="url"
        label={optionalLabel('Logo URL')}
        placeholder="https://yourapp.com/logo.png"
      />
      <div className="flex flex-col gap-2">
        {uris.fields.map(({ id }, at) => (
          <div key={id} className="flex items-end gap-2">
            <TextField
              form={form}
              name={`redirectUris.${at}.uri`}
              type="url"
              label={at ? `Redirect URI ${at + 1}` : 'Redirect URIs'}
              hideLabel={at > 0}
              required={at === 0}
              placeholder="https://yourapp.com/callback"
              className="min-w-0 flex-1"
            />
            <IconButton
              label="Remove"
              icon={<Trash2 />}
              disabled={uris.fields.length === 1}
              onClick={() => uris.remove(at)}
            />
          </div>
        ))}
        <FieldError>{refusal?.root?.message ?? refusal?.message}</FieldError>
        <p className="text-ink-faint text-xs">
          Where a merchant returns after authorizing. Must be HTTPS in production.
        </p>
        <Button size="sm" className="self-start" icon={<Plus />} onClick={() => uris.append({ uri: '' })}>
          Add another URI
        </Button>
      </div>
      <ControlField
        form={form}
        name="allowedScopes"
        label="Permissions"
        required
        hint="Merchants approve exactly these permissions when they connect the app."
      >
        {(control) => <ScopeChecklist {...control} hasWebhooks={false} />}
      </ControlField>
    </FormDialog>
  )
}
