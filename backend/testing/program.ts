import { openTestBackend, type TestBackend } from './backend.ts'

/**
 * A test backend that the program's own client talks to. The client takes its settings when its module loads, so
 * import what uses it after this: `const { getRoles } = await import('@/foundation/user-service')`.
 */
export async function openProgram(): Promise<TestBackend> {
  const backend = await openTestBackend()
  globalThis.merovantSettings = { backendUrl: 'http://merovant.test', anonKey: backend.keys.anon }
  globalThis.fetch = backend.fetch
  return backend
}

/** From now on the program's client speaks for the bearer of the session token. */
export function speakFor(backend: TestBackend, token: string): void {
  globalThis.fetch = (input, init) => {
    const headers = new Headers(init?.headers ?? (input instanceof Request ? input.headers : undefined))
    headers.set('authorization', `Bearer ${token}`)
    return backend.fetch(input, { ...init, headers })
  }
}
