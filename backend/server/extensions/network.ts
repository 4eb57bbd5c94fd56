/*
 * Gives one run a fetch that fills in secrets on the way out and blanks them on the way back. The
 * run's code handles random names in place of the values, and guardedFetch does the sending. The
 * request count, the filled length, the deadline and the texts to hide are shared by the requests
 * of one openNetwork call, so it has to be called once per run.
 */
import { randomBytes } from 'node:crypto'
import * as z from 'zod'
import type { SecretRef } from '../../../src/services/integrations/extension-catalogue.ts'
import type { Backend } from '../backend.ts'
import { guardedFetch } from '../outbound/guarded-fetch.ts'
import { hideSecrets } from '../outbound/hide-secrets.ts'
import { OutboundError } from '../outbound/outbound-error.ts'
import { readSecret } from '../vault.ts'

const MAX_REQUESTS = 20
const MAX_RESPONSE_BYTES = 1024 * 1024
/** Secrets are put in and blanked in the main thread, so the work that code can cause there is bounded. */
const MAX_FILLED_LENGTH = 1024 * 1024

export const requestSchema = z.object({
  url: z.string(),
  method: z
    .string()
    .toUpperCase()
    .pipe(z.enum(['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE']))
    .optional(),
  headers: z.record(z.string(), z.coerce.string()).optional(),
  /** Anything but text is sent as JSON. */
  body: z.unknown().optional(),
  basicAuth: z.object({ user: z.string(), password: z.string().default('') }).optional(),
})

/**
 * Escapes a text for use inside a JSON string that already has its quotes: a"b becomes a\"b.
 */
const inJson = (text: string) => JSON.stringify(text).slice(1, -1)
const base64 = (text: string) => Buffer.from(text).toString('base64')
const asIs = (text: string) => text

export type Network = Awaited<ReturnType<typeof openNetwork>>

/**
 * One run's access to the network. A secret is named by a handle, and put in as the request leaves. Handles are
 * random, so that text which a shopper typed can't name one.
 */
export async function openNetwork(backend: Backend, refs: SecretRef[], timeoutMs: number) {
  // Without a prototype, an alias such as __proto__ is a key like another.
  const handles: Record<string, string> = Object.create(null)
  const secrets = new Map<string, string>()
  for (const { alias, vault_id } of refs) {
    const value = await readSecret(backend, vault_id)
    if (!value) continue
    // Twelve random bytes make 24 hex digits, the form that the pattern in fill looks for. Change
    // both together.
    const handle = `secret${randomBytes(12).toString('hex')}`
    handles[alias] = handle
    secrets.set(handle, value)
  }
  // A server may echo a secret in the encoding in which it was sent, so each encoded form is
  // hidden as well.
  const hiddenTexts = [...secrets.values()].flatMap((value) => [
    value,
    inJson(value),
    encodeURIComponent(value),
    base64(value),
  ])
  let filledCount = 0
  // Text that looks like a handle but isn't one stays as it is, though it counts towards the
  // length too. The count runs on over all requests of the run.
  const fill = (text: string, encode = asIs) =>
    text.replace(/secret[0-9a-f]{24}/g, (handle) => {
      const value = encode(secrets.get(handle) ?? handle)
      filledCount += value.length
      if (filledCount > MAX_FILLED_LENGTH)
        throw new OutboundError('too_large', 'The requests name too many secrets.')
      return value
    })
  let deadline: number | undefined
  let requests = 0

  async function fetch(rawRequest: unknown) {
    const { data: request } = requestSchema.safeParse(rawRequest)
    if (!request) throw new OutboundError('address_refused', 'The request is malformed.')
    if (++requests > MAX_REQUESTS) {
      throw new OutboundError('address_refused', `One run may make ${MAX_REQUESTS} requests.`)
    }
    const headers = Object.fromEntries(
      Object.entries(request.headers ?? {}).map(([name, value]) => [name.toLowerCase(), fill(value)]),
    )
    if (request.basicAuth) {
      // The handles are filled in before the encoding, since fill couldn't find them in base64.
      // The joined user and password encode differently from the secret alone, so the result is
      // hidden separately.
      const credentials = base64(fill(`${request.basicAuth.user}:${request.basicAuth.password}`))
      hiddenTexts.push(credentials)
      headers.authorization = `Basic ${credentials}`
    }
    let body: string | undefined
    if (request.body != null) {
      // Header names are in lower case by now, so a content type that the caller gave in any
      // spelling is kept.
      if (typeof request.body !== 'string') headers['content-type'] ??= 'application/json'
      const type = headers['content-type'] ?? ''
      // The encoding follows the content type, so that a secret can't break out of its place: in a
      // form, a&b is sent as a%26b.
      body = fill(
        typeof request.body === 'string' ? request.body : JSON.stringify(request.body),
        type.includes('json') ? inJson : type.includes('urlencoded') ? encodeURIComponent : asIs,
      )
    }
    // A secret may be a whole URL, such as a chat service's incoming webhook.
    const url = secrets.get(request.url) ?? fill(request.url, encodeURIComponent)
    // The clock starts at the first request and is shared. With a timeout of 5000 ms, a request
    // made 3000 ms after the first has 2000 ms left.
    deadline ??= Date.now() + timeoutMs
    const response = await guardedFetch(backend, url, {
      method: request.method,
      headers,
      body,
      timeoutMs: Math.max(1, deadline - Date.now()),
      maxBytes: MAX_RESPONSE_BYTES,
    })
    return {
      ok: response.ok,
      status: response.status,
      headers: Object.fromEntries(
        [...response.headers].map(([name, value]) => [name, hideSecrets(value, hiddenTexts)]),
      ),
      text: hideSecrets(await response.text(), hiddenTexts),
    }
  }
  return { handles, fetch }
}
