/*
 * Shows the state of the store's request signing secret and lets the user reveal it once or
 * replace it. The query tells whether a secret exists and is still unseen, which picks what hidden
 * draws. Revealing or regenerating puts the text itself into local state, and from then on
 * SecretValue stands in place of the query's view. Both mutations invalidate the query, and each
 * one's button is disabled while the other runs.
 */
import { useQuery } from '@tanstack/react-query'
import { ShieldCheck } from 'lucide-react'
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { QueryState } from '@/shared/lists/query-state'
import { ConfigurableSectionCard } from '@/shared/providers/configurable-section-card'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import {
  regenerateSigningSecret,
  revealSigningSecret,
  SIGNING_SECRET_KEY,
  signingSecretQuery,
} from './api-keys-service'
import { SecretValue, SHOWN_MS } from './secret-value'

const LABELS = { show: 'Show secret', hide: 'Hide secret', copy: 'Copy to clipboard' }

export function SigningSecretCard({ storeId }: { storeId: string }) {
  const query = useQuery(signingSecretQuery(storeId))
  const { confirm, dialog } = useConfirmDialog()
  // Held here and not in the signing secret query, so it is gone when the card unmounts. It takes
  // precedence over that query: after a reveal the secret no longer counts as unseen, and without
  // this copy the text would vanish from the page.
  const [secret, setSecret] = useState<string | null>(null)
  // Starts as true so that a revealed secret can be read without another click.
  const [isShown, setIsShown] = useState(true)
  const reveal = useStoreMutation({
    mutationFn: revealSigningSecret,
    invalidates: [SIGNING_SECRET_KEY],
    onSuccess: setSecret,
    // The request succeeds even when there is nothing left to reveal: it answers null, no text is
    // shown, and the warning explains why. With a real secret this gives false, so the warning
    // stays away.
    successToast: (revealed) =>
      !revealed && {
        variant: 'warning',
        title: 'This secret has already been revealed. Regenerate to get a new one.',
      },
    errorToast: 'Failed to reveal HMAC secret',
  })
  const regenerate = useStoreMutation({
    mutationFn: regenerateSigningSecret,
    invalidates: [SIGNING_SECRET_KEY],
    // Unmasks the new text even if the user had hidden the one before, then masks it after
    // SHOWN_MS, the 30 seconds that the toast announces. The text stays in state, so the eye
    // button can bring it back.
    onSuccess(created) {
      setSecret(created)
      setIsShown(true)
      setTimeout(() => setIsShown(false), SHOWN_MS)
    },
    successToast: 'HMAC secret regenerated successfully. Copy it now - it will be hidden after 30 seconds.',
    errorToast: 'Failed to regenerate HMAC secret',
  })
  async function askToRegenerate() {
    const isSure = await confirm({
      title: 'Regenerate HMAC secret?',
      message:
        'This will invalidate all existing signed requests. Update your integration immediately after regeneration.',
      confirmLabel: 'Regenerate',
      tone: 'danger',
      undo: null,
    })
    // Sent after consent because requests signed with the old secret stop being valid.
    if (isSure) regenerate.mutate()
  }

  // Draws three cases: no vaulted secret gives the hint to regenerate, an unseen one gives bullets
  // and the reveal button, and one already seen gives bullets without the button. The 48 bullets
  // are fixed and say nothing about the secret's length.
  const hidden = ({ isVaulted, isUnseen }: { isVaulted: boolean; isUnseen: boolean }) =>
    isVaulted ? (
      <>
        <code aria-hidden="true" className="break-all text-xs">
          {'•'.repeat(48)}
        </code>
        <p className="text-ink-soft text-xs">
          {isUnseen
            ? 'You can view this secret once. After you reveal & copy it, it stays hidden.'
            : 'Hidden for security — regenerate to reveal a new secret'}
        </p>
        {isUnseen && (
          <Button
            size="sm"
            className="self-start"
            busy={reveal.isPending}
            disabled={regenerate.isPending}
            onClick={() => reveal.mutate()}
          >
            {reveal.isPending ? 'Revealing…' : 'Reveal secret (once)'}
          </Button>
        )}
      </>
    ) : (
      <p className="text-ink-soft text-xs">This store has no secret yet — regenerate to get one</p>
    )

  return (
    <ConfigurableSectionCard
      title="HMAC Request Signing"
      description="Sign the products that you send with your API key."
      icon={ShieldCheck}
      active={false}
    >
      <div className="flex flex-wrap items-start justify-between gap-3 text-sm">
        <div>
          <p className="font-medium">HMAC Secret</p>
          <p className="text-ink-soft">
            Once your store has a secret, product requests with its API key are refused unless they are
            signed.
          </p>
        </div>
        <Button busy={regenerate.isPending} disabled={reveal.isPending} onClick={askToRegenerate}>
          {regenerate.isPending ? 'Regenerating...' : 'Regenerate Secret'}
        </Button>
      </div>
      <div className="flex flex-col gap-2 rounded-lg bg-canvas p-3">
        {secret ? (
          <SecretValue text={secret} isShown={isShown} onShownChange={setIsShown} labels={LABELS} />
        ) : (
          <QueryState query={query}>{hidden}</QueryState>
        )}
      </div>
      <Notice tone="warning" title="Security Requirements">
        <ul>
          <li>• All product requests MUST include HMAC signature</li>
          <li>• Sign requests with X-Timestamp and X-Signature headers</li>
          <li>• X-Signature is the hex HMAC-SHA256 of X-Timestamp (Unix seconds), a dot and the body</li>
          <li>• Regenerate secret immediately if compromised</li>
          <li>• Never expose HMAC secret in client-side code</li>
          <li>• Use this secret alongside your API key for authentication</li>
        </ul>
      </Notice>
      {dialog}
    </ConfigurableSectionCard>
  )
}
