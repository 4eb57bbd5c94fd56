import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  DEFAULT_PROVIDES_BY_KIND,
  EXTENSION_KINDS,
  EXTENSION_TRIGGER_EVENTS,
  type ExtensionDraft,
  MISSED_EVENTS,
  PROVIDER_INTERFACES,
  SYNC_EXTENSION_KINDS,
} from '@/services/integrations/extension-catalogue'
import {
  createExtension,
  EXTENSION_KEYS,
  extensionQuery,
  getExtension,
  updateExtension,
} from '@/services/integrations/extensions-service'
import { NumberField, RadioField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Dialog } from '@/ui/dialog'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Notice } from '@/ui/notice'
import { toastError } from '@/ui/toast'
import { draftToExtensionForm, extensionFormSchema } from './extension-form'
import { ConnectedSecrets, SigningSecret } from './secret-fields'

const TIERS = [
  { value: 'function', label: 'Custom code' },
  { value: 'declarative', label: 'A recipe (no code)' },
]
const EVENTS = EXTENSION_TRIGGER_EVENTS.map((value) => ({ value, label: value }))
const PROVIDER_INTERFACE_OPTIONS = [
  { value: '', label: 'Not a custom provider' },
  ...PROVIDER_INTERFACES.map(({ iface, label }) => ({ value: iface, label })),
]
const FAIL_MODES = [
  { value: 'open', label: 'Continue (recommended — use the default)' },
  { value: 'closed', label: 'Stop (block the action)' },
]
const SOURCE = { rows: 12, spellCheck: false, inputClassName: 'font-mono text-xs' }

interface EditorProps {
  extensionId?: string
  initialDraft?: ExtensionDraft
  onClose: () => void
}

function Editor({ extensionId: id, initialDraft, onClose }: EditorProps) {
  const platform = usePlatformDisplayName()
  const [createdId] = useState(newId)
  const save = useStoreMutation({
    mutationFn: async (storeId, draft: ExtensionDraft) => {
      if (!id) return createExtension(storeId, { id: createdId, extension: draft })
      const patch = await mergedRecord(draft, initialDraft ?? {}, () => getExtension(storeId, id))
      return updateExtension(storeId, { id, patch })
    },
    invalidates: EXTENSION_KEYS,
    successToast: id ? 'Automation updated' : 'Automation created',
    errorToast: 'Could not save',
    onClose,
  })
  const isTypingSecret = useRef(false)
  const form = useZodForm({
    schema: extensionFormSchema,
    defaultValues: draftToExtensionForm(initialDraft),
    onSubmit: (patch) =>
      isTypingSecret.current
        ? toastError('Could not save', 'Connect the secret that you typed, or clear it, and save again.')
        : save.mutateAsync(patch),
  })
  const { tier, kind, execution, provides, fail_mode, secret_refs, endpoint_secret_vault_id } = form.watch()
  const isRecipe = tier === 'declarative'
  const isRemote = !isRecipe && execution === 'remote'
  const edited = { shouldDirty: true }

  return (
    <FormDialog
      form={form}
      size="lg"
      title={id ? 'Edit automation' : 'New automation'}
      submitLabel={id ? 'Save changes' : 'Create automation'}
      onClose={onClose}
    >
      {save.error && <Notice tone="danger">{save.error.message}</Notice>}
      <TextField form={form} name="name" label="Name" placeholder="e.g. VIP thank-you email" />
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField form={form} name="tier" label="Build with" options={TIERS} />
        <SelectField
          form={form}
          name="kind"
          label="What it does"
          options={EXTENSION_KINDS}
          hint={EXTENSION_KINDS.find(({ value }) => value === kind)?.hint}
          onValueChange={(next) =>
            form.setValue('provides', provides || (DEFAULT_PROVIDES_BY_KIND[next] ?? ''))
          }
        />
        {kind === 'automation' && (
          <SelectField
            form={form}
            name="trigger_event"
            label="Run when"
            options={EVENTS}
            hint="This automation runs every time the selected event happens."
          />
        )}
        <SelectField
          form={form}
          name="provides"
          label="Provides (optional)"
          options={PROVIDER_INTERFACE_OPTIONS}
          hint="Set this if the automation should act as a custom provider you can pick under Providers."
        />
      </div>
      {!isRecipe && (
        <RadioField
          form={form}
          name="execution"
          label="Where it runs"
          options={[
            { value: 'hosted', label: `On ${platform}` },
            { value: 'remote', label: 'Your own endpoint' },
          ]}
        />
      )}
      {isRecipe && (
        <TextareaField
          form={form}
          name="definition"
          label="Recipe"
          hint="Describe the steps as JSON. Start from the example above and edit the conditions and actions."
          {...SOURCE}
        />
      )}
      {!isRecipe && !isRemote && (
        <TextareaField
          form={form}
          name="code"
          label="Code"
          hint={`Your handler runs securely on ${platform}.`}
          {...SOURCE}
        />
      )}
      {isRemote && (
        <>
          <TextField
            form={form}
            name="endpoint_url"
            label="Endpoint URL"
            inputMode="url"
            placeholder="https://your-service.example.com/hooks/store"
            hint={MISSED_EVENTS}
          />
          <SigningSecret
            isTyping={isTypingSecret}
            isConnected={endpoint_secret_vault_id !== null}
            onChange={(vaultId) => form.setValue('endpoint_secret_vault_id', vaultId, edited)}
          />
        </>
      )}
      {SYNC_EXTENSION_KINDS.includes(kind) && (
        <>
          <SelectField
            form={form}
            name="fail_mode"
            label="If it fails"
            options={FAIL_MODES}
            hint={
              <>
                This runs during checkout, so choose what happens if it errors or times out.{' '}
                <strong>Continue</strong> is safest — if your extension is unavailable, the built-in behavior
                takes over and the sale proceeds.
              </>
            }
          />
          {kind === 'order_validate' && fail_mode === 'closed' && (
            <Notice tone="danger">
              <strong>Heads up:</strong> with "Stop", an endpoint that errors or times out blocks checkout,
              and the shopper cannot place the order. Use it only for a hard compliance rule with a reliable
              endpoint; "Continue" is better for most rules.
            </Notice>
          )}
          <NumberField
            form={form}
            name="timeout_ms"
            label="Timeout (ms)"
            min={100}
            placeholder="5000"
            hint="How long to wait before giving up."
          />
        </>
      )}
      {!isRemote && !isRecipe && (
        <ConnectedSecrets
          isTyping={isTypingSecret}
          refs={secret_refs}
          onChange={(refs) => form.setValue('secret_refs', refs, edited)}
        />
      )}
    </FormDialog>
  )
}

function StoredEditor({ storeId, id, onClose }: { storeId: string; id: string; onClose: () => void }) {
  const storedExtension = useQuery(extensionQuery(storeId, id))
  if (storedExtension.data)
    return <Editor extensionId={id} initialDraft={storedExtension.data} onClose={onClose} />
  return (
    <Dialog size="lg" title="Edit automation" onClose={onClose}>
      <QueryState query={storedExtension} loading={<FormSkeleton />}>
        {() => null}
      </QueryState>
    </Dialog>
  )
}

export function ExtensionEditorDialog({ storeId, extensionId, ...props }: EditorProps & { storeId: string }) {
  return extensionId ? (
    <StoredEditor storeId={storeId} id={extensionId} onClose={props.onClose} />
  ) : (
    <Editor {...props} />
  )
}
