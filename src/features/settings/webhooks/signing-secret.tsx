/*
 * Shows a webhook signing secret with buttons to hide and to copy it, in two settings. The banner
 * masks it after a set time, while the dialog leaves it visible and can't be finished until the
 * user has ticked that it is saved. Both hand the secret to the same inner component, which holds
 * it only as a prop.
 */
import { Check, Copy, Eye, EyeOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { useCopy } from '@/ui/use-copy'

/**
 * 30,000 ms are the 30 seconds that the banner's text promises, so the two have to be changed
 * together.
 */
const BANNER_MS = 30_000

/**
 * Without `hideAfterMs` it stays visible until the user hides it.
 */
function Secret({ secret, hideAfterMs }: { secret: string; hideAfterMs?: number }) {
  const [visible, setVisible] = useState(true)
  const { copy, isCopied } = useCopy(secret, {
    failure: ['Could not copy', 'Select the secret and copy it by hand.'],
  })
  // Masks the secret but leaves the component in place. The cleanup stops the timer on unmount or
  // when the time changes, so that an old timer can't fire later.
  useEffect(() => {
    if (!hideAfterMs) return
    const timer = setTimeout(() => setVisible(false), hideAfterMs)
    return () => clearTimeout(timer)
  }, [hideAfterMs])
  // The mask has one dot for each character, so 20 characters give 20 dots. Copying takes `secret`
  // itself and works while it is masked. The status line is there even when empty, so screen
  // readers notice the text that appears in it.
  return (
    <div className="mt-1.5">
      <div className="flex items-center gap-1">
        <code className="min-w-0 flex-1 break-all rounded-md border border-line bg-surface px-2.5 py-2 font-mono text-ink text-xs">
          {visible ? secret : '•'.repeat(secret.length)}
        </code>
        <IconButton
          label={visible ? 'Hide' : 'Show'}
          icon={visible ? <EyeOff /> : <Eye />}
          onClick={() => setVisible(!visible)}
        />
        <IconButton label="Copy to clipboard" icon={isCopied ? <Check /> : <Copy />} onClick={copy} />
      </div>
      <p role="status" className="text-success-ink text-xs">
        {isCopied && 'Copied to clipboard'}
      </p>
    </div>
  )
}

export function WebhookSecretBanner({ secret }: { secret: string }) {
  return (
    <Notice tone="warning" title="Signing secret — copy it before it disappears">
      Hidden automatically after 30 seconds. This is the only time it is shown.
      <Secret secret={secret} hideAfterMs={BANNER_MS} />
    </Notice>
  )
}

/**
 * `onDone` is the only way out, and the tick guards both paths to it: the button is disabled and a
 * request to close is ignored while `isSaved` is false.
 */
export function WebhookSecretDialog({ secret, onDone }: { secret: string; onDone: () => void }) {
  const [isSaved, setIsSaved] = useState(false)
  return (
    <Dialog
      guarded
      onClose={() => isSaved && onDone()}
      title="Endpoint created — save your signing secret"
      description={
        <>
          This secret is shown <b>once only</b> and cannot be retrieved again. Copy it to your secrets manager
          before closing.
        </>
      }
      bodyClassName="flex flex-col gap-4"
      footer={
        <Button variant="primary" disabled={!isSaved} onClick={onDone}>
          Done — I've saved it
        </Button>
      }
    >
      <div>
        <p className="font-medium text-ink text-sm">Signing Secret</p>
        <Secret secret={secret} />
      </div>
      <Notice tone="warning" title="Before you close this dialog:">
        <ul className="list-disc pl-4">
          <li>Store it in your secrets manager (AWS Secrets Manager, Doppler, etc.)</li>
          <li>Never commit it to source code or logs</li>
          <li>If lost, delete this endpoint and create a new one</li>
        </ul>
      </Notice>
      <Checkbox
        label="I have copied the signing secret to a safe location"
        checked={isSaved}
        onCheckedChange={setIsSaved}
      />
    </Dialog>
  )
}
