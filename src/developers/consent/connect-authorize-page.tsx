/*
 * Lets a merchant approve or refuse an app's request for access to their store. The page sends
 * signed-out visitors to the login with the whole address to come back to, and otherwise hands the
 * query string to `Consent`. That loads the request, narrows its scopes to the store's features
 * and shows the consent card. Either answer ends in a full navigation: approval goes to the
 * address the server returns, refusal to the app's redirect address with an error.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleAlert } from 'lucide-react'
import { Navigate, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'
import { useCurrentStore, useStoreSwitcher } from '@/foundation/store/use-store'
import { connectedAppsQuery } from '@/services/connect/connected-apps-service'
import { AuthCard } from '@/shared/sign-in/auth-card'
import { AuthPage } from '@/shared/sign-in/auth-page'
import { LoadingState } from '@/ui/loading-state'
import { ConsentCard } from './consent-card'
import { filterConsentScopes } from './consent-scopes'
import { approveRequest, authorizeRequestQuery } from './consent-service'

/**
 * Does nothing if the address can't be parsed as an absolute URL. Parameters already there are
 * kept: `x=1` with the state `abc` becomes `x=1&error=access_denied&state=abc`.
 */
function deny(redirectUri: string, state: string): void {
  if (!URL.canParse(redirectUri)) return
  const target = new URL(redirectUri)
  target.searchParams.set('error', 'access_denied')
  if (state) target.searchParams.set('state', state)
  window.location.assign(target)
}

function Consent({ parameters }: { parameters: URLSearchParams }) {
  // A missing parameter reads as an empty string, so every field of `link` is a string.
  const read = (name: string) => parameters.get(name) ?? ''
  const link = {
    client_id: read('client_id'),
    redirect_uri: read('redirect_uri'),
    scope: read('scope'),
    state: read('state'),
  }
  const { storeId, storeName, isInitialized, error: storeError } = useCurrentStore()
  const { hasMultipleStores } = useStoreSwitcher()
  const wholesale = useB2BEnabled()
  // Only a literal `true` counts, so an absent flag leaves the dispute scopes out.
  const marketplace = useDeploymentConfig().flags['storefront.marketplace_enabled'] === true
  // `link` is a new object on each render, but query keys are compared by content, so this stays
  // the same query.
  const query = useQuery(authorizeRequestQuery(link))
  // Only for a word on earlier connections, so its failure keeps nobody from going on.
  const connectedApps = useQuery({ ...connectedAppsQuery(storeId ?? ''), enabled: Boolean(storeId) }).data
  // No toast, because the card shows the message itself beside the buttons.
  const approve = useAppMutation({
    mutationFn: approveRequest,
    errorToast: false,
    onSuccess: (target) => window.location.assign(target),
  })

  useDocumentTitle(`Connect ${query.data?.client.name ?? 'an app'}`)

  // Must come before the loading check: a failed first load has no data either and would look as
  // if it were still loading.
  if (query.error)
    return (
      <div role="alert" className="flex flex-col items-center gap-2 text-center">
        <CircleAlert aria-hidden="true" className="size-12 rounded-full bg-danger-surface p-3 text-danger" />
        <h1 className="font-semibold text-ink text-lg">Invalid request</h1>
        <p className="text-ink-soft text-sm">{query.error.message}</p>
      </div>
    )
  if (!query.data) return <LoadingState className="py-8">Loading authorization request…</LoadingState>

  const { client, request } = query.data
  const scopes = filterConsentScopes(request.scopes, wholesale, marketplace)
  const environment = parameters.get('environment') ?? request.environment
  // Anything but exactly `production` is shown as a test environment. Earlier connections are
  // matched on the same split, so a sandbox connection doesn't count when the request is for
  // production.
  const isLive = environment === 'production'
  // The card copies the scopes into its state when it mounts. If a feature flag changes the list,
  // the new key mounts it again, so the ticks always belong to the scopes on screen.
  return (
    <ConsentCard
      key={scopes.join()}
      client={client}
      scopes={scopes}
      receivesWebhooks={request.receives_webhooks === true}
      isLive={isLive}
      isConnected={connectedApps?.some(
        (app) => app.client_id === client.client_id && (app.environment === 'production') === isLive,
      )}
      storeName={storeId && (storeName ?? 'your store')}
      hasNoStore={isInitialized && !storeError && !storeId}
      hasOtherStores={hasMultipleStores}
      isSubmitting={approve.isPending}
      failure={approve.error?.message}
      onApprove={(granted) =>
        storeId && approve.mutate({ ...link, store_id: storeId, environment, scope: granted.join(' ') })
      }
      onDeny={() => deny(request.redirect_uri, link.state)}
    />
  )
}

export default function ConnectAuthorizePage() {
  const { isAuthenticated } = useAuth()
  // The path and query are encoded as one value, since a bare `&` would cut the return address
  // short: `?a=1&b=2` travels as `%3Fa%3D1%26b%3D2`.
  const { pathname, search } = useLocation()
  if (!isAuthenticated)
    return <Navigate replace to={`/login?redirect=${encodeURIComponent(pathname + search)}`} />
  // Keyed by the query string, so another link starts with no error or pending approval left from
  // the one before.
  return (
    <AuthPage width={480}>
      <AuthCard>
        <Consent key={search} parameters={new URLSearchParams(search)} />
      </AuthCard>
    </AuthPage>
  )
}
