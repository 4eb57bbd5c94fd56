/*
 * Reports the result of a Klaviyo permission check in one of three views: running, passed, or
 * permissions still needed. The parent runs the check and the reconnect and passes their state in,
 * and the dialog only selects the view and calls back. In the last view, `staleToken` decides
 * whether the user is told how to enable scopes or just to reconnect.
 */
import { CircleCheck, ExternalLink, TriangleAlert } from 'lucide-react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Button, buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { Spinner } from '@/ui/spinner'
import type { KlaviyoHealth } from './klaviyo-service'

const KLAVIYO_MANAGE_APPS_URL = 'https://www.klaviyo.com/manage-apps'

/**
 * Readable names for scope ids. The list of missing scopes falls back to the raw id, so a scope
 * without an entry here still shows, as in "x:read — x:read".
 */
const KLAVIYO_SCOPE_LABELS: Record<string, string> = {
  'profiles:write': 'Profiles · Write',
  'profiles:read': 'Profiles · Read',
  'events:write': 'Events · Write',
  'lists:read': 'Lists · Read',
  'lists:write': 'Lists · Write',
  'subscriptions:write': 'Subscriptions · Write',
}

interface KlaviyoPermissionCheckDialogProps {
  /**
   * May be undefined. Without a result, and with no test running, the dialog falls through to the
   * last view, without a list of missing permissions.
   */
  health?: KlaviyoHealth
  testing: boolean
  /** The scopes may be enabled by now, while the token still carries the old ones. */
  staleToken: boolean
  /**
   * Disables the re-check and marks the reconnect button as busy, but the dialog can still be
   * closed with "Later".
   */
  reconnecting: boolean
  /** Of the last attempt to reconnect. */
  error: string | null
  onClose: () => void
  onRetest: () => void
  onReconnect: () => void
}

/**
 * The steps end with Reconnect because a token keeps the scopes it was issued with. Saving new
 * scopes in Klaviyo and then only checking again would test the old token. The link opens in a new
 * tab, so this dialog stays there to come back to.
 */
function ScopeSteps() {
  const platform = usePlatformDisplayName()
  return (
    <>
      <ol className="flex list-decimal flex-col gap-1 pl-5">
        <li>Open the Manage apps page and pick the {platform} app.</li>
        <li>Find Scopes and click Edit scopes.</li>
        <li>Set each missing permission to Read & Write, or Write.</li>
        <li>Click Save.</li>
        <li>Come back and click Reconnect: a saved scope only applies to a new connection.</li>
      </ol>
      <a
        href={KLAVIYO_MANAGE_APPS_URL}
        target="_blank"
        rel="noreferrer"
        className={cn(buttonStyles(), 'self-start')}
      >
        <ExternalLink aria-hidden="true" />
        Open Klaviyo Manage apps
      </a>
      <p className="text-xs">
        Enabling a scope does not upgrade the current connection. Reconnect mints a fresh token.
      </p>
    </>
  )
}

/**
 * The order of the checks matters: a running test hides any earlier result, then a healthy one
 * ends the flow, and everything else is treated as unfinished.
 */
export function KlaviyoPermissionCheckDialog(props: KlaviyoPermissionCheckDialogProps) {
  const { health, testing, staleToken, reconnecting, onClose } = props
  const platform = usePlatformDisplayName()
  // Comes before `health` is looked at, so a re-check doesn't leave the previous outcome on screen
  // while the new one is pending.
  if (testing) {
    return (
      <Dialog
        title="Checking your Klaviyo connection…"
        description="Running a quick read & write check against your Klaviyo account…"
        icon={<Spinner className="mt-0.5 size-5" />}
        onClose={onClose}
        footer={<Button onClick={onClose}>Later</Button>}
      />
    )
  }
  // Needs an actual result with `ok` set. An undefined `health` must not pass for success.
  if (health?.ok) {
    return (
      <Dialog
        title="Klaviyo is connected & ready"
        description={`${platform} can read your account and write profiles and events. New customers, orders and in-store sales now sync automatically.`}
        icon={<CircleCheck aria-hidden="true" className="mt-0.5 size-5 shrink-0 text-success-ink" />}
        onClose={onClose}
        footer={
          <Button variant="primary" onClick={onClose}>
            Done
          </Button>
        }
      >
        <Notice tone="success">Nothing else to configure. You can close this window.</Notice>
      </Dialog>
    )
  }
  // A failed reconnect takes precedence over the error of the check. With `props.error` null, the
  // check's own message shows, if it has one. "Re-check" is offered in the footer below only while
  // the token isn't stale, since testing the same token again could not pick up new scopes.
  const error = props.error ?? health?.error
  return (
    <Dialog
      title="One more step to finish Klaviyo"
      description={`Your account connected, but Klaviyo did not grant the permissions ${platform} needs. Customer and order sync will be rejected until they are enabled.`}
      icon={<TriangleAlert aria-hidden="true" className="mt-0.5 size-5 shrink-0 text-warning-ink" />}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            Later
          </Button>
          {!staleToken && (
            <Button disabled={reconnecting} onClick={props.onRetest}>
              Re-check
            </Button>
          )}
          <Button variant="primary" busy={reconnecting} onClick={props.onReconnect}>
            {reconnecting ? 'Reconnecting…' : 'Reconnect'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3 text-ink-soft text-sm">
        {error && <Notice tone="danger">{error}</Notice>}
        {health && health.missingScopes.length > 0 && (
          <Notice tone="warning" title="Missing permissions">
            <ul>
              {health.missingScopes.map((scope) => (
                <li key={scope}>
                  <code className="font-mono text-xs">{scope}</code> — {KLAVIYO_SCOPE_LABELS[scope] ?? scope}
                </li>
              ))}
            </ul>
          </Notice>
        )}
        {staleToken ? (
          <Notice title="You've enabled the scopes — now reconnect to apply them.">
            Klaviyo attaches scopes to a token only at connect time. Reconnect gets a fresh token without
            losing anything.
          </Notice>
        ) : (
          <ScopeSteps />
        )}
      </div>
    </Dialog>
  )
}
