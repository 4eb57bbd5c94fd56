import { type ComponentType, createElement, lazy, useState } from 'react'
import { fetchFromServer, untilAnswered } from '@/foundation/runtime/server-silence'

const RELOADED_AT = 'mv-reloaded-at'
const RELOAD_INTERVAL_MS = 60_000
const ASK_AGAIN_MS = 1000

/** A chunk that failed to load; only a page reload retries it. */
export class PageLoadError extends Error {
  override name = 'PageLoadError'
}

function reloadedLately(): boolean {
  try {
    const last = Number(sessionStorage.getItem(RELOADED_AT))
    sessionStorage.setItem(RELOADED_AT, String(Date.now()))
    return Date.now() - last < RELOAD_INTERVAL_MS
  } catch {
    return true
  }
}

let leavingSince = 0
globalThis.addEventListener?.('beforeunload', () => {
  leavingSince = Date.now()
})

/** Navigating away aborts pending loads; a reload would then cancel the navigation. */
const isLeaving = () => Date.now() - leavingSince < RELOAD_INTERVAL_MS

/** A reload while the server restarts would leave the browser's or the load balancer's error page. */
async function untilServed(): Promise<void> {
  for (;;) {
    const page = await fetchFromServer('/index.html', { cache: 'no-store' }).catch(() => undefined)
    if (page?.ok) return
    await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS))
  }
}

/** A deployment removes the old chunks; a reload fetches the new ones. */
export async function loadOrReload<Module>(load: () => Promise<Module>): Promise<Module> {
  const { pathname } = window.location
  try {
    return await load().catch(async (failure) => {
      if (isLeaving()) throw failure
      await untilServed()
      // Most browsers ask for it again, and the page keeps what was typed.
      return load()
    })
  } catch (cause) {
    // Whoever went on to another page meanwhile may be filling in a form there.
    if (window.location.pathname !== pathname || isLeaving() || reloadedLately()) {
      throw new PageLoadError('This page could not be loaded. Check the connection and try again.', { cause })
    }
    window.location.reload()
    return new Promise<never>(() => undefined)
  }
}

export type Loadable<Props extends object = object> = ComponentType<Props> & { load: () => Promise<unknown> }

/**
 * A component whose script is fetched when it is first rendered. If `load` has fetched it before, it is rendered at once: what
 * has shown its skeleton, however briefly, is held back for another third of a second.
 */
export function loadable<Props extends object = object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): Loadable<Props> {
  let loadedPage: ComponentType<Props> | undefined
  const fetchScript = async () => {
    const module = await untilAnswered(load())
    loadedPage = module.default
    return module
  }
  const Awaited = lazy(() => loadOrReload(fetchScript))
  // biome-ignore lint/correctness/noComponentHookFactories: made once for each script, like what `lazy` makes.
  function Component(props: Props) {
    const [Resolved] = useState<ComponentType<Props>>(() => loadedPage ?? Awaited)
    return createElement(Resolved, props)
  }
  return Object.assign(Component, { load: fetchScript })
}
