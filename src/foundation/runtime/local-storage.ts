/** The names of what this browser keeps of the signed-in person's work. */
export type LocalName =
  | 'user'
  | 'session'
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

/** What is stored under the name, or null; also where the browser refuses its storage. */
export function readLocal(name: LocalName): string | null {
  try {
    return localStorage.getItem(keyOf(name))
  } catch {
    return null
  }
}

/** Best effort: a full or refused storage costs a reload its head start, nothing else. */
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
