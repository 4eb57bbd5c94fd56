import {
  type AuthChangeEvent,
  AuthClient,
  type GoTrueClient,
  isAuthRefreshDiscardedError,
  isAuthRetryableFetchError,
  type Session,
} from '@supabase/auth-js'
import { FunctionsClient } from '@supabase/functions-js'
import { PostgrestClient, PostgrestError } from '@supabase/postgrest-js'
import { retryOnRateLimit } from '@/foundation/backend/rate-limit'
import type { ClientDatabase } from '@/foundation/backend/records'
import { endBriefSession } from '@/foundation/runtime/brief-session'
import {
  dropOwnEntries,
  hasOwnEntries,
  keepOwnEntries,
  namespacedKey,
  pageStorage,
  readLocal,
  readStoredSession,
  storageNamespace,
  storeOwnEntries,
  writeLocal,
} from '@/foundation/runtime/local-storage'
import { fetchFromServer, untilAnswered } from '@/foundation/runtime/server-silence'
import { desktopSessionStorage, phoneSessionStorage } from '@/foundation/runtime/session-storage'
import { settings } from '@/foundation/runtime/settings'
import { getShellKind } from '@/foundation/runtime/shell-kind'
import type { AuthUser } from '@/foundation/users/auth-user'
import { readStoredUser } from '@/foundation/users/stored-user'

/** The row limit of every list read. */
export const DEFAULT_QUERY_CAP = 10_000

let currentStoreId: string | null = null
let allStores = false

/** Sets the store that requests are scoped to; every service function awaits it first. */
export async function setStoreContext(storeId: string | null | undefined): Promise<void> {
  if (storeId && !allStores) currentStoreId = storeId
}

/** For the store provider: the open store, whatever was set before. */
export function setGlobalStoreContext(storeId: string | null): void {
  currentStoreId = storeId
  if (storeId !== null) allStores = false
}

export function getGlobalStoreContext(): string | null {
  return currentStoreId
}

export function isSuperAdminWildcardActive(): boolean {
  return allStores
}

/** Turns the operator's all-stores mode on, once the backend agrees. */
export async function setSuperAdminContext(): Promise<void> {
  const { error } = await backendClient.rpc('set_super_admin_context')
  allStores = !error
  if (error) throw new PostgrestError(error)
  currentStoreId = null
}

export function clearSuperAdminContext(): void {
  allStores = false
}

/** Sends a request; REST and RPC requests carry the store context current at that time. */
export async function storeContextFetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const context = allStores ? '*' : currentStoreId
  const url = input instanceof Request ? input.url : String(input)
  if (context === null || !url.includes('/rest/'))
    return retryOnRateLimit(() => fetchFromServer(input, init), url)

  const headers = new Headers(init?.headers ?? (input instanceof Request ? input.headers : undefined))
  if (!headers.has('x-store-context')) headers.set('x-store-context', context)
  return retryOnRateLimit(() => fetchFromServer(input, { ...init, headers }), url)
}

/** The auth client reads no body of a failed server, and would give "{}" as the reason. */
async function authFetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const response = await storeContextFetch(input, init)
  if (response.status < 500) return response
  const { message }: { message?: string } = await response.json().catch(() => ({}))
  throw new Error(message)
}

/** Text for an "or" filter: without the characters that would end its pattern. */
export function escapeOrTerm(value: string | null | undefined): string {
  return (value ?? '').replace(/[,()*]/g, '').trim()
}

const SESSION_STORAGE = {
  phone: phoneSessionStorage,
  desktop: desktopSessionStorage,
  browser: hasOwnEntries() ? pageStorage : undefined,
}
export const SESSION_KEY = namespacedKey(storageNamespace(), 'backend_session')
/** Sent for a session that has expired and couldn't be renewed, since a visitor's response would differ. */
const EXPIRED_TOKEN = 'expired'

const userIdOf = (storedSession: string): string | undefined => JSON.parse(storedSession).user?.id

/** REST and RPC are built in; rarely used modules load on demand. */
class BackendClient extends PostgrestClient<ClientDatabase> {
  readonly auth: GoTrueClient
  /** An auth client for a session that is not this browser's. */
  readonly openAside: (tokens: { access_token: string; refresh_token: string }) => Promise<GoTrueClient>
  readonly functions: FunctionsClient
  readonly #address: string
  readonly #headers: Record<string, string>
  readonly #fetch: typeof fetch
  /** The one renewal for all requests that were refused at once. */
  #renewal?: Promise<void>
  /** Set while the person is asked to sign in again. */
  #pause?: { isOver: Promise<void>; end: () => void }
  #storage?: Promise<import('@supabase/storage-js').StorageClient>
  #realtime?: Promise<import('@supabase/realtime-js').RealtimeClient>

