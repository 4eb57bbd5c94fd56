import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { composeDocumentTitle, getRouteSectionLabel } from '@/foundation/deployment/document-title'

let hasPageTitle = false

/** Whether a page currently overrides the document title. */
export function isPageTitleActive(): boolean {
  return hasPageTitle
}

export function useDocumentTitle(title: string): void {
  useEffect(() => {
    if (!title) return
    document.title = title
    hasPageTitle = true
    return () => {
      hasPageTitle = false
    }
  }, [title])
}

/** Titles the page after its section and whose it is: a store, an agency, a console. */
export function useRouteDocumentTitle(
  pathPrefix: string,
  name: string | null | undefined,
  fallbackSection: string,
): void {
  const { pathname } = useLocation()
  useDocumentTitle(composeDocumentTitle(getRouteSectionLabel(pathname, pathPrefix, fallbackSection), name))
}
