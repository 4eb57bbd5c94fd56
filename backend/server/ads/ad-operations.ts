/*
 * Puts named ad operations behind one edge function that checks permissions, and holds both halves
 * of the OAuth sign-in. `startSignIn` issues a state and puts the page's prefix before it;
 * `redeemSignIn` takes the prefix off again and redeems the state before it hands out the grant.
 * Both get the redirect address from `redirectUri`, because the token request has to name the one
 * that the sign-in began with.
 */
import * as z from 'zod'
import {
  type EdgeCall,
  type EdgeFunction,
  HttpError,
  parseBody,
  storeOfCaller,
  withActions,
} from '../edge-function.ts'
import { MANAGES_CONNECTORS } from '../integrations/connector-actions.ts'
import type { OAuthProviderName } from '../oauth/directory.ts'
import { redeemState, startAuthorization } from '../oauth/state.ts'
import { siteOf } from '../sites.ts'
import type { AdProvider, AdStore } from './ad-account.ts'
import { readAdSettings } from './ad-settings.ts'

export type Operations = Record<string, (store: AdStore, call: EdgeCall) => Promise<unknown>>

/** Dispatches on `action` or `op`. Whoever sees the page may run `reads`; the analytics show the performance too. */
export function adOperations(reads: Operations, writes: Operations): EdgeFunction {
  // A Map finds own entries only, so an action named `constructor` yields nothing. A write
  // replaces a read of the same name.
  const operations = new Map(Object.entries({ ...reads, ...writes }))
  return withActions(operations.keys(), async (call) => {
    const name = String(call.body.action ?? call.body.op)
    // Copied, because the pushes below would otherwise widen the shared list for later calls.
    const permissions = [...MANAGES_CONNECTORS]
    if (Object.hasOwn(reads, name)) permissions.push('view_integrations')
    if (name === 'getPerformance') permissions.push('view_reports')
    const storeId = (await storeOfCaller(call, call.body.storeId, ...permissions)).toLowerCase()
    const operation = operations.get(name)
    if (!operation) throw new HttpError('invalid_request', 'action is missing or invalid.')
    // An operation without a result, null or undefined, is answered with `ok`.
    return (await operation({ backend: call.backend, storeId }, call)) ?? { ok: true }
  })
}

async function redirectUri({ backend, request }: EdgeCall, platform: AdProvider) {
  const { origin } = await siteOf(backend, request.headers.get('origin'))
  return `${origin}/integrations?section=${platform}-ads`
}

interface SignIn {
  platform: AdProvider
  provider: OAuthProviderName
  /** Tells the page which connection a return is for. */
  prefix: string
  parameters?: Record<string, string>
}

export async function startSignIn(store: AdStore, call: EdgeCall, { platform, provider, ...signIn }: SignIn) {
  if (!(await readAdSettings(store, platform)).terms_accepted_at)
    throw new HttpError('aup_required', 'Accept the acceptable-use terms first.', 409)
  const redirect = await redirectUri(call, platform)
  const url = new URL(await startAuthorization(call, { ...store, provider }, redirect, signIn.parameters))
  url.searchParams.set('state', `${signIn.prefix}:${url.searchParams.get('state')}`)
  return { url: url.href }
}

/** Checks the returned state, and gives what the token request needs. */
export async function redeemSignIn(store: AdStore, call: EdgeCall, { platform, provider }: SignIn) {
  const { code, state } = parseBody(
    call,
    z.object({ code: z.string().min(1).max(2048), state: z.string().max(2048) }),
  )
  const grant = { code, redirect_uri: await redirectUri(call, platform) }
  // Without a colon `indexOf` gives -1 and the state stays whole. A `+` in a query string is read
  // as a space, so spaces are turned back: `ads:a b` becomes `a+b`.
  const issuedState = state.slice(state.indexOf(':') + 1).replaceAll(' ', '+')
  await redeemState(call, { ...store, provider }, { ...grant, state: issuedState })
  return grant
}
