/*
 * Shows a dialog in which a store connects its own API key to a provider or removes it.
 * `isConnected` picks the view: a masked key with a disconnect button, or a form for a new key.
 * Both mutations name `statusKey` as the query to invalidate, so the caller's `isConnected` can
 * catch up and switch the view.
 */
import type { QueryKey } from '@tanstack/react-query'
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

/**
 * Trims spaces pasted around the key. A blank one passes here; the disabled "Connect" button is
 * what holds it back.
 */
const schema = z.object({ api_key: z.string().trim() })

interface OwnKeyDialogProps {
  provider: string
  placeholder: string
  /** What runs on the key, as the subject of a sentence. */
  usedBy: string
  isConnected: boolean
  /**
   * `useStoreMutation` supplies the store id, so the form passes just the key.
   */
  saveKey: (storeId: string, apiKey: string) => Promise<unknown>
  disconnectKey: (storeId: string) => Promise<unknown>
  /** The query that `isConnected` comes from. */
  statusKey: QueryKey
  onClose: () => void
}

/** Connects or disconnects a store's own key to an AI provider. */
export function OwnKeyDialog({
  provider,
  placeholder,
  usedBy,
  isConnected,
  saveKey,
  disconnectKey,
  statusKey,
  onClose,
}: OwnKeyDialogProps) {
  const invalidates = [statusKey]
  const save = useStoreMutation({
    mutationFn: saveKey,
    invalidates,
    successToast: {
      title: 'Key connected',
      description: `${usedBy} will use your own key.`,
      variant: 'success',
    },
    errorToast: 'Could not save key',
  })
  const disconnect = useStoreMutation({
    mutationFn: disconnectKey,
    invalidates,
    successToast: 'Disconnected',
    errorToast: 'Could not disconnect',
  })
  const { confirmDisconnect, dialog } = useConfirmDialog()
  // Waits for the answer, so declining leaves the key alone. `dialog` must stay rendered below for
  // the question to appear.
  const askToDisconnect = async () => {
    if (await confirmDisconnect(`your ${provider} key`, 'The stored key is deleted.')) disconnect.mutate()
  }
  const form = useZodForm({
    schema,
    defaultValues: { api_key: '' },
    async onSubmit({ api_key }) {
      // A failed save throws here and leaves the typed key in the field for another try; only a
      // stored key is cleared from the form.
      await save.mutateAsync(api_key)
      form.discard()
    },
  })
  return (
    <Dialog
      size="sm"
      title={`Use your own ${provider} key`}
      onClose={onClose}
      footer={<Button onClick={onClose}>Done</Button>}
    >
      {isConnected ? (
        <div className="flex items-center justify-between gap-3 text-ink-soft">
          ••••••••
          <Button busy={disconnect.isPending} onClick={askToDisconnect}>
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
            placeholder={placeholder}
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
      {dialog}
    </Dialog>
  )
}
