import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { callConnector } from '../../call-connector'
import { INTEGRATION_SETTINGS_KEY } from '../../use-integration-settings'

const FUNCTION = 'encrypt-anthropic-credential'
const schema = z.object({ api_key: z.string().trim() })

const saveAnthropicKey = (storeId: string, key: z.output<typeof schema>) =>
  callConnector(storeId, FUNCTION, { store_id: storeId, ...key }, { fallback: 'Could not save key' })

const disconnectAnthropicKey = (storeId: string) =>
  callConnector(
    storeId,
    FUNCTION,
    { store_id: storeId, disconnect: true },
    { fallback: 'Could not disconnect' },
  )

export function OwnAnthropicKeyDialog({
  isConnected,
  onClose,
}: {
  isConnected: boolean
  onClose: () => void
}) {
  const invalidates = [INTEGRATION_SETTINGS_KEY]
  const save = useStoreMutation({
    mutationFn: saveAnthropicKey,
    invalidates,
    successToast: {
      title: 'Key connected',
      description: 'The AI Builder will use your own key.',
      variant: 'success',
    },
    errorToast: 'Could not save key',
  })
  const disconnect = useStoreMutation({
    mutationFn: disconnectAnthropicKey,
    invalidates,
    successToast: 'Disconnected',
    errorToast: 'Could not disconnect',
  })
  const form = useZodForm({
    schema,
    defaultValues: { api_key: '' },
    async onSubmit(key) {
      await save.mutateAsync(key)
      form.discard()
    },
  })
  return (
    <Dialog
      size="sm"
      title="Use your own Anthropic key"
      onClose={onClose}
      footer={<Button onClick={onClose}>Done</Button>}
    >
      {isConnected ? (
        <div className="flex items-center justify-between gap-3 text-ink-soft">
          ••••••••
          <Button busy={disconnect.isPending} onClick={() => disconnect.mutate()}>
            Disconnect
          </Button>
        </div>
      ) : (
        <Form form={form}>
          <TextField
            form={form}
            name="api_key"
            label="API key"
            type="password"
            autoComplete="new-password"
            placeholder="sk-ant-…"
            hint="Your key is stored securely and never shown again."
          />
          <Button
            type="submit"
            variant="primary"
            className="self-start"
            busy={save.isPending}
            disabled={!form.watch('api_key').trim()}
          >
            Connect
          </Button>
        </Form>
      )}
    </Dialog>
  )
}
