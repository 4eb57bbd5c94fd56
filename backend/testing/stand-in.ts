import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import { Hono } from 'hono'

export interface HeardRequest {
  method: string
  path: string
  query: Record<string, string>
  /** By their names in lower case. */
  headers: Record<string, string>
  text: string
  /** The body where it is JSON. */
  json: unknown
  /** The body's fields where it is a form. */
  form: Record<string, string>
}

/** Returns a `Response`, or anything else to be sent as JSON with status 200. */
type Handler = (request: HeardRequest, params: Record<string, string>) => unknown

/** By method and path: `'GET /orders/:id'`, `'ALL *'`. */
export type Routes = Record<string, Handler>

const FAILURES = {
  refuse: () => Response.json({ message: 'The credentials are not valid.' }, { status: 401 }),
  busy: () =>
    Response.json({ message: 'Too many requests.' }, { status: 429, headers: { 'retry-after': '30' } }),
  down: () => new Response('Service unavailable', { status: 503 }),
}

/** `drop` closes the connection; `hang` never answers. */
type Failure = keyof typeof FAILURES | 'drop' | 'hang' | Response

export interface StandIn {
  url: string
  /** The same for forms and tables that take https only; the guarded fetch reaches it in tests. */
  httpsUrl: string
  /** Oldest first, the failed ones too. */
  requests: HeardRequest[]
  failNext(failure: Failure, times?: number): void
  close(): Promise<void>
}

async function hear(request: Request): Promise<HeardRequest> {
  const url = new URL(request.url)
  const text = await request.text()
  const type = request.headers.get('content-type') ?? ''
  return {
    method: request.method,
    path: url.pathname,
    query: Object.fromEntries(url.searchParams),
    headers: Object.fromEntries(request.headers),
    text,
    json: text && type.includes('json') ? JSON.parse(text) : undefined,
    form: type.includes('urlencoded') ? Object.fromEntries(new URLSearchParams(text)) : {},
  }
}

/** An outside service on loopback. Without routes it accepts everything, like a webhook receiver. */
export async function openStandIn(routes: Routes = { 'ALL *': () => ({}) }): Promise<StandIn> {
  const requests: HeardRequest[] = []
  const failures: Failure[] = []
  const app = new Hono<{ Bindings: HttpBindings; Variables: { heard: HeardRequest } }>()
  app.use(async (c, next) => {
    c.set('heard', await hear(c.req.raw))
    requests.push(c.var.heard)
    const failure = failures.shift()
    if (!failure) return next()
    if (failure === 'drop') c.env.outgoing.destroy()
    if (failure === 'drop' || failure === 'hang') return RESPONSE_ALREADY_SENT
    return typeof failure === 'string' ? FAILURES[failure]() : failure.clone()
  })
  for (const [route, handler] of Object.entries(routes)) {
    const [method = '', path = ''] = route.split(' ')
    app.on(method, path, async (c) => {
      const answer = await handler(c.var.heard, c.req.param())
      return answer instanceof Response ? answer : Response.json(answer ?? {})
    })
  }
  app.notFound((c) => c.json({ message: `The stand-in has no route ${c.req.method} ${c.req.path}` }, 404))

  const server = createServer(getRequestListener(app.fetch, { overrideGlobalObjects: false }))
  // While the embedded database blocks the process, an idle connection would expire just as the next request takes it.
  server.keepAliveTimeout = 0
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    url: `http://${host}`,
    httpsUrl: `https://${host}`,
    requests,
    failNext: (failure, times = 1) => void failures.push(...Array.from({ length: times }, () => failure)),
    close: () =>
      new Promise((done) => {
        server.close(() => done())
        server.closeAllConnections()
      }),
  }
}

/** Passes requests on to a stand-in, and loses every third answer to a write that it has carried out. */
export async function openForgetful(service: Pick<StandIn, 'url'>): Promise<StandIn> {
  let writes = 0
  return openStandIn({
    'ALL *': async ({ method, path, query, headers, text }) => {
      const {
        host,
        connection,
        'content-length': length,
        'transfer-encoding': encoding,
        ...otherHeaders
      } = headers
      const answer = await fetch(`${service.url}${path}?${new URLSearchParams(query)}`, {
        method,
        headers: otherHeaders,
        body: method === 'GET' ? undefined : text,
        redirect: 'manual',
      })
      // A token that is renewed and lost is a sign-in that has to be repeated.
      const isWrite = method !== 'GET' && !/token/.test(path)
      if (isWrite && ++writes % 3 === 0) return new Response(null, { status: 504 })
      return new Response(answer.body, { status: answer.status, headers: answer.headers })
    },
  })
}
