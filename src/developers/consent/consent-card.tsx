/*
 * Puts the whole decision in front of the merchant: who asks, for which store, which permissions,
 * in which environment, and what follows from agreeing. The card's only state is the list of
 * ticked scopes, which `GrantList` displays and replaces through a callback. Approving hands that
 * list to the parent, which does the request and passes progress and failure back as props. The
 * notices depend on props alone and don't block the buttons.
 */
import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import type { ConnectAuthorizeRequest } from '@/services/connect/protocol'
import { AppLogo } from '@/shared/connect/app-logo'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { GrantList } from './grant-list'
import { PlatformMark } from './platform-mark'

interface ConsentCardProps {
  client: ConnectAuthorizeRequest['client']
  /** All start ticked. */
  scopes: string[]
  /**
   * Shows the notice about the live feed. The permission hints speak of events only if `isLive`
   * holds too.
   */
  receivesWebhooks: boolean
  /**
   * Chooses between the live and the sandbox notice; one of the two is always shown.
   */
  isLive: boolean
  /** The app has keys of this store already, which stay as they are. */
  isConnected?: boolean
  /** The store that is shared; null while none is open. */
  storeName: string | null
  /** It isn't only that the stores are still loading. */
  hasNoStore: boolean
  /**
   * Adds the advice to open another store first, as the card has no store picker of its own.
   */
  hasOtherStores: boolean
  /**
   * Keeps Cancel disabled as well, so a refusal can't be sent while an approval is under way.
   */
  isSubmitting: boolean
  /** Why the last approval failed. The card stays, so that nobody grants more than they chose when they try again. */
  failure?: string
  /**
   * Gets the ticked scopes in the order of `scopes`. The list isn't empty, because the button is
   * disabled when nothing is ticked.
   */
  onApprove: (granted: string[]) => void
  onDeny: () => void
}

/**
 * `null` and an empty `storeName` differ: the heading says "your store" for both, but only `null`
 * disables the approval.
 */
export function ConsentCard({
  client,
  scopes,
  receivesWebhooks,
  isLive,
  isConnected,
  storeName,
  hasNoStore,
  hasOtherStores,
  isSubmitting,
  failure,
  onApprove,
  onDeny,
}: ConsentCardProps) {
  // `scopes` is read on the first render only. A parent that changes the list must also change the
  // card's `key`, or the ticks would still follow the old list.
  const [grantedScopes, setGrantedScopes] = useState(scopes)
  // While the stores are loading, `storeName` is null and `hasNoStore` is false: the approval is
  // disabled, but no warning claims that the merchant has no store.
  return (
    <div className="flex flex-col gap-4">
      <header className="mb-1 text-center [overflow-wrap:anywhere]">
        <div className="mb-5 flex items-center justify-center gap-3">
          <AppLogo url={client.logo_url} alt={client.name} className="size-14 rounded-xl" />
          <Ellipsis aria-hidden="true" className="size-6 text-ink-faint" />
          <PlatformMark />
        </div>
        <h1 className="text-balance font-semibold text-ink text-xl tracking-tight">
          {client.name} wants access to {storeName || 'your store'}
        </h1>
        <p className="mt-1.5 text-ink-soft text-sm">
          Authorizing will generate API keys{storeName && ` for ${storeName}`} and share them with{' '}
          <strong className="font-medium text-ink">{client.name}</strong>.
          {hasOtherStores &&
            ' To share another of your stores, open that one first and come back from the app.'}
        </p>
      </header>
      <GrantList
        scopes={scopes}
        granted={grantedScopes}
        receivesEvents={receivesWebhooks && isLive}
        onGrantedChange={setGrantedScopes}
      />
      {receivesWebhooks && (
        <Notice title="Receive a live feed of your store's activity">
          Order, catalog, and store-update events are sent to the app's server as they happen. You can turn
          this off anytime in Settings → Webhooks.
        </Notice>
      )}
      {isLive ? (
        <Notice tone="success" title="Live environment">
          This will connect to your real store data and live transactions.
        </Notice>
      ) : (
        <Notice tone="warning" title="Sandbox / test environment">
          Test data only — no real transactions will occur. The developer controls when to switch this to
          production.
        </Notice>
      )}
      {isConnected && (
        <Notice tone="warning" title={`${client.name} is already connected`}>
          Authorizing adds a connection. The earlier one keeps its own permissions, also those that you leave
          out here, until you disconnect it.
        </Notice>
      )}
      <p className="text-ink-soft text-xs leading-5">
        These keys stay active until you revoke them from{' '}
        <strong className="font-medium text-ink">Integrations → API Keys → Connected Apps</strong>. You can
        disconnect {client.name} at any time.
      </p>
      {hasNoStore && (
        <Notice tone="warning" title="You have no store to share">
          Open a store or join one, then come back from the app.
        </Notice>
      )}
      {failure && <Notice tone="danger">{failure}</Notice>}
      <div className="flex flex-col gap-2">
        <Button
          variant="primary"
          size="lg"
          busy={isSubmitting}
          disabled={storeName === null || grantedScopes.length === 0}
          onClick={() => onApprove(grantedScopes)}
        >
          <span className="truncate">{isSubmitting ? 'Authorizing…' : `Authorize ${client.name}`}</span>
        </Button>
        <Button size="lg" disabled={isSubmitting} onClick={onDeny}>
          Cancel — don't allow
        </Button>
      </div>
    </div>
  )
}