  constructor(address: string, key: string) {
    const headers = { apikey: key, 'x-client-info': 'merovant' }
    const connection = {
      url: `${address}/auth/v1`,
      headers: { ...headers, Authorization: `Bearer ${key}` },
      fetch: authFetch,
      // Anybody can send a link with a session of their own.
      detectSessionInUrl: false,
    }
    const auth = new AuthClient({
      ...connection,
      storageKey: SESSION_KEY,
      storage: SESSION_STORAGE[getShellKind()],
    })
    const authorised: typeof fetch = async (input, init) => {
      const sentHeaders = new Headers(init?.headers)
      if (sentHeaders.has('Authorization')) return storeContextFetch(input, { ...init, headers: sentHeaders })
      const send = (token: string) => {
        sentHeaders.set('Authorization', `Bearer ${token}`)
        return storeContextFetch(input, { ...init, headers: sentHeaders })
      }
      const token = (await this.#accessToken()) ?? (await this.#nextToken())
      const response = await send(token ?? key)
      if (response.status !== 401 || !token) return response
      const newToken = (await this.#renewedToken(token)) ?? (await this.#nextToken())
      return newToken ? send(newToken) : response
    }
    // Queries try again themselves. With the client's own attempts a page would wait a quarter of a minute to say why.
    super(`${address}/rest/v1`, { headers, schema: 'public', fetch: authorised, retry: false })
    this.auth = auth
    if (hasOwnEntries()) this.#followOwnTabs(readStoredUser()?.id)
    this.openAside = async (tokens) => {
      const aside = new AuthClient({
        ...connection,
        storageKey: `${SESSION_KEY}_aside`,
        persistSession: false,
        autoRefreshToken: false,
      })
      const { error } = await aside.setSession(tokens)
      if (error) throw error
      return aside
    }
    this.functions = new FunctionsClient(`${address}/functions/v1`, { headers, customFetch: authorised })
    this.#address = address
    this.#headers = headers
    this.#fetch = authorised
  }

  /** Has requests wait for the next session: a visitor's responses would empty the page that the person comes back to. */
  pause(): void {
    if (this.#pause) return
    let end = () => {}
    const isOver = new Promise<void>((resolve) => {
      end = resolve
    })
    this.#pause = { isOver, end }
  }

  resume(): void {
    this.#pause?.end()
    this.#pause = undefined
  }

  async #nextToken(): Promise<string | undefined> {
    if (!this.#pause) return undefined
    await this.#pause.isOver
    return this.#accessToken()
  }

  async #accessToken(): Promise<string | undefined> {
    // Renewing it takes several attempts.
    const { data, error } = await untilAnswered(this.auth.getSession())
    // Another tab has just renewed it.
    if (isAuthRefreshDiscardedError(error)) return this.#accessToken()
    return isAuthRetryableFetchError(error) ? EXPIRED_TOKEN : data.session?.access_token
  }

  /** The token that replaces one that was refused, if that one had expired. */
  async #renewedToken(refused: string): Promise<string | undefined> {
    try {
      if ((await this.#accessToken()) === refused) {
        this.#renewal ??= this.#renewSession().finally(() => {
          this.#renewal = undefined
        })
        await this.#renewal
      }
      const token = await this.#accessToken()
      return token === refused ? undefined : token
    } catch {
      return undefined
    }
  }

