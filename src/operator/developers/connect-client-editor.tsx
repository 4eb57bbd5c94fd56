/*
 * Edits one registered client in a dialog and can replace its secret. The client's fields become
 * form text, the zod schema turns the two multi-line fields back into lists, and the edited values
 * go through updateConnectClient together with the client as it was loaded. Rotation runs apart
 * from the form: it needs a confirmation, takes effect without Save, and puts the new secret into
 * local state for display. Saving is wired to close the editor, while rotating leaves it open.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { type ConnectClient, linesOf } from '@/services/connect/records'
import { rotateConnectClientSecret } from '@/services/connect/rotate-client-secret'
import { CopyButton } from '@/shared/connect/copy-button'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { type ClientChanges, REVIEW_KEY, updateConnectClient } from './review-service'

// The backend checks the addresses and scopes, and its message is shown.
const schema = z.object({
  name: z.string(),
  country: z.string(),
  description: z.string(),
  logoUrl: z.string(),
  website: z.string(),
  webhookUrl: z.string(),
  redirectUris: z.string().transform(linesOf),
  allowedScopes: z.string().transform(linesOf),
})

/** "Rotate" is a long form below the place where its secret appears. */
const reveal = (panel: HTMLElement | null) => panel?.scrollIntoView({ block: 'center' })

/**
 * The client prop is both the source of the form's starting values and the baseline for merging
 * lists on save. Passing a fresher object to only one of these uses would make untouched entries
 * look edited.
 */
export function ConnectClientEditor({ client, onClose }: { client: ConnectClient; onClose: () => void }) {
  const { confirm, dialog } = useConfirmDialog()
  // Gets onClose along with the toasts, so a successful save ends the editor. It names REVIEW_KEY
  // because the client list behind the dialog shows the name, logo, website and scopes that can
  // change here.
  const save = useAppMutation({
    mutationFn: (changes: ClientChanges) => updateConnectClient(client, changes),
    invalidates: [REVIEW_KEY],
    successToast: 'Client updated',
    errorToast: 'Could not save',
    onClose,
  })
  // Held here, so that it ends with the editor and outlasts a later rotation that fails.
  const [secret, setSecret] = useState('')
  // Has no onClose, unlike save: closing unmounts the editor, and the secret held in its state
  // would be gone before anyone could copy it. The secret goes only into that state, not into a
  // query cache.
  const rotate = useAppMutation({
    // setSecret runs only after the rotation has resolved. A rejected call skips it and leads to
    // the error toast instead.
    mutationFn: async (clientId: string) => setSecret(await rotateConnectClientSecret(clientId)),
    errorToast: 'Could not rotate',
  })
  // Nullable columns become empty strings because the schema accepts only strings. The two lists
  // are joined with line breaks, the reverse of the linesOf transform that the schema applies on
  // submit.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: client.name,
      country: client.country ?? '',
      description: client.description ?? '',
      logoUrl: client.logo_url ?? '',
      website: client.website ?? '',
      webhookUrl: client.webhook_url ?? '',
      redirectUris: client.redirect_uris.join('\n'),
      allowedScopes: client.allowed_scopes.join('\n'),
    },
    // Sends form.edited(values) and not the plain values, because updateConnectClient reads an
    // absent field as "leave as it is". Sending every field would overwrite what someone else has
    // changed in the meantime. The promise is returned so that the form can follow the save to its
    // end.
    onSubmit: (values): Promise<unknown> => save.mutateAsync(form.edited(values)),
  })

  // Waits for the operator's answer before anything is sent; declining leaves the current secret
  // working. The prompt depends on the dialog element from useConfirmDialog being rendered at the
  // end of the form.
  async function askToRotate() {
    const isConfirmed = await confirm({
      title: 'Rotate this client secret?',
      message: `Every integration using ${client.name}'s current secret stops working the moment this is done, until the new one is deployed. The new secret is shown once.`,
      confirmLabel: 'Rotate secret',
      tone: 'danger',
      undo: null,
    })
    if (isConfirmed) rotate.mutate(client.client_id)
  }

  // The scope count runs linesOf on the watched text because watch yields what is typed, not the
  // transformed list; it thus counts entries the way the schema will. The reveal ref is a
  // module-level function for a reason: React calls a ref with a stable identity when the node
  // mounts, whereas an inline one would run on each render and scroll the panel back into view
  // while the operator types.
  return (
    <FormDialog
      form={form}
      size="lg"
      title={client.name}
      description={<span className="font-mono">{client.client_id}</span>}
      submitLabel="Save changes"
      pendingLabel="Saving…"
      cancelLabel="Close"
      onClose={onClose}
    >
      {secret && (
        <Notice tone="warning" title="Copy this now — it is not shown again.">
          <div ref={reveal} className="my-2 flex items-center gap-2">
            <code className="min-w-0 flex-1 select-all truncate rounded-lg border border-line bg-surface px-3 py-2 font-mono text-ink text-xs">
              {secret}
            </code>
            <CopyButton text={secret} stays />
          </div>
          The previous secret stopped working immediately.
        </Notice>
      )}
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          form={form}
          name="name"
          label="Name"
          hint="Shown on the consent screen a merchant reads."
        />
        <TextField form={form} name="country" label="Country" />
      </div>
      <TextField
        form={form}
        name="description"
        label="Description"
        hint="One line, shown under the name at consent."
      />
      <TextField
        form={form}
        name="logoUrl"
        label="Logo URL"
        placeholder="https://…"
        hint="https only. Must be an image — a page that returns HTML renders as a broken mark."
      />
      <TextField form={form} name="website" label="Website" placeholder="https://…" hint="https only." />
      <TextField
        form={form}
        name="webhookUrl"
        label="Webhook URL"
        placeholder="https://…"
        hint="Where a connecting merchant’s events are delivered."
      />
      <TextareaField
        form={form}
        name="redirectUris"
        label="Redirect URIs"
        rows={3}
        inputClassName="font-mono"
        hint="One per line. This is where an authorisation code is delivered, so https only — except localhost, which a developer needs to build against. Anything not listed here is refused at authorize."
      />
      <TextareaField
        form={form}
        name="allowedScopes"
        label={`Scopes (${linesOf(form.watch('allowedScopes')).length})`}
        rows={6}
        inputClassName="font-mono"
        hint="One per line. A merchant approves exactly these, and a call outside them is refused — so a scope the app actually uses but does not hold fails at runtime, not at consent."
      />
      <div className="flex items-center justify-between gap-4 rounded-lg border border-line p-3">
        <div>
          <p className="font-medium text-ink text-sm">Client secret</p>
          <p className="text-ink-faint text-xs">
            Only its hash is stored, so the current value cannot be shown — a lost secret is replaced, not
            recovered.
          </p>
        </div>
        <Button busy={rotate.isPending} onClick={askToRotate}>
          Rotate
        </Button>
      </div>
      {dialog}
    </FormDialog>
  )
}
