import { useEffect } from 'react'

/** The redirect for a password reset link that landed on another page. */
export function recoveryTarget({ origin, pathname, search, hash }: Location | URL): string | null {
  const fragment = new URLSearchParams(hash.replace(/^#/, ''))
  if (fragment.get('type') !== 'recovery' || !fragment.get('access_token')) return null
  return pathname.startsWith('/reset-password') ? null : `${origin}/reset-password${search}${hash}`
}

/** Taken before the backend client reads the fragment and clears it. */
const target = typeof window === 'undefined' ? null : recoveryTarget(window.location)

export function RecoveryLinkRedirect() {
  useEffect(() => {
    if (target) window.location.replace(target)
  }, [])
  return null
}
