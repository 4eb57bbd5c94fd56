const host = () => window.location.hostname

/** What this page serves: the merchants' program or a shopper's storefront. */
export function getSurfaceMode(): 'pos' | 'shop' {
  return host().startsWith('shop.') ? 'shop' : 'pos'
}

/** Hosts that serve only the application, not the public site. */
export const isAppOnlyHost = (name = host()) =>
  /^(app\.|localhost$|127\.|10\.|192\.168\.|\[::1\]$)/.test(name) ||
  (name.endsWith('.localhost') && name !== 'www.localhost')

/** A page opened from a file has no server that would answer its paths. */
export const useHashRouting = () => window.location.protocol === 'file:'
