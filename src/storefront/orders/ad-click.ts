const KEY = 'ad_click_id'

/** Keeps the Google click ID of this visit for the checkout. */
export function rememberAdClick(): void {
  const gclid = new URLSearchParams(location.search).get('gclid')
  if (gclid && /^[\w-]{1,200}$/.test(gclid)) sessionStorage.setItem(KEY, gclid)
}

export const recallAdClick = () => globalThis.sessionStorage?.getItem(KEY) ?? undefined
