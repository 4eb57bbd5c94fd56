import { openTestBackend, type TestBackend } from './backend.ts'

const network = globalThis.fetch

/** Stand-ins for outside services listen on loopback; every other address is the backend's. */
function connect(backend: TestBackend, token?: string): void {
  globalThis.fetch = (input, init) => {
    const { hostname } = new URL(input instanceof Request ? input.url : input)
    if (hostname === '127.0.0.1') return network(input, init)
    if (!token) return backend.fetch(input, init)
    const headers = new Headers(init?.headers ?? (input instanceof Request ? input.headers : undefined))
    headers.set('authorization', `Bearer ${token}`)
    return backend.fetch(input, { ...init, headers })
  }
}

/**
 * A test backend that the app's own client talks to. The client takes its settings when its module loads, so
 * import what uses it after this: `const { getRoles } = await import('@/foundation/users/role-service')`.
 */
export async function openTestApp(existingBackend?: TestBackend): Promise<TestBackend> {
  const backend = existingBackend ?? (await openTestBackend())
  globalThis.merovantSettings = { backendUrl: 'http://merovant.test', anonKey: backend.keys.anon }
  connect(backend)
  return backend
}

/** From now on the app's client sends this session token. */
export const actAs = (backend: TestBackend, token: string): void => connect(backend, token)

/**
 * The next call of a procedure fails as if the line had broken: after it has arrived, or while it is still on its way.
 * Answers a function that lets the same request arrive now.
 */
export function dropNextResponse(procedure: string, { arrives = true } = {}): () => Promise<Response> {
  const answering = globalThis.fetch
  let deliver = (): Promise<Response> => Promise.reject(new Error(`${procedure} was not called.`))
  globalThis.fetch = async (input, init) => {
    if (!String(input).endsWith(`/rpc/${procedure}`)) return answering(input, init)
    globalThis.fetch = answering
    deliver = () => answering(input, init)
    if (arrives) await deliver()
    throw new TypeError('Failed to fetch')
  }
  return () => deliver()
}

/** While the work lasts, requests whose body is too much for a slow server are ended by it. */
export async function onSlowServer<T>(
  isTooMuch: (body: string) => boolean,
  work: () => Promise<T>,
): Promise<T> {
  const answering = globalThis.fetch
  globalThis.fetch = (input, init) =>
    isTooMuch(String(init?.body))
      ? Promise.resolve(Response.json({ code: '57014', message: 'Too long' }, { status: 503 }))
      : answering(input, init)
  try {
    return await work()
  } finally {
    globalThis.fetch = answering
  }
}
