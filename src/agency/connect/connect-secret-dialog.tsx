/*
 * Shows a client ID and a client secret in read-only fields with copy buttons. The `kind` changes
 * only the wording: the title and, for a rotation, one more sentence saying that the previous
 * secret has stopped working. The footer button and the dialog's own closing both lead to
 * `onClose`, and the component keeps no copy of the secret in state.
 */
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { CopyField } from '../copy-field'
import type { IssuedConnectSecret } from './connect-apps-service'

export interface ShownSecret {
  secret: IssuedConnectSecret
  kind: 'created' | 'rotated'
}

export function ConnectSecretDialog({ secret, kind, onClose }: ShownSecret & { onClose: () => void }) {
  return (
    <Dialog
      guarded
      title={kind === 'created' ? 'App registered' : 'New client secret'}
      onClose={onClose}
      bodyClassName="flex flex-col gap-4"
      footer={
        <Button variant="primary" onClick={onClose}>
          I've saved my secret — done
        </Button>
      }
    >
      <Notice tone="warning" title="Copy your client secret now">
        This is the only time it's shown. Once you close this window it can't be retrieved — you can only
        generate a new one.
        {kind === 'rotated' && ' The previous secret has stopped working.'}
      </Notice>
      <CopyField label="Client ID" value={secret.client_id} />
      <CopyField
        label="Client secret"
        value={secret.client_secret}
        hint="Store it securely — never commit it to source control."
      />
    </Dialog>
  )
}
