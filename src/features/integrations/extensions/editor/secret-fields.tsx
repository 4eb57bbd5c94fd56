/*
 * Saves secrets on their own, apart from the extension that uses them. Each of the two components
 * has a small form that sends the typed value to `saveExtensionSecret`, passes the parent a
 * reference to the result and then resets itself. The parent therefore holds vault ids and
 * aliases, not the secret values. Both components also report unsaved typing through a ref that
 * the parent supplies.
 */
import { X } from 'lucide-react'
import { type RefObject, useEffect } from 'react'
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { SecretRef } from '@/services/integrations/extension-catalogue'
import { saveExtensionSecret } from '@/services/integrations/extensions-service'
import { ControlField, TextField } from '@/shared/forms/fields'
import { InnerForm } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { SAVED_MASK } from './extension-form'

/**
 * `new-password` asks the browser not to fill in a login it has saved. Spread this after a field's
 * own props so that the type stays `password`.
 */
const SECRET_INPUT = { type: 'password', autoComplete: 'new-password' }
/**
 * The part both mutations share. Each component adds its own success toast and handler.
 */
const CONNECT = { mutationFn: saveExtensionSecret, errorToast: 'Could not connect secret' }

const signingSchema = z.object({ secret: requiredText('Paste the signing secret for your endpoint.') })
const secretSchema = z.object({
  alias: requiredText('Give the secret a name.'),
  secret: requiredText('Paste its value.'),
})

/**
 * Writing to a ref renders nothing, so its owner has to read it at the moment it needs the answer.
 */
interface SecretFieldProps {
  /** True while a secret is typed that isn't connected: saving the extension would drop it. */
  isTyping: RefObject<boolean>
}

/**
 * Copies the form's dirty state into the parent's ref after each change. The cleanup matters on
 * unmount: if the field disappears with text still in it, the flag would otherwise stay true for a
 * secret that can no longer be connected.
 */
function useTyping(isDirty: boolean, { isTyping }: SecretFieldProps) {
  useEffect(() => {
    isTyping.current = isDirty
    return () => {
      isTyping.current = false
    }
  }, [isTyping, isDirty])
}

/**
 * The parent decides `isConnected`. `onChange` gives it the new vault id, or null when the saved
 * secret is to be replaced.
 */
interface SigningSecretProps extends SecretFieldProps {
  isConnected: boolean
  onChange: (vaultId: string | null) => void
}

export function SigningSecret({ isConnected, onChange, ...typing }: SigningSecretProps) {
  const platform = usePlatformDisplayName()
  const connect = useStoreMutation({
    ...CONNECT,
    successToast: {
      title: 'Signing secret connected',
      description: 'Your endpoint requests will be signed.',
      variant: 'success',
    },
    // The parent gets the id first; the reset then empties the input and makes the form clean,
    // which lowers the typing flag. `form` is declared further down, which works because this runs
    // only after a save.
    onSuccess({ vault_id }) {
      onChange(vault_id)
      form.reset()
    },
  })
  const form = useZodForm({
    schema: signingSchema,
    defaultValues: { secret: '' },
    // The time in milliseconds gives each save an alias of its own, such as
    // `endpoint_signing_1700000000000`, so a replacement does not reuse the earlier name.
    // Returning the promise lets the form follow the save to its end.
    onSubmit: ({ secret }): Promise<unknown> =>
      connect.mutateAsync({ alias: `endpoint_signing_${Date.now()}`, secret }),
  })
  useTyping(form.formState.isDirty, typing)
  const label = {
    label: 'Signing secret',
    hint: `We sign every request to your endpoint with this secret so you can verify it came from ${platform}.`,
  }
  // The input holds a fixed mask, as the value is not available here. Replace only tells the
  // parent to drop its id; once `isConnected` turns false, the empty form below is shown. Nothing
  // is deleted from this component.
  if (isConnected) {
    return (
      <Field {...label}>
        <div className="flex gap-2">
          <Input readOnly value={SAVED_MASK} />
          <Button onClick={() => onChange(null)}>Replace</Button>
        </div>
      </Field>
    )
  }
  return (
    <InnerForm form={form}>
      <ControlField {...label} form={form} name="secret">
        {(control) => (
          <div className="flex gap-2">
            <Input {...control} {...SECRET_INPUT} placeholder="Paste a signing secret" />
            <Button busy={form.isSubmitting} onClick={form.submit}>
              Connect
            </Button>
          </div>
        )}
      </ControlField>
    </InnerForm>
  )
}

interface ConnectedSecretsProps extends SecretFieldProps {
  refs: SecretRef[]
  onChange: (refs: SecretRef[]) => void
}

/**
 * The list belongs to the parent. Connecting and removing both pass it a new array and leave
 * `refs` unchanged, so a row changes only when the parent passes new props.
 */
export function ConnectedSecrets({ refs, onChange, ...typing }: ConnectedSecretsProps) {
  // Serves removal and replacement alike, and keeps aliases unique, which the rows rely on for
  // their React keys.
  const without = (alias: string) => refs.filter((ref) => ref.alias !== alias)
  const connect = useStoreMutation({
    ...CONNECT,
    successToast: ({ alias }) => ({
      title: 'Secret connected',
      description: `"${alias}" is saved securely.`,
      variant: 'success',
    }),
    // A secret saved under an alias already in the list replaces that entry and moves to the end:
    // with `a` and `b` connected, saving `a` again gives `b`, `a`. The reset clears both inputs
    // and, through the dirty state, the typing flag.
    onSuccess(ref) {
      onChange([...without(ref.alias), ref])
      form.reset()
    },
  })
  const form = useZodForm({
    schema: secretSchema,
    defaultValues: { alias: '', secret: '' },
    onSubmit: (values): Promise<unknown> => connect.mutateAsync(values),
  })
  // Typing only a name already counts as unsaved input, because the dirty state covers both
  // fields.
  useTyping(form.formState.isDirty, typing)
  return (
    <InnerForm form={form} className="gap-2 text-sm">
      <legend className="mb-1.5 font-medium text-ink">Connected secrets</legend>
      {refs.map(({ alias, masked }) => (
        <div key={alias} className="flex items-center gap-3">
          <code className="truncate text-ink">{alias}</code>
          <span className="mr-auto text-ink-faint">{masked || SAVED_MASK}</span>
          <IconButton
            size="sm"
            label={`Remove ${alias}`}
            icon={<X />}
            onClick={() => onChange(without(alias))}
          />
        </div>
      ))}
      <div className="grid items-start gap-2 sm:grid-cols-[1fr_1fr_auto]">
        <TextField
          form={form}
          name="alias"
          label="Secret name"
          hideLabel
          placeholder="Name (e.g. api_key)"
          autoComplete="off"
        />
        <TextField
          form={form}
          name="secret"
          label="Secret value"
          hideLabel
          placeholder="Value"
          {...SECRET_INPUT}
        />
        <Button busy={form.isSubmitting} onClick={form.submit}>
          Connect
        </Button>
      </div>
      <p className="text-ink-faint text-xs">
        Store API keys and passwords your code needs. They're saved securely and never shown again.
      </p>
    </InnerForm>
  )
}
