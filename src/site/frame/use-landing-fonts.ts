import { useEffect } from 'react'
import fontsUrl from './fonts.css?url'

/** Adds the site's own typeface once a document, without holding up the first paint. */
export function useLandingFonts(): void {
  useEffect(() => {
    if (document.head.querySelector('link[data-lp-fonts]')) return
    const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: fontsUrl })
    link.dataset.lpFonts = '1'
    document.head.append(link)
  }, [])
}
