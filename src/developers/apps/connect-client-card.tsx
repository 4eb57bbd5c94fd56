/*
 * Shows one Connect client with its details, and handles its secret: a banner offers a secret that
 * awaits copying, and a confirmed rotation creates a new one. The banner's secret comes from the
 * latest rotation if there was one, else from the loaded client. Dismissing the banner first
 * acknowledges the secret on the backend and then clears the rotation's result. Both actions
 * invalidate the apps list, which brings the client's current state back in.
 */
import { CircleCheck } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { rotateConnectClientSecret } from '@/services/connect/rotate-client-secret'
import { AppCard, AppDetail, RedirectUris, WebsiteLink } from '@/shared/connect/app-card'
import { CopyButton } from '@/shared/connect/copy-button'
import { ScopeChips } from '@/shared/connect/scope-chips'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { APPS_KEY, acknowledgeConnectClientSecret, type OwnClient } from './apps-service'

/**
 * Lets long unbroken ids and secrets wrap inside the box instead of widening the card.
 */
const CODE_BOX =
  'block min-w-0 flex-1 break-all rounded-lg border border-line bg-canvas px-3 py-2 font-mono text-ink text-xs'

interface ClientSecretBannerProps {
  clientId: string
  secret: string
  /**
   * Called after the backend has accepted the acknowledgement, so a failed call leaves the banner
   * and its secret in view.
   */
  onAcknowledged: () => void
}

/**
 * Keeps the secret on screen until the developer says it is saved. It holds no copy itself: the
 * parent decides which secret is shown and whether the banner appears.
 */
function ClientSecretBanner({ clientId, secret, onAcknowledged }: ClientSecretBannerProps) {
  // The parent passes its rotation's reset as onAcknowledged. Without that step, a secret just
  // rotated would stay in the mutation's result and the banner would remain after being dismissed.
  const acknowledge = useAppMutation({
    mutationFn: acknowledgeConnectClientSecret,
    invalidates: [APPS_KEY],
    errorToast: 'Failed',
    onSuccess: onAcknowledged,
  })
  return (
    <Notice tone="warning" title="Your client secret — copy it now">
      <p>
        This is shown only once. Once you dismiss this banner it cannot be retrieved — you can only rotate to
        a new one.
      </p>
      <div className="my-3 flex items-center gap-2">
        <code className={`${CODE_BOX} select-all`}>{secret}</code>
        <CopyButton text={secret} copiedLabel="Copied!" />
      </div>
      <Button
        className="h-auto min-h-9 w-full whitespace-normal"
        busy={acknowledge.isPending}
        onClick={() => acknowledge.mutate(clientId)}
      >
        {acknowledge.isPending ? 'Saving…' : "I've saved my client secret — dismiss"}
      </Button>
    </Notice>
  )
}

export function ConnectClientCard({ client }: { client: OwnClient }) {
  const { client_id, webhook_url, website } = client
  const [isExpanded, setIsExpanded] = useState(false)
  // Switches between a note and 64 dots. Neither is taken from the secret, so showing the
  // placeholder reveals nothing.
  const [showsPlaceholder, setShowsPlaceholder] = useState(false)
  // Puts a warning between the first click and the rotation, because the current secret stops
  // working at once.
  const [isConfirming, setIsConfirming] = useState(false)
  // Its result is kept as well as used: the new secret is read from rotate.data below, so the
  // banner can show it before the refetched list arrives.
  const rotate = useAppMutation({
    mutationFn: rotateConnectClientSecret,
    invalidates: [APPS_KEY],
    successToast: {
      variant: 'success',
      title: 'Secret rotated',
      description: 'Copy your new client secret now — it is shown only once.',
    },
    errorToast: 'Rotation failed',
    // Closes the warning after success alone; if the rotation fails it stays open for another try
    // or a cancel.
    onSuccess: () => setIsConfirming(false),
  })
  // The rotated secret takes precedence, since the loaded client may still carry an older one:
  // with 'new' from the rotation and 'old' pending, the banner shows 'new'. After a reset the
  // value falls back to the client's pending secret, and null there means no banner.
  const secret = rotate.data ?? client.pending_secret

  // The banner is passed apart from the expandable details, while the rotation controls are among
  // them. The webhook and website sections are left out when the client has no such URL.
  return (
    <AppCard
      name={client.name}
      logoUrl={client.logo_url}
      badges={
        client.is_active ? (
          <Badge tone="success" icon={<CircleCheck />}>
            Active
          </Badge>
        ) : (
          <Badge>Disabled</Badge>
        )
      }
      summary={
        <p className="break-all text-ink-faint text-xs">
          client_id: <span className="font-mono">{client_id}</span>
        </p>
      }
      banner={
        secret && <ClientSecretBanner clientId={client_id} secret={secret} onAcknowledged={rotate.reset} />
      }
      isExpanded={isExpanded}
      onToggle={() => setIsExpanded(!isExpanded)}
    >
      <AppDetail label="Client ID">
        <code className={CODE_BOX}>{client_id}</code>
      </AppDetail>
      <AppDetail label="Client Secret">
        <div className="mb-2 flex flex-wrap items-center gap-2">
          <code className={`${CODE_BOX} basis-60`}>
            {showsPlaceholder ? '•'.repeat(64) : '(stored securely — not retrievable)'}
          </code>
          <Button size="sm" variant="ghost" onClick={() => setShowsPlaceholder(!showsPlaceholder)}>
            {showsPlaceholder ? 'Hide' : 'Show placeholder'}
          </Button>
        </div>
        {isConfirming ? (
          <Notice tone="danger">
            <p>
              Rotating invalidates your current secret immediately. All integrations using it will stop
              working until updated.
            </p>
            <div className="mt-2 flex gap-2">
              <Button
                size="sm"
                variant="danger"
                busy={rotate.isPending}
                onClick={() => rotate.mutate(client_id)}
              >
                {rotate.isPending ? 'Rotating…' : 'Yes, rotate now'}
              </Button>
              <Button size="sm" onClick={() => setIsConfirming(false)}>
                Cancel
              </Button>
            </div>
          </Notice>
        ) : (
          <Button size="sm" onClick={() => setIsConfirming(true)}>
            Rotate secret
          </Button>
        )}
      </AppDetail>
      <RedirectUris uris={client.redirect_uris} />
      {webhook_url && (
        <AppDetail label="Webhook URL">
          <p className="break-all font-mono text-xs">{webhook_url}</p>
          <p className="mt-1 text-ink-faint text-xs">
            A signed webhook subscription is created automatically each time a merchant connects.
          </p>
        </AppDetail>
      )}
      <AppDetail label="Allowed scopes">
        <ScopeChips scopes={client.allowed_scopes} />
      </AppDetail>
      {website && <WebsiteLink url={website} />}
    </AppCard>
  )
}
