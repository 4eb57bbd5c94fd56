import { recoveryTarget } from '@/foundation/auth/recovery-link-redirect'
import { namespacedKey, storageNamespace } from '@/foundation/runtime/local-storage'

/**
 * The session that a mailed link brings along after the #. Anybody can make such a link for an account of their own, so it
 * stays apart from this browser's session until the person has seen whose account it is.
 */
export interface LinkSession {
  access_token: string
  refresh_token: string
  /** It only sets a new password. */
  isRecovery: boolean
  /** The page that the link leads to. */
  path: string
}

const KEY = namespacedKey(storageNamespace(), 'link_session')

export function linkSessionOf({ hash, pathname, search }: Location | URL): LinkSession | null {
  const fragment = new URLSearchParams(hash.replace(/^#/, ''))
  const [access_token, refresh_token] = [fragment.get('access_token'), fragment.get('refresh_token')]
  if (!access_token || !refresh_token) return null
  const isRecovery = fragment.get('type') === 'recovery'
  return { access_token, refresh_token, isRecovery, path: pathname + search }
}

let current: LinkSession | null = null

/** Takes the session out of the page's address before anything else reads or keeps that. Reloading the page keeps it. */
export function takeLinkSession(): void {
  const { pathname, search } = window.location
  const brought = recoveryTarget(window.location) ? null : linkSessionOf(window.location)
  try {
    if (brought) sessionStorage.setItem(KEY, JSON.stringify(brought))
    const keptSession: LinkSession | null = JSON.parse(sessionStorage.getItem(KEY) ?? 'null')
    current = keptSession?.path === pathname + search ? keptSession : null
  } catch {
    current = brought
  }
  if (brought) window.history.replaceState(window.history.state, '', brought.path)
}

export const readLinkSession = (): LinkSession | null => current

export function forgetLinkSession(): void {
  current = null
  try {
    sessionStorage.removeItem(KEY)
  } catch {}
}
