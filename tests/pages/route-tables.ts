import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { SETTINGS_TABS } from '../../src/features/settings/settings-tabs.ts'
import {
  DEPLOYMENT_MODE_DEFAULTS,
  type DeploymentMode,
} from '../../src/foundation/deployment/deployment-flags.ts'
import { navItemAt, requiredFlag } from '../../src/operator/frame/arrange-navigation.ts'
import type { AreaRoutes, PageRoute } from '../../src/shared/navigation/area-routes.ts'
import { isSettingsSectionVisible } from '../../src/shared/navigation/settings-sections.ts'
import { SITE_ROUTES } from '../../src/site/routes.ts'

const SOURCE = resolve(import.meta.dirname, '../../src')

/** The default exports of the `routes.ts` files in the sub-folders of these folders. */
async function tablesBelow<Table>(...parents: string[]): Promise<Table[]> {
  const files = parents
    .flatMap((parent) =>
      readdirSync(join(SOURCE, parent)).map((name) => join(SOURCE, parent, name, 'routes.ts')),
    )
    .filter((file) => existsSync(file))
  const modules: { default?: Table }[] = await Promise.all(
    files.map((file) => import(pathToFileURL(file).href)),
  )
  return modules.flatMap((module) => (module.default ? [module.default] : []))
}

async function pathsBelow(parent: string, prefix = ''): Promise<string[]> {
  const routes = (await tablesBelow<PageRoute[]>(parent)).flat()
  return routes.map(({ path }) => [prefix, path].filter(Boolean).join('/'))
}

/** The paths that a router spells out in JSX, but for its redirects and nested routers. */
function pathsWrittenIn(file: string): string[] {
  const routes = readFileSync(join(SOURCE, file), 'utf8').matchAll(/path="([^"*]+)"\s+element=\{\s*(<?\w+)/g)
  return [...routes].flatMap(([, path = '', element = '']) =>
    /Navigate|Redirect/.test(element) ? [] : [path],
  )
}

const areas = () => tablesBelow<AreaRoutes>('.', 'features', 'shell')

export const sitePaths = () => Object.keys(SITE_ROUTES)

export const storefrontPaths = () => pathsBelow('storefront')

export const agencyPaths = () => pathsBelow('agency', '/agency')

export const developerPaths = () =>
  pathsWrittenIn('developers/developer-portal-routes.tsx').map((path) => `/developers/${path}`)

/** The console's pages whose flag is on in this mode. */
export async function operatorPaths(mode: DeploymentMode): Promise<string[]> {
  return (await pathsBelow('operator', '/super')).filter((path) => {
    const flag = requiredFlag(navItemAt(path))
    return !flag || DEPLOYMENT_MODE_DEFAULTS[mode][flag]
  })
}

/** The pages without a frame. Those of the site and the developer portal are listed with their surface. */
export async function standalonePaths(): Promise<string[]> {
  const paths = [
    '/login',
    ...pathsWrittenIn('shell/surface-routes.tsx'),
    ...pathsWrittenIn('operator/operator-console-routes.tsx').map((path) => `/super/${path}`),
    ...(await areas()).flatMap(({ standalone = [] }) => standalone.map(({ path }) => path)),
  ]
  return paths.filter((path) => path !== '/developers/*' && !sitePaths().includes(path))
}

/** The back office's pages that are, or are not, for wholesale stores alone. Each settings section counts as one. */
export async function backOfficePaths(mode: DeploymentMode, wholesale: boolean): Promise<string[]> {
  const marketplaceEnabled = DEPLOYMENT_MODE_DEFAULTS[mode]['storefront.marketplace_enabled'] === true
  const hasPayouts = DEPLOYMENT_MODE_DEFAULTS[mode]['payouts.operator_managed'] === true
  const sections = SETTINGS_TABS.filter(({ id }) =>
    isSettingsSectionVisible(id, { isOwner: true, marketplaceEnabled, hasPayouts }),
  )
  return (await areas())
    .flatMap(({ backOffice = [] }) => backOffice)
    .filter((route) => Boolean(route.wholesale) === wholesale)
    .flatMap(({ path, only }) => {
      // Most pages stand in both places: the marketplace tries the one, the other modes the other.
      const prefix = (only ?? (mode === 'marketplace' ? 'app' : 'top')) === 'app' ? '/app' : ''
      const paths = path === 'settings/*' ? sections.map(({ id }) => `settings/${id}`) : [path]
      return paths.map((one) => `${prefix}/${one}`)
    })
}
