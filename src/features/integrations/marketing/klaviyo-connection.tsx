/*
 * Shows a connected Klaviyo account: how it was connected, what the last health result says, which
 * list subscribers join, and a button to send existing data. Only the list picker talks to the
 * backend, reading the lists through a query and saving a choice at once. Health and the state of
 * the backfill come in as props, so the parent owns both and runs those calls.
 */
import { useQuery } from '@tanstack/react-query'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import type { KlaviyoStatus } from '../connector-statuses'
import { INTEGRATION_SETTINGS_KEY } from '../use-integration-settings'
import { type KlaviyoHealth, listsQuery, saveKlaviyoList } from './klaviyo-service'

/**
 * Picks one of three messages. A healthy result wins. Otherwise missing scopes are named, and only
 * when there are none does the error text show, with a general sentence if that is absent or
 * empty.
 */
function HealthNotice({ health, onShowFix }: { health: KlaviyoHealth; onShowFix: () => void }) {
  const platform = usePlatformDisplayName()
  if (health.ok) return <Notice tone="success">Connection healthy — profiles & events are syncing.</Notice>
  return (
    <Notice tone="warning" title="Limited connection — sync is not active yet.">
      {health.missingScopes.length > 0 ? (
        <p>
          Klaviyo hasn't granted: <code className="font-mono text-xs">{health.missingScopes.join(', ')}</code>
          . Enable these on your Klaviyo app to start syncing.
        </p>
      ) : (
        <p>{health.error || `${platform} cannot write to your Klaviyo account yet.`}</p>
      )}
      <Button size="sm" className="mt-2" onClick={onShowFix}>
        Show me how to fix it
      </Button>
    </Notice>
  )
}

/**
 * The saved choice comes from the integration settings, not from the lists query. That is why a
 * save invalidates the settings key and leaves the lists alone.
 */
function ListPicker({ storeId, listId }: { storeId: string; listId: string | null }) {
  const { data: lists = [], isPending, error } = useQuery(listsQuery(storeId))
  // A failed save is reported under the field through `save.error`, so the toast is turned off to
  // avoid telling it twice.
  const save = useStoreMutation({
    mutationFn: saveKlaviyoList,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    errorToast: false,
  })
  // A failed read and an account without lists both leave `lists` empty, so the hint has to tell
  // them apart.
  const reason = error
    ? getEdgeErrorMessage(error, 'The lists could not be read.')
    : 'No lists found — needs the lists permission on your Klaviyo app.'
  // Reads as `(isPending || lists.length) ? '' : reason`. While loading, or with 2 lists, nothing
  // is added to the hint. With 0 lists after loading, the reason follows in brackets.
  const noLists = isPending || lists.length ? '' : ` (${reason})`
  return (
    <Field
      label="Marketing list (optional)"
      hint={`Newsletter subscribers are added to this list, for email only. The built-in storefront has no sign-up: Klaviyo's own forms can collect them.${noLists}`}
      error={save.error ? getEdgeErrorMessage(save.error, 'Could not save the list.') : undefined}
      className="max-w-xl"
    >
      <Select
        options={[
          { value: '', label: "— Don't auto-subscribe —" },
          ...lists.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        value={save.pendingInput ?? listId ?? ''}
        savesAtOnce
        onValueChange={(id) => save.mutate(id)}
        disabled={save.isPending || lists.length === 0}
      />
    </Field>
  )
}

interface BackfillProps {
  start: () => void
  isPending: boolean
  /** What it has sent. */
  data?: string
}

function Backfill({ start, isPending, data }: BackfillProps) {
  return (
    <div className="flex flex-col gap-3 border-line-soft border-y py-4 text-sm">
      <div>
        <h4 className="font-semibold text-ink">Sync existing data</h4>
        <p className="mt-0.5 text-ink-soft">
          Push your current customers and recent orders to Klaviyo now, so your account isn't empty. New
          activity syncs automatically while Klaviyo is connected. After it was disconnected, this sends what
          it missed.
        </p>
      </div>
      <Button className="self-start" busy={isPending} onClick={start}>
        {isPending ? 'Syncing…' : 'Sync existing customers & orders'}
      </Button>
      {data && <Notice tone="success">{data}</Notice>}
    </div>
  )
}

interface KlaviyoConnectionProps {
  storeId: string
  status: KlaviyoStatus
  /**
   * Left out when there is no result to show, and then no health notice is rendered at all.
   */
  health?: KlaviyoHealth
  onShowFix: () => void
  sync: BackfillProps
}

/** The card's body while it is connected. */
export function KlaviyoConnection({ storeId, status, health, onShowFix, sync }: KlaviyoConnectionProps) {
  // With the account id "AB12" the line reads "Connected — account AB12 via …". Without an id the
  // middle part disappears.
  const account = status.accountId ? ` — account ${status.accountId}` : ''
  return (
    <>
      <div className="text-sm">
        <p className="font-medium text-success-ink">
          {`Connected${account} via ${status.authMode === 'oauth' ? 'Klaviyo login' : 'a private API key'}.`}
        </p>
        <p className="mt-1 text-ink-soft">
          New customers, orders, and POS sales are forwarded to your Klaviyo account automatically.
        </p>
      </div>
      {health && <HealthNotice health={health} onShowFix={onShowFix} />}
      <ListPicker storeId={storeId} listId={status.defaultListId} />
      <Backfill {...sync} />
    </>
  )
}
