/*
 * Asks for confirmation before an app is disconnected and spells out what will stop for it. The
 * session it is given decides the list of effects, the Live or Sandbox label and the key
 * beginnings shown. Confirming passes the same session to disconnectApp.
 */
import { useKeyPrefix } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { API_ACCESS_KEY, type ConnectSession, disconnectApp } from '@/services/connect/connected-apps-service'
import { effectOfScope } from '@/services/connect/protocol'
import { keyStart } from '@/services/settings/api-key-format'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'

export function DisconnectAppDialog({ app, onClose }: { app: ConnectSession; onClose: () => void }) {
  const prefix = useKeyPrefix()
  const { mutate, isPending } = useStoreMutation({
    mutationFn: disconnectApp,
    invalidates: [API_ACCESS_KEY],
    onClose,
    errorToast: 'Failed to disconnect app',
  })
  // False entries drop out, so the list fits the app. A production app with an address scope and
  // receives_events gets three lines; a sandbox app without events gets just the one about its
  // keys. The text doubles as the React key, so no two lines may read the same.
  const effects = [
    app.environment === 'production' &&
      app.scopes.some((scope) => effectOfScope(scope) === 'address') &&
      'It can no longer add or change your products.',
    app.receives_events &&
      'It is no longer told about changes in your store, nor about earlier ones that it has missed.',
    'Its keys stop working at once.',
  ].filter((effect) => effect !== false)
  // While the request runs, Cancel is disabled and the dialog's own close does nothing, so it
  // can't be dismissed halfway. The key lines are built from keyStart and 20 bullets, not from
  // real key text.
  return (
    <Dialog
      role="alertdialog"
      title={`Disconnect ${app.client_name}?`}
      description={`${app.environment === 'production' ? 'Live' : 'Sandbox'} connection`}
      onClose={() => isPending || onClose()}
      footer={
        <>
          <Button disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button data-deliberate variant="danger" busy={isPending} onClick={() => mutate(app)}>
            {isPending ? 'Disconnecting…' : 'Disconnect & Revoke Keys'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3 text-sm">
        <Notice tone="warning" title={`What stops for ${app.client_name}`}>
          <ul className="list-disc pl-4">
            {effects.map((effect) => (
              <li key={effect}>{effect}</li>
            ))}
          </ul>
        </Notice>
        <p className="text-ink-soft">
          Your store and its online shop stay as they are. To connect again, start from the app. These keys
          are revoked for good:
        </p>
        {(['secret', 'publishable'] as const).map((type) => (
          <code key={type} className="whitespace-pre-wrap break-all text-xs">
            {`${keyStart(prefix, type, app.environment)}${'•'.repeat(20)}  via ${app.client_name}`}
          </code>
        ))}
      </div>
    </Dialog>
  )
}
