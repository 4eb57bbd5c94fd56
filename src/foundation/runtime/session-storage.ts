/**
 * Keeps session entries in the phone's preferences plugin or the desktop's store file, behind one
 * cache in memory that both share. A read reaches the native store only when the cache lacks the
 * key; a write or removal changes the cache at once and returns the native promise. The plugins
 * are imported on first use, so a page that uses neither doesn't load them.
 */
export interface SessionStorage {
  getItem(key: string): Promise<string | null>
  setItem(key: string, value: string): Promise<void>
  removeItem(key: string): Promise<void>
}

/** Caches the frequent session reads, to avoid a call to the shell for each. */
const memory = new Map<string, string>()

function remembered(native: SessionStorage): SessionStorage {
  return {
    async getItem(key) {
      const cached = memory.get(key)
      if (cached !== undefined) return cached
      const value = await native.getItem(key)
      // An absent key isn't cached, so it is looked up natively each time.
      if (value !== null) memory.set(key, value)
      return value
    },
    setItem(key, value) {
      memory.set(key, value)
      return native.setItem(key, value)
    },
    removeItem(key) {
      memory.delete(key)
      return native.removeItem(key)
    },
  }
}

/**
 * Holds the promise, not the module, so calls made during the import share it.
 */
let preferences: Promise<typeof import('@capacitor/preferences')> | undefined

function loadPreferences() {
  preferences ??= import('@capacitor/preferences')
  return preferences
}

export const phoneSessionStorage = remembered({
  getItem: async (key) => (await (await loadPreferences()).Preferences.get({ key })).value,
  setItem: async (key, value) => (await loadPreferences()).Preferences.set({ key, value }),
  removeItem: async (key) => (await loadPreferences()).Preferences.remove({ key }),
})

async function openSessionFile() {
  const { load } = await import('@tauri-apps/plugin-store')
  return load('mv-session.json', { autoSave: true })
}

export const desktopSessionStorage = remembered({
  getItem: async (key) => (await (await openSessionFile()).get<string>(key)) ?? null,
  setItem: async (key, value) => (await openSessionFile()).set(key, value),
  removeItem: async (key) => void (await (await openSessionFile()).delete(key)),
})
