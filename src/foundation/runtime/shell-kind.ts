export type ShellKind = 'phone' | 'desktop' | 'browser'

declare global {
  /** The globals that native shells inject. */
  var Capacitor: { isNativePlatform?: () => boolean } | undefined
  var __TAURI_INTERNALS__: object | undefined
}

/** Which shell hosts the page; a browser tab has none. */
export function getShellKind(): ShellKind {
  if (globalThis.Capacitor?.isNativePlatform?.()) return 'phone'
  return globalThis.__TAURI_INTERNALS__ ? 'desktop' : 'browser'
}

export const isNativeShell = (): boolean => getShellKind() === 'phone'

/** Where the app can reach a receipt printer, as a phrase for sentences. */
export const nativeAppsPhrase = (): string => 'the desktop or mobile app'
