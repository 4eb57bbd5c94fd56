import { OutboundError } from './outbound-error.ts'

export interface OutboundRequest {
  method?: string
  headers?: Record<string, string>
  body?: string | Uint8Array<ArrayBuffer>
  /** For the whole exchange, redirects and body included. `OUTBOUND_TIMEOUT` by default. */
  timeoutMs?: number
  /** Of the response body after decompression. 5 MB by default. */
  maxBytes?: number
}

interface Hop extends Pick<OutboundRequest, 'method' | 'headers' | 'body'> {
  signal: AbortSignal
  redirect: 'manual'
}

/** What Node's fetch and undici's have in common. */
interface Incoming {
  status: number
  headers: Iterable<[string, string]>
  body: { getReader(): BodyReader; cancel(): Promise<void> } | null
}

interface BodyReader {
  read(): Promise<{ value?: Uint8Array }>
  cancel(): Promise<void>
}

const MAX_BYTES = 5 * 1024 * 1024
const MAX_REDIRECTS = 5
const REDIRECTS = [301, 302, 303, 307, 308]
const WITHOUT_BODY = [204, 205, 304]
/** Any other header may be a credential, and stays with the origin that it was meant for. */
const SAFE_HEADERS = ['accept', 'accept-language', 'user-agent']

async function readBody({ body }: Incoming, maxBytes: number): Promise<Buffer<ArrayBuffer>> {
  const reader = body?.getReader()
  const chunks: Uint8Array[] = []
  let size = 0
  while (reader) {
    const { value } = await reader.read()
    if (!value) break
    size += value.length
    if (size > maxBytes) {
      await reader.cancel()
      throw new OutboundError('too_large', `The response is larger than ${Math.ceil(maxBytes / 1024)} KB.`)
    }
    chunks.push(value)
  }
  return Buffer.concat(chunks)
}

/** A write is repeated only unchanged and at the same origin: turned into a GET, it would pass for delivered. */
function redirectTarget(from: URL, method: string, status: number, location: string | null): URL | null {
  if (!REDIRECTS.includes(status) || !location || !URL.canParse(location, from)) return null
  const to = new URL(location, from)
  const isRead = ['GET', 'HEAD'].includes(method.toUpperCase())
  return isRead || (status >= 307 && to.origin === from.origin) ? to : null
}

/** Sends a request through `send`, once for each redirect, and returns the response with its body in memory. */
export async function boundedFetch(
  send: (url: URL, hop: Hop) => Promise<Incoming>,
  start: URL,
  request: OutboundRequest & { timeoutMs: number },
): Promise<Response> {
  const { body, method = body === undefined ? 'GET' : 'POST', timeoutMs, maxBytes = MAX_BYTES } = request
  const signal = AbortSignal.timeout(timeoutMs)
  let url = start
  let headers = request.headers ?? {}
  try {
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      const response = await send(url, { method, headers, body, signal, redirect: 'manual' })
      const { status } = response
      const receivedHeaders = new Headers([...response.headers])
      const next = redirectTarget(url, method, status, receivedHeaders.get('location'))
      if (!next) {
        const bytes = await readBody(response, maxBytes)
        for (const name of ['content-encoding', 'content-length']) receivedHeaders.delete(name)
        return new Response(WITHOUT_BODY.includes(status) ? null : bytes, {
          status,
          headers: receivedHeaders,
        })
      }
      await response.body?.cancel()
      if (next.origin !== url.origin) {
        headers = Object.fromEntries(
          Object.entries(headers).filter(([name]) => SAFE_HEADERS.includes(name.toLowerCase())),
        )
      }
      url = next
    }
  } catch (error) {
    if (error instanceof OutboundError) throw error
    if (error instanceof Error && error.cause instanceof OutboundError) throw error.cause
    if (signal.aborted) throw new OutboundError('timeout', 'The address did not answer in time.')
    throw new OutboundError('unreachable', 'The address could not be reached.')
  }
  throw new OutboundError('too_many_redirects', 'The address redirects too often.')
}
