/*
 * Explains what connecting Klaviyo involves and offers three ways on: go to the consent screen,
 * use a private key instead, or cancel. The dialog keeps no state and starts no request itself.
 * Each button only calls back to the parent, which returns progress through `connecting` and a
 * failure through `error`.
 */
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'

interface KlaviyoConnectDialogProps {
  /**
   * While true, the two other footer buttons are disabled and the primary one shows
   * "Redirecting…". `onClose` of the dialog still leads to `onCancel`, so the parent must be ready
   * for that call during a connection attempt.
   */
  connecting: boolean
  error: string | null
  onCancel: () => void
  onConnect: () => void
  onUseKey: () => void
}

export function KlaviyoConnectDialog({
  connecting,
  error,
  onCancel,
  onConnect,
  onUseKey,
}: KlaviyoConnectDialogProps) {
  const platform = usePlatformDisplayName()
  // Pairs of heading and text. The heading doubles as the React key below, so two points must not
  // share one.
  const points = [
    [
      'Automatic sync.',
      'New customers, online orders and in-store sales are sent as profiles and events, with no manual export.',
    ],
    [
      'Secure connection.',
      `You sign in to Klaviyo and authorize access. ${platform} never sees or stores your password, and you can disconnect at any time.`,
    ],
    [
      "Permissions you'll grant.",
      'Approve Profiles and Events, read and write, on the consent screen. The connection is tested right after connecting.',
    ],
  ]
  return (
    <Dialog
      title="Connect Klaviyo"
      description={`${platform} will sync your store's commerce events into Klaviyo, so that your email and SMS flows (welcome, abandoned cart, post-purchase) fire automatically.`}
      onClose={onCancel}
      footer={
        <>
          <Button variant="ghost" disabled={connecting} onClick={onUseKey}>
            Use a private key
          </Button>
          <Button disabled={connecting} onClick={onCancel}>
            Cancel
          </Button>
          <Button variant="primary" busy={connecting} onClick={onConnect}>
            {connecting ? 'Redirecting…' : 'Connect Klaviyo'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3 text-ink-soft text-sm">
        {points.map(([heading, text]) => (
          <p key={heading}>
            <strong className="font-medium text-ink">{heading}</strong> {text}
          </p>
        ))}
        <Notice>
          After you click Connect, you'll be taken to Klaviyo to approve, then brought right back here — we'll
          confirm everything's wired and tell you if anything needs adjusting.
        </Notice>
        {error && <Notice tone="danger">{error}</Notice>}
      </div>
    </Dialog>
  )
}
