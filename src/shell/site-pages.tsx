import { Suspense } from 'react'
import { Route, Routes } from 'react-router'
import { loadable } from '@/foundation/runtime/load-page'
import { SITE_ROUTES } from '@/site/routes'

export const SiteFrame = loadable(() => import('./site-frame'))

export const SITE_PAGES = Object.entries(SITE_ROUTES).map(([path, load]) => ({ path, Page: loadable(load) }))

/** Fetches the scripts of a page of the public site, if there is one at this path. */
export async function preloadSitePage(pathname: string): Promise<void> {
  const page = SITE_PAGES.find(({ path }) => path === pathname)
  if (page) await Promise.allSettled([SiteFrame.load(), page.Page.load()])
}

/** The public site for visitors, without the route table of the rest. */
export default function SitePages() {
  return (
    <Routes>
      <Route
        element={
          <Suspense>
            <SiteFrame />
          </Suspense>
        }
      >
        {SITE_PAGES.map(({ path, Page }) => (
          <Route key={path} path={path} element={<Page />} />
        ))}
      </Route>
    </Routes>
  )
}
