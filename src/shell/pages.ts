import { matchPath } from 'react-router'
import { type Loadable, loadable as page } from '@/foundation/runtime/load-page'
import type { AreaRoutes, BackOfficeRoute, PageRoute } from '@/shared/navigation/area-routes'
import { pathOf } from '@/shared/navigation/nav-path'

export const NotFoundPage = page(() => import('./not-found-page'))

const AREAS = Object.values(
  import.meta.glob<AreaRoutes>(
    ['../features/*/routes.ts', '../{agency,developers}/routes.ts', './sign-in/routes.ts'],
    { eager: true, import: 'default' },
  ),
)

type Mounted<Route> = Route & { Page: Loadable }
export type BackOfficePage = Mounted<BackOfficeRoute>

/** The areas' routes of one kind. */
function mount<Route extends PageRoute>(select: (area: AreaRoutes) => Route[] | undefined): Mounted<Route>[] {
  return AREAS.flatMap((area) => select(area) ?? []).map((route) => ({ ...route, Page: page(route.load) }))
}

export function pageAt<Route extends { path: string }>(routes: Route[], path: string): Route {
  const route = routes.find((one) => one.path === path)
  if (!route) throw new Error(`No route is declared for ${path}`)
  return route
}

export const BACK_OFFICE_PAGES = mount((area) => area.backOffice)

/** Declared with `only: 'app'`: at top level it shares its path with a page of the public site. */
export const INTEGRATIONS_PAGE = pageAt(BACK_OFFICE_PAGES, 'integrations')

/** Redirects of the back office: under `/app/` and at top level. */
export const BACK_OFFICE_REDIRECTS: { path: string; app: string; top: string }[] = [
  {
    path: 'inventory/subcategories',
    app: '/categories?tab=subcategories',
    top: '/categories?tab=subcategories',
  },
  { path: 'sourcing', app: '/procurement', top: '/procurement' },
  { path: 'suppliers', app: '/procurement', top: '/procurement' },
  { path: 'credit-scores', app: '/app/business-health', top: '/business-health' },
]

/** Pages without the back office's frame. */
export const PUBLIC_PAGES = mount((area) => area.standalone)

/** Has a host of its own besides this path. */
export const DeveloperPortal = pageAt(PUBLIC_PAGES, '/developers/*').Page

export const OperatorConsole = page(() => import('./operator-console'))

export const AgencyConsole = page(() => import('./agency-console'))

export const SellerApplicationPage = page(() => import('./sign-in/seller-application-page'))

export function backOfficePageAt(pathname: string): BackOfficePage | undefined {
  const path = pathname.replace(/^\/app(?=\/)/, '')
  return BACK_OFFICE_PAGES.find((one) => matchPath(one.path, path))
}

/** What its route asks for; some pages ask for another permission at top level than below `/app/`. */
export function permissionOfPage(to: string): string | undefined {
  const path = pathOf(to)
  const page = backOfficePageAt(path)
  return (!path.startsWith('/app/') && page?.topLevelPermission) || page?.permission
}

/** Fetches a page of the back office before it is rendered. */
export async function preloadPage(pathname: string): Promise<void> {
  await backOfficePageAt(pathname)
    ?.Page.load()
    .catch(() => undefined)
}

function preloadLinkedPage({ target }: Event): void {
  const link = target instanceof Element ? target.closest('a') : null
  if (link?.origin === window.location.origin) void preloadPage(link.pathname)
}

/** Fetches the page behind a link as soon as someone points at it, so that it is there on the click. */
export function preloadLinkedPages(): () => void {
  document.addEventListener('pointerover', preloadLinkedPage)
  document.addEventListener('focusin', preloadLinkedPage)
  return () => {
    document.removeEventListener('pointerover', preloadLinkedPage)
    document.removeEventListener('focusin', preloadLinkedPage)
  }
}
