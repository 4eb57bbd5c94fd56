const RELOADED_AT = 'mv-reloaded-at'
const PATIENCE_MS = 60_000

/** A page's script that could not be fetched; only loading the program anew tries it again. */
export class PageLoadError extends Error {
  override name = 'PageLoadError'
}

function reloadedLately(): boolean {
  try {
    const last = Number(sessionStorage.getItem(RELOADED_AT))
    sessionStorage.setItem(RELOADED_AT, String(Date.now()))
    return Date.now() - last < PATIENCE_MS
  } catch {
    return true
  }
}

/** After an update the scripts of the old program are gone: loading the page anew brings the new ones. */
export async function loadOrReload<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await load()
  } catch (cause) {
    if (!navigator.onLine || reloadedLately()) {
      throw new PageLoadError('This page could not be loaded. Check the connection and try again.', { cause })
    }
    window.location.reload()
    return new Promise<never>(() => undefined)
  }
}