  async #renewSession(): Promise<void> {
    // The backend has answered, so a failed renewal is tried again now, not after the client's pause of a minute.
    // biome-ignore lint/complexity/useLiteralKeys: The field is protected.
    this.auth['lastRefreshFailure'] = null
    // If the session was ended elsewhere, asking for its user signs this device out.
    const { error } = await this.auth.getUser()
    if (error?.code !== 'bad_jwt') return
    // This device's clock was set back, so it holds the token to be valid.
    const renewal = await this.auth.refreshSession()
    if (renewal.error?.code?.startsWith('refresh_token_')) await this.forgetSession()
  }

  /**
   * Where somebody else has signed in from another tab, the page of this `user` goes on with the session that was stored
   * before: see `pageStorage`. Without one it asks to sign in again. Once the stored session is the user's again, it is the
   * page's too, so that signing out ends both.
   */
  keepOwnSession(user: AuthUser, formerSession: string | null = null): void {
    const session = readStoredSession()
    if (!session) return
    const isTheirs = userIdOf(session) === user.id
    if (isTheirs !== hasOwnEntries()) return
    if (isTheirs) {
      dropOwnEntries()
      writeLocal('user', JSON.stringify(user))
      this.#followTabs(SESSION_KEY, () => true)
      return
    }
    keepOwnEntries({
      session: 'established',
      user: JSON.stringify(user),
      ...(formerSession && { backend_session: formerSession }),
      // Still the former person's: the other's choice follows their sign-in.
      ...(readLocal('is_brief') && { is_brief: 'true' }),
    })
    // biome-ignore lint/complexity/useLiteralKeys: The field is protected.
    this.auth['storage'] = pageStorage
    this.#followOwnTabs(user.id)
    // It hears of a sign-in before the page does, and has taken over that person's token.
    void this.#realtime?.then((client) => client.setAuth())
  }

  #followOwnTabs(userId: string | undefined): void {
    // Neither session's end is the other's. The person's own tabs go on with one session, which each renewal replaces: whoever
    // came later with the former one would end it for all.
    this.#followTabs(`${SESSION_KEY}:${userId}`, ({ event, session }) => {
      if (event === 'TOKEN_REFRESHED') pageStorage.setItem(SESSION_KEY, JSON.stringify(session))
      else if (event === 'SIGNED_OUT') pageStorage.removeItem(SESSION_KEY)
      else return false
      return true
    })
  }

  /** Makes the page's session the browser's, after signing in there. */
  storeOwnSession(): void {
    if (!hasOwnEntries()) return
    storeOwnEntries()
    this.#followTabs(SESSION_KEY, () => true)
  }

  /** Tells the tabs that listen under this name what happens to the session, and hears it from them. */
  #followTabs(
    name: string,
    isMeant: (message: { event: AuthChangeEvent; session: Session | null }) => boolean,
  ) {
    // biome-ignore lint/complexity/useLiteralKeys: The field is protected.
    this.auth['broadcastChannel']?.close()
    const channel = new BroadcastChannel(name)
    channel.onmessage = ({ data }) => {
      // biome-ignore lint/complexity/useLiteralKeys: The method is private.
      if (isMeant(data)) void this.auth['_notifyAllSubscribers'](data.event, data.session, false)
    }
    // biome-ignore lint/complexity/useLiteralKeys: The field is protected.
    this.auth['broadcastChannel'] = channel
  }

  /** Ends the session on this device without asking the backend, which may be out of reach. */
  async forgetSession(): Promise<void> {
    try {
      // biome-ignore lint/complexity/useLiteralKeys: The field is protected.
      await this.auth['storage'].removeItem(SESSION_KEY)
    } finally {
      await this.auth.signOut({ scope: 'local' })
    }
  }

  storage() {
    this.#storage ??= import('@supabase/storage-js').then(
      ({ StorageClient }) => new StorageClient(`${this.#address}/storage/v1`, this.#headers, this.#fetch),
    )
    return this.#storage
  }

  realtime() {
    this.#realtime ??= import('@supabase/realtime-js').then(({ RealtimeClient }) => {
      const client = new RealtimeClient(`${this.#address.replace(/^http/, 'ws')}/realtime/v1`, {
        params: { apikey: this.#headers.apikey, eventsPerSecond: 10 },
        accessToken: async () =>
          (await this.auth.getSession()).data.session?.access_token ?? this.#headers.apikey ?? null,
      })
      this.auth.onAuthStateChange((event) => {
        if (['SIGNED_IN', 'SIGNED_OUT', 'TOKEN_REFRESHED'].includes(event)) void client.setAuth()
      })
      return client
    })
    return this.#realtime
  }
}

// The client reads the stored session as soon as it exists.
endBriefSession()
export const backendClient = new BackendClient(settings.backendUrl, settings.anonKey)

/** For what is the same for everybody: asked without the session, which may have been ended elsewhere. */
export const AS_VISITOR = ['Authorization', `Bearer ${settings.anonKey}`] as const
