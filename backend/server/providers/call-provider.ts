import { setTimeout as wait } from 'node:timers/promises'
import type { Backend } from '../backend.ts'
import { boundedFetch, type OutboundRequest } from '../outbound/bounded-fetch.ts'
import { guardedFetch } from '../outbound/guarded-fetch.ts'
import { OutboundError } from '../outbound/outbound-error.ts'
import { jsonOf, requireSuccess, retryAfterOf } from './answers.ts'
import { PROVIDERS, type Provider, type ProviderName } from './directory.ts'
import { ProviderError } from './provider-error.ts'

type WithSettings = Pick<Backend, 'settings'>

/** A GET unless it has `json`, `form` or `body`. */
export interface ProviderRequest extends OutboundRequest {
  query?: Record<string, string>
  json?: object
  form?: Record<string, string>
  bearer?: string
  basic?: [user: string, password: string]
  /** Use the provider's sandbox host. */
  sandbox?: boolean
  /** The account's own host, where a merchant names it; it goes through the guarded fetch. */
  accountUrl?: string
  /** Credentials to keep out of errors, beyond those in fields and headers that are named like one. */
  secrets?: string[]
}

const RETRIES = 2
/** Somebody may be waiting at a till: a longer pause is left to the caller or its job. */
const LONGEST_PAUSE_SECONDS = 2
const SECRET_NAME = /authorization|key|token|secret|password|^code$/i

function encode({ json, form, body, bearer, basic, headers }: ProviderRequest) {
  return {
    body: json ? JSON.stringify(json) : form ? String(new URLSearchParams(form)) : body,
    headers: {
      ...(json && { 'content-type': 'application/json' }),
      ...(form && { 'content-type': 'application/x-www-form-urlencoded' }),
      ...(bearer && { authorization: `Bearer ${bearer}` }),
      ...(basic && { authorization: `Basic ${Buffer.from(basic.join(':')).toString('base64')}` }),
      ...Object.fromEntries(
        Object.entries(headers ?? {}).map(([name, value]) => [name.toLowerCase(), value]),
      ),
    },
  }
}

function secretsOf(request: ProviderRequest, headers: Record<string, string>): string[] {
  const requestParts = [headers, request.query, request.form, request.json]
    .flatMap((fields) => Object.entries(fields ?? {}))
    .filter(([name, value]) => SECRET_NAME.test(name) && typeof value === 'string')
    // Also without a scheme in front, like "Bearer".
    .flatMap(([, value]) => [value, value.replace(/^\S+ /, '')])
  return [...requestParts, ...(request.basic ?? []), ...(request.secrets ?? [])]
}

/** Where a provider is asked; also for addresses that the browser is sent to, like an OAuth consent page. */
export function providerUrl(
  { settings }: WithSettings,
  name: ProviderName,
  { sandbox, accountUrl }: Pick<ProviderRequest, 'sandbox' | 'accountUrl'> = {},
): string {
  const { url, sandboxUrl }: Provider = PROVIDERS[name]
  const baseUrl = settings.providerUrls[name] ?? accountUrl ?? (sandbox ? sandboxUrl : undefined) ?? url
  if (!baseUrl) throw new Error(`${name} has no address of its own: pass accountUrl`)
  return baseUrl
}

/** The successful response itself, for headers and for bodies that aren't JSON. */
export async function fetchProvider(
  backend: WithSettings,
  name: ProviderName,
  path: string,
  request: ProviderRequest = {},
): Promise<Response> {
  const { label } = PROVIDERS[name]
  const base = providerUrl(backend, name, request)
  const url = new URL(`${base.replace(/\/$/, '')}/${path.replace(/^\//, '')}`)
  for (const [key, value] of Object.entries(request.query ?? {})) url.searchParams.set(key, value)
  const { method, maxBytes, timeoutMs = backend.settings.outboundTimeoutMs } = request
  const encodedRequest = { ...encode(request), method, maxBytes, timeoutMs }
  const send = () =>
    base === request.accountUrl
      ? guardedFetch(backend, url, encodedRequest)
      : boundedFetch(fetch, url, encodedRequest)

  for (let retries = 0; ; retries++) {
    const response = await send().catch((error: unknown) => {
      throw unansweredError(label, error)
    })
    // Only a 429 is repeated: after any other failure the provider may have acted.
    const pause = retryAfterOf(response) ?? 0.5 * 2 ** retries
    if (response.status !== 429 || retries === RETRIES || pause > LONGEST_PAUSE_SECONDS) {
      return requireSuccess(label, response, secretsOf(request, encodedRequest.headers))
    }
    await wait(pause * 1000)
  }
}

/** A request without a usable response, as a failure of the provider that it was for. */
export function unansweredError(label: string, error: unknown): unknown {
  if (!(error instanceof OutboundError)) return error
  return error.isTemporary
    ? new ProviderError('provider_unreachable', `${label} does not answer. Please try again.`)
    : new ProviderError('provider_refused', `${label} can't be asked. ${error.message}`)
}

/** Calls a provider and returns its JSON, or throws `ProviderError`. */
export async function callProvider<Answer>(
  backend: WithSettings,
  name: ProviderName,
  path: string,
  request?: ProviderRequest,
): Promise<Answer> {
  return jsonOf<Answer>(PROVIDERS[name].label, await fetchProvider(backend, name, path, request))
}
