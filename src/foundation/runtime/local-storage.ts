/** The storage keys of the signed-in user's data. */
export type LocalName =
  | 'user'
  | 'session'
  | 'backend_session'
  | 'is_brief'
  | 'current_store'
  | 'current_store_data'
  | 'all_stores_data'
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

/** The stored value, or null if it is missing or storage is unavailable. */
export function readLocal(name: LocalName): string | null {
  try {
    return localStorage.getItem(keyOf(name))
  } catch {
    return null
  }
}

/** Best effort: if storage is full or unavailable, the next reload is only slower. */
export function writeLocal(name: LocalName, value: string): void {
  try {
    localStorage.setItem(keyOf(name), value)
  } catch {}
}

export function removeLocal(...names: LocalName[]): void {
  try {
    for (const name of names) localStorage.removeItem(keyOf(name))
  } catch {}
}
