import { useKeyPrefix } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { keyStart } from '@/services/settings/api-key-format'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { API_ACCESS_KEY, type ConnectSession, disconnectApp } from './api-keys-service'

export function DisconnectAppDialog({ app, onClose }: { app: ConnectSession; onClose: () => void }) {
  const prefix = useKeyPrefix()
  const { mutate, isPending } = useStoreMutation({
    mutationFn: disconnectApp,
    invalidates: [API_ACCESS_KEY],
    onSuccess: onClose,
    errorToast: 'Failed to disconnect app',
  })
  return (
    <Dialog
      role="alertdialog"
      title={`Disconnect ${app.client_name}?`}
      description={`${app.environment === 'production' ? 'Live' : 'Sandbox'} connection`}
      onClose={() => isPending || onClose()}
      footer={
        <>
          <Button disabled={isPending} onClick={onClose}>
            Cancel — Keep Store Online
          </Button>
          <Button variant="danger" busy={isPending} onClick={() => mutate(app)}>
            {isPending ? 'Disconnecting…' : 'Disconnect & Revoke Keys'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3 text-sm">
        <Notice
          tone="danger"
          title="Your storefront will go offline if you continue without taking action first."
        >
          {app.client_name} uses API keys to keep your store running. Disconnecting will permanently revoke
          those keys — your storefront will become unreachable to customers until new keys are in place.
        </Notice>
        <Notice tone="warning" title="Before disconnecting, we strongly recommend:">
          <ol className="list-decimal pl-4">
            <li>
              Go to <strong>API Keys → Generate Key Pair (Manual)</strong>
            </li>
            <li>Copy the new keys and update them inside {app.client_name}</li>
            <li>Confirm your storefront is working, then come back and disconnect</li>
          </ol>
        </Notice>
        <p className="text-ink-soft">
          If you have already done this, or intend to take your storefront offline, you may proceed. The
          following key pair will be permanently revoked:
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
