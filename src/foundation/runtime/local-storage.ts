/** The storage keys of the signed-in user's data. */
export type LocalName =
  | 'user'
  | 'session'
  | 'backend_session'
  | 'is_brief'
  | 'current_store'
  | 'current_store_data'
  | 'all_stores_data'
  | 'last_store'
  | 'currency'
  | 'onboarding_state'
  | 'branding'

export function storageNamespace(): string {
  return 'merovant'
}

export function namespacedKey(namespace: string, name: string): string {
  return `${namespace}:${name}`
}

const keyOf = (name: LocalName) => namespacedKey(storageNamespace(), name)

const OWN_KEY = namespacedKey(storageNamespace(), 'own_entries')

/**
 * A tab belongs to its person until they sign out; what the browser stores belongs to whoever signed in last. While that is
 * somebody else, the tab reads and writes these entries in place of the stored ones.
 */
let ownEntries = entriesBeforeReload()

function entriesBeforeReload(): Map<string, string> | null {
  try {
    const kept = sessionStorage.getItem(OWN_KEY)
    return kept ? new Map(Object.entries<string>(JSON.parse(kept))) : null
  } catch {
    return null
  }
}

/** Once its person has signed out, the next page of the tab is that of whoever signed in last. */
function keepForReload(): void {
  try {
    if (ownEntries?.has(keyOf('user')))
      sessionStorage.setItem(OWN_KEY, JSON.stringify(Object.fromEntries(ownEntries)))
    else sessionStorage.removeItem(OWN_KEY)
  } catch {}
}

export const pageStorage = {
  getItem: (key: string) => (ownEntries ? (ownEntries.get(key) ?? null) : localStorage.getItem(key)),
  setItem(key: string, value: string) {
    if (!ownEntries) return localStorage.setItem(key, value)
    ownEntries.set(key, value)
    keepForReload()
  },
  removeItem(key: string) {
    if (!ownEntries) return localStorage.removeItem(key)
    ownEntries.delete(key)
    keepForReload()
  },
}

export const hasOwnEntries = () => ownEntries !== null

/** The session of whoever signed in last, also where that isn't the page's. */
export function readStoredSession(): string | null {
  try {
    return localStorage.getItem(keyOf('backend_session'))
  } catch {
    return null
  }
}

/** Somebody else has signed in from another tab. */
export function keepOwnEntries(entries: Partial<Record<LocalName, string>>): void {
  ownEntries = new Map()
  for (const [name, value] of Object.entries(entries))
    ownEntries.set(namespacedKey(storageNamespace(), name), value)
  keepForReload()
}

/** A tab that a link opens begins empty, and would be that of whoever signed in last: it gets this one's entries. */
export function shareOwnEntries(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest('a')
  // The right button opens a menu, whatever key is held.
  const isNewTab =
    event.button === 1 || (event.button === 0 && (event.ctrlKey || event.metaKey || event.shiftKey))
  if (!ownEntries?.has(keyOf('user')) || event.defaultPrevented || !isNewTab || !link) return
  if (link.origin !== location.origin || link.download) return
  const tab = window.open()
  if (!tab) return
  event.preventDefault()
  // It begins with a copy, in which an unfinished sale would be paid twice.
  tab.sessionStorage.clear()
  tab.sessionStorage.setItem(OWN_KEY, JSON.stringify(Object.fromEntries(ownEntries)))
  tab.opener = null
  tab.location.replace(link.href)
}

/** The stored entries are those of the page's person again. */
export function dropOwnEntries(): void {
  ownEntries = null
  keepForReload()
}

/** Somebody has signed in on this page, and is the last to have done so. */
export function storeOwnEntries(): void {
  const entries = ownEntries ?? []
  dropOwnEntries()
  removeLocal('current_store', 'current_store_data', 'all_stores_data', 'is_brief')
  try {
    for (const [key, value] of entries) localStorage.setItem(key, value)
  } catch {}
}

/** Removes what is stored for the page's person, except the entries that are `kept`. */
export function clearLocal(isKept: (key: string) => boolean): void {
  try {
    if (ownEntries) {
      ownEntries.clear()
      keepForReload()
    } else for (const key of Object.keys(localStorage)) if (!isKept(key)) localStorage.removeItem(key)
  } catch {}
}

/** The stored value, or null if it is missing or storage is unavailable. */
export function readLocal(name: LocalName): string | null {
  try {
    return pageStorage.getItem(keyOf(name))
  } catch {
    return null
  }
}

/** Best effort: if storage is full or unavailable, the next reload is only slower. */
export function writeLocal(name: LocalName, value: string): void {
  try {
    pageStorage.setItem(keyOf(name), value)
  } catch {}
}

export function removeLocal(...names: LocalName[]): void {
  try {
    for (const name of names) pageStorage.removeItem(keyOf(name))
  } catch {}
}
