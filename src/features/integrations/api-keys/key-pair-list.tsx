/*
 * Shows key pairs as a table with up to two rows per pair and a button that revokes the pair as a
 * whole. The parent supplies the pairs and, through renderValue, what stands in the Value column,
 * so no key text is kept here. Revoking goes from askToRevoke through the confirm dialog to the
 * mutation, whose pendingInput marks the pair that is being revoked.
 */
import type { ReactNode } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { serverNow } from '@/foundation/runtime/server-clock'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { capitalize } from '@/foundation/text/words'
import { API_ACCESS_KEY } from '@/services/connect/connected-apps-service'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { type ApiKeyHalf, type ApiKeyPair, revokeKeyPair } from './api-keys-service'

/**
 * Shared by the header and the key rows so that their columns line up. Below md the cells stack
 * and the header is hidden.
 */
const COLUMNS = 'grid items-center gap-x-4 gap-y-1 px-3 py-2 md:grid-cols-[9rem_minmax(0,1fr)_11rem]'

/**
 * The secret half's source wins; the publishable half is asked when the secret is missing or has
 * none. A source of acme reads "via Acme", and a pair without a source reads Manual.
 */
function sourceOf({ secret, publishable }: ApiKeyPair): string {
  const source = secret?.oauth_source ?? publishable?.oauth_source
  return source ? `via ${capitalize(source)}` : 'Manual'
}

/**
 * Goes by the secret half alone, and by serverNow() rather than the device's own clock. An
 * unreadable date parses to NaN, and NaN is never less than a number, so such a pair gets no
 * Expired badge.
 */
const isExpired = ({ secret }: ApiKeyPair) => Date.parse(secret?.expires_at ?? '') < serverNow()

export function KeyPairList({
  pairs,
  renderValue,
}: {
  pairs: ApiKeyPair[]
  renderValue: (keyId: string) => ReactNode
}) {
  const timeZone = useStoreTimezone()
  const { confirm, dialog } = useConfirmDialog()
  const revoke = useStoreMutation({
    mutationFn: revokeKeyPair,
    invalidates: [API_ACCESS_KEY],
    errorToast: 'Failed to revoke key pair',
  })
  async function askToRevoke(pairId: string) {
    const isSure = await confirm({
      title: 'Revoke this key pair?',
      message: 'Both the secret and publishable keys will stop working immediately.',
      confirmLabel: 'Revoke',
      tone: 'danger',
      undo: null,
    })
    // Nothing is sent unless the user agrees. The pair's id is sent, not a key's, so both halves
    // go together.
    if (isSure) revoke.mutate(pairId)
  }
  // A half that is null gives no row, and the pair's other half still shows.
  const row = (label: string, key: ApiKeyHalf | null) =>
    key && (
      <div className={COLUMNS}>
        <span className="font-medium">{label}</span>
        {renderValue(key.id)}
        <span className="text-ink-soft text-xs">
          {key.last_used_at ? formatStoreDateTime(key.last_used_at, timeZone) : 'Never used'}
        </span>
      </div>
    )
  return (
    <div className="divide-y divide-line-soft overflow-hidden rounded-lg border border-line text-sm">
      <div className={`${COLUMNS} text-ink-soft text-xs max-md:hidden`}>
        <span>Key</span>
        <span>Value</span>
        <span>Last used</span>
      </div>
      {pairs.map((pair, index) => (
        <div key={pair.pair_id}>
          <div className="flex items-center gap-2 bg-canvas px-3 py-1.5">
            <span className="font-medium">Key Pair {index + 1}</span>
            <span className="text-ink-soft text-xs">{sourceOf(pair)}</span>
            {isExpired(pair) && <Badge tone="danger">Expired</Badge>}
            <Button
              size="sm"
              className="ml-auto"
              busy={revoke.pendingInput === pair.pair_id}
              onClick={() => askToRevoke(pair.pair_id)}
            >
              {revoke.pendingInput === pair.pair_id ? 'Revoking…' : 'Revoke'}
            </Button>
          </div>
          {row('Secret key', pair.secret)}
          {row('Publishable key', pair.publishable)}
        </div>
      ))}
      {dialog}
    </div>
  )
}
