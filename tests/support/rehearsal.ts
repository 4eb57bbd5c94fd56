import type { Page, Route } from '@playwright/test'
import { openSandbox } from '../../backend/access/sandbox.ts'
import { DEMO_PEOPLE } from '../../backend/demo/known.ts'
import { keepKeys } from '../../backend/server/keys.ts'
import { DEFAULT_DEMO_PASSWORD } from '../../backend/server/settings.ts'
import { followAddress } from '../../backend/server/storage/address.ts'
import { openTestBackend } from '../../backend/testing/backend.ts'
import { openCopyOf } from '../../backend/testing/database.ts'

const isBackend = ({ pathname }: URL) =>
  /^\/(rest|auth|storage|functions|realtime|v1|catalog-cache)\b/.test(pathname)

/**
 * The demo in this process. It answers the requests of a page and undoes what they wrote, so that a test can press
 * anything. `refused` lists what the page's person may not do, but the shop's owner may.
 */
export async function openRehearsal() {
  const backend = await openTestBackend(await openCopyOf(process.env.E2E_DEMO ?? ''))
  // The demo's stored credentials open with them.
  Object.assign(backend.keys, await keepKeys(backend.settings.dataDir))
  await followAddress(backend)
  const sandbox = await openSandbox(backend)
  const reads = await backend.database.query<{ path: string }>(
    `select '/rest/v1/rpc/' || proname as path from pg_proc where pronamespace = 'public'::regnamespace and provolatile <> 'v'`,
  )
  const readPaths = new Set(reads.map(({ path }) => path))
  const owner = await backend
    .client()
    .auth.signInWithPassword({ email: DEMO_PEOPLE.owner.email, password: DEFAULT_DEMO_PASSWORD })

  async function rehearse(request: Request) {
    const outcome = await sandbox.send(request)
    const isRefused = [401, 403].includes(outcome.status)
    // Every request notes that its session is in use.
    return { ...outcome, isRefused, isDone: outcome.writes.some(({ table }) => !table.startsWith('auth.')) }
  }

  /** Answers a page until it is closed. */
  async function attach(page: Page) {
    const refusedRequests = new Set<string>()
    const pendingAnswers = new Set<Promise<void>>()

    async function answer(route: Route): Promise<void> {
      const request = route.request()
      const { pathname, search } = new URL(request.url())
      const method = request.method()
      const requestWith = (token?: string) => {
        const headers = new Headers(request.headers())
        const isVisitor = headers.get('authorization') === `Bearer ${headers.get('apikey')}`
        headers.set('apikey', backend.keys.anon)
        if (isVisitor) headers.set('authorization', `Bearer ${backend.keys.anon}`)
        else if (token) headers.set('authorization', `Bearer ${token}`)
        return new Request(`http://merovant.test${pathname}${search}`, {
          method,
          headers,
          body: request.postDataBuffer() as never,
        })
      }
      if (method === 'GET' || method === 'HEAD' || readPaths.has(pathname)) {
        const response = await backend.fetch(requestWith())
        if ([401, 403].includes(response.status)) refusedRequests.add(`${method} ${pathname}`)
        const body = Buffer.from(await response.arrayBuffer())
        return route.fulfill({ status: response.status, headers: Object.fromEntries(response.headers), body })
      }
      const outcome = await rehearse(requestWith())
      if (!outcome.isDone) {
        // Row-level security hides what may not be written, which looks like a success.
        const rightful = await rehearse(requestWith(owner.data.session?.access_token))
        if (!rightful.isRefused && (outcome.isRefused || rightful.isDone))
          refusedRequests.add(`${method} ${pathname}`)
      }
      return route.fulfill({ status: outcome.status, contentType: 'application/json', body: outcome.text })
    }

    await page.routeWebSocket(/./, () => {})
    await page.route(isBackend, async (route) => {
      // The page may be gone before its answer comes.
      const answered = answer(route).catch(() => {})
      pendingAnswers.add(answered)
      await answered
      pendingAnswers.delete(answered)
    })
    /** Waits for the answers that are due, and returns whether there were any. */
    async function finishAnswers(): Promise<boolean> {
      const isBusy = pendingAnswers.size > 0
      while (pendingAnswers.size > 0) await Promise.all(pendingAnswers)
      return isBusy
    }
    return { refused: refusedRequests, finishAnswers }
  }

  return { client: backend.client, attach, close: backend.close }
}
