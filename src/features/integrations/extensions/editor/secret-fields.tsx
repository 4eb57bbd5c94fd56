import { X } from 'lucide-react'
import { useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { SecretRef } from '@/services/integrations/extension-catalogue'
import { saveExtensionSecret } from '@/services/integrations/extensions-service'
import { keepEnter } from '@/shared/forms/keep-enter'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { toastError } from '@/ui/toast'
import { SAVED_MASK } from './extension-form'

const SECRET_INPUT = { type: 'password', autoComplete: 'new-password', onKeyDown: keepEnter }
const CONNECT = { mutationFn: saveExtensionSecret, errorToast: 'Could not connect secret' }

export function SigningSecret({
  isConnected,
  onChange,
}: {
  isConnected: boolean
  onChange: (vaultId: string | null) => void
}) {
  const platform = usePlatformDisplayName()
  const [secret, setSecret] = useState('')
  const connect = useStoreMutation({
    ...CONNECT,
    successToast: {
      title: 'Signing secret connected',
      description: 'Your endpoint requests will be signed.',
      variant: 'success',
    },
    onSuccess({ vault_id }) {
      onChange(vault_id)
      setSecret('')
    },
  })
  function submit() {
    if (secret.trim()) connect.mutate({ alias: `endpoint_signing_${Date.now()}`, secret: secret.trim() })
    else toastError('Signing secret required', 'Paste the signing secret for your endpoint.')
  }
  return (
    <Field
      label="Signing secret"
      hint={`We sign every request to your endpoint with this secret so you can verify it came from ${platform}.`}
    >
      {isConnected ? (
        <div className="flex gap-2">
          <Input readOnly value={SAVED_MASK} />
          <Button onClick={() => onChange(null)}>Replace</Button>
        </div>
      ) : (
        <div className="flex gap-2">
          <Input
            {...SECRET_INPUT}
            placeholder="Paste a signing secret"
            value={secret}
            onValueChange={setSecret}
          />
          <Button busy={connect.isPending} onClick={submit}>
            Connect
          </Button>
        </div>
      )}
    </Field>
  )
}

export function ConnectedSecrets({
  refs,
  onChange,
}: {
  refs: SecretRef[]
  onChange: (refs: SecretRef[]) => void
}) {
  const [typed, setTyped] = useState({ alias: '', secret: '' })
  const without = (alias: string) => refs.filter((ref) => ref.alias !== alias)
  const connect = useStoreMutation({
    ...CONNECT,
    successToast: ({ alias }) => ({
      title: 'Secret connected',
      description: `"${alias}" is saved securely.`,
      variant: 'success',
    }),
    onSuccess(ref) {
      onChange([...without(ref.alias), ref])
      setTyped({ alias: '', secret: '' })
    },
  })
  function submit() {
    const [alias, secret] = [typed.alias.trim(), typed.secret.trim()]
    if (alias && secret) connect.mutate({ alias, secret })
    else toastError('Alias and value required', 'Give the secret a name and paste its value.')
  }
  return (
    <fieldset className="flex min-w-0 flex-col gap-2 text-sm">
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
      <div className="grid gap-2 sm:grid-cols-[1fr_1fr_auto]">
        <Input
          aria-label="Secret name"
          placeholder="Name (e.g. api_key)"
          autoComplete="off"
          onKeyDown={keepEnter}
          value={typed.alias}
          onValueChange={(alias) => setTyped({ ...typed, alias })}
        />
        <Input
          {...SECRET_INPUT}
          aria-label="Secret value"
          placeholder="Value"
          value={typed.secret}
          onValueChange={(secret) => setTyped({ ...typed, secret })}
        />
        <Button busy={connect.isPending} onClick={submit}>
          Connect
        </Button>
      </div>
      <p className="text-ink-faint text-xs">
        Store API keys and passwords your code needs. They're saved securely and never shown again.
      </p>
    </fieldset>
  )
}
