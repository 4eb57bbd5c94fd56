import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { settings } from '@/foundation/runtime/settings'

declare global {
  var dataLayer: unknown[] | undefined
  var gtag: ((...command: unknown[]) => void) | undefined
}

function installTag(id: string): void {
  const src = `https://www.googletagmanager.com/gtag/js?id=${encodeURIComponent(id)}`
  document.head.append(Object.assign(document.createElement('script'), { async: true, src }))
  globalThis.dataLayer ??= []
  globalThis.gtag = function queue() {
    // biome-ignore lint/complexity/noArguments: the tag takes an arguments object for a command, and ignores an array.
    globalThis.dataLayer?.push(arguments)
  }
  globalThis.gtag('js', new Date())
  globalThis.gtag('config', id, { send_page_view: false })
}

/** Reports every navigation as a page view. Without a measurement id no tag loads. */
export function useSiteAnalytics(): void {
  const location = useLocation()
  useEffect(() => {
    const id = settings.analyticsMeasurementId
    if (!id) return
    if (!globalThis.gtag) installTag(id)
    globalThis.gtag?.('config', id, { page_path: location.pathname + location.search })
  }, [location])
}
