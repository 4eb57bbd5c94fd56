/*
 * Lists the apps that are connected to the store and lets the user cut one off. ConnectedAppsCard
 * runs the query and hands each session to a ConnectedApp row; the row's button reports back
 * through onDisconnect, which puts that session in chosenSession. While one is chosen,
 * DisconnectAppDialog is mounted for it and does the disconnecting itself, and closing it clears
 * the choice.
 */
import { useQuery } from '@tanstack/react-query'
import { AppWindow, Plug } from 'lucide-react'
import { useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type ConnectSession, connectedAppsQuery } from '@/services/connect/connected-apps-service'
import { QueryState } from '@/shared/lists/query-state'
import { ConfigurableSectionCard } from '@/shared/providers/configurable-section-card'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Spinner } from '@/ui/spinner'
import { DisconnectAppDialog } from './disconnect-app-dialog'

function ConnectedApp({ app, onDisconnect }: { app: ConnectSession; onDisconnect: () => void }) {
  const timeZone = useStoreTimezone()
  return (
    <div className="flex items-start gap-3 text-sm">
      {app.client_logo_url?.match(/^https?:\/\//) ? (
        <img src={app.client_logo_url} alt="" className="size-9 rounded-lg object-contain" />
      ) : (
        <AppWindow aria-hidden="true" className="size-9 shrink-0 rounded-lg bg-canvas p-2 text-ink-soft" />
      )}
      <div className="min-w-0 flex-1 space-y-1">
        <p className="flex flex-wrap items-center gap-2 font-medium">
          {app.client_name}
          {!app.is_active ? (
            <Badge>Switched off</Badge>
          ) : app.environment === 'production' ? (
            <Badge tone="success">Live</Badge>
          ) : (
            <Badge tone="brand">Sandbox</Badge>
          )}
        </p>
        {!app.is_active && (
          <p className="text-ink-soft text-xs">
            Whoever offers this app has switched it off. It can’t reach your store until it is on again.
          </p>
        )}
        <p className="text-ink-soft text-xs">
          Connected {formatStoreDate(app.connected_at, timeZone)}
          {app.last_used_at && ` · Last used ${formatStoreDateTime(app.last_used_at, timeZone)}`}
        </p>
        <details className="text-xs">
          <summary className="cursor-pointer text-ink-soft">View permissions ({app.scopes.length})</summary>
          <p className="mt-2 flex flex-wrap gap-1.5">
            {app.scopes.map((scope) => (
              <code key={scope} className="rounded bg-ink/6 px-1.5 py-0.5">
                {scope}
              </code>
            ))}
          </p>
        </details>
      </div>
      <Button size="sm" onClick={onDisconnect}>
        Disconnect
      </Button>
    </div>
  )
}

export function ConnectedAppsCard({ storeId }: { storeId: string }) {
  const platform = usePlatformDisplayName()
  const query = useQuery(connectedAppsQuery(storeId))
  // Holds the whole session rather than its id, so the dialog keeps its name, scopes and
  // environment even if a refetch drops the app from the list. Null means that no dialog is open.
  const [chosenSession, setChosenSession] = useState<ConnectSession | null>(null)
  // The dialog stands outside QueryState, so it doesn't depend on whether the list, the loading
  // text or the empty state is drawn.
  return (
    <ConfigurableSectionCard
      title="Connected Apps"
      description={`Third-party apps you've authorized via Login with ${platform}.`}
      icon={Plug}
      active={false}
    >
      <QueryState
        query={query}
        loading={
          <p className="flex items-center gap-2 text-ink-soft text-sm">
            <Spinner /> Loading connected apps…
          </p>
        }
        empty={
          <EmptyState
            icon={<Plug />}
            title="No apps connected yet"
            description={`Tools that connect via “Login with ${platform}” will appear here`}
          />
        }
      >
        {(apps) =>
          apps.map((app) => (
            <ConnectedApp key={app.session_id} app={app} onDisconnect={() => setChosenSession(app)} />
          ))
        }
      </QueryState>
      {chosenSession && <DisconnectAppDialog app={chosenSession} onClose={() => setChosenSession(null)} />}
    </ConfigurableSectionCard>
  )
}
