import { readFileSync, statSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import type { Rollup } from 'vite'

const SRC = resolve(import.meta.dirname, '../src').replaceAll('\\', '/')
const ICONS = /\/lucide-react\/dist\/esm\/lucide-react\.m?js$/
const SHARED = /^\/(?:ui|foundation)\/.*\.tsx?$/
const SITE = /^\/site\/(?:kit|blocks|showcase)\/.*\.tsx?$/
const SMALL_BYTES = 4000

/** The chunks, and the first screens whose small modules each takes unless an earlier one has them. */
const CHUNKS = {
  basics: [
    'shell/main-router.tsx',
    'shell/sign-in/login-page.tsx',
    'storefront/shop-routes.tsx',
    'storefront/home/shop-home-page.tsx',
    'shell/surface-routes.tsx',
  ],
  'more-basics': [
    'shell/frame/app-frame.tsx',
    'features/pos/new-sale-page.tsx',
    'storefront/catalogue/list/shop-products-page.tsx',
    'storefront/catalogue/product/shop-product-page.tsx',
  ],
  site: ['shell/site-pages.tsx', 'shell/site-frame.tsx', 'site/home/landing-home-page.tsx'],
}

type Graph = Pick<Rollup.PluginContext, 'getModuleInfo'>

/** The icon library's index imports every icon, so the ones in use are found by their names. */
function iconsOf(importer: string, index: string, files: Map<string, string>): string[] {
  if (files.size === 0)
    for (const [, names = '', file = ''] of readFileSync(index, 'utf8').matchAll(/\{(.*?)\} from '(.*?)'/g))
      for (const [, name = ''] of names.matchAll(/default as (\w+)/g))
        if (file.startsWith('./icons/')) files.set(name, `${dirname(index)}${file.slice(1)}`)
  const [, names = ''] = /\{([^}]*)\} from 'lucide-react'/.exec(readFileSync(importer, 'utf8')) ?? []
  return names.split(',').flatMap((name) => files.get(name.trim().split(' ')[0] ?? '') ?? [])
}

function chunkNames(graph: Graph): Map<string, string> {
  const iconFiles = new Map<string, string>()
  const importsOf = (id: string) =>
    (id.startsWith(SRC) ? (graph.getModuleInfo(id)?.importedIds ?? []) : []).flatMap((next) =>
      ICONS.test(next) ? iconsOf(id, next, iconFiles) : [next],
    )
  function withAllImports(modules: string[]): Set<string> {
    const reachedModules = new Set(modules.map((module) => `${SRC}/${module}`))
    for (const id of reachedModules) for (const next of importsOf(id)) reachedModules.add(next)
    return reachedModules
  }
  const entry = withAllImports(['shell/main.tsx'])
  /** Brings nothing along that a page could do without, and so closes no cycle of chunks either. */
  const isLight = (id: string): boolean =>
    id.includes('/lucide-react/') ||
    (id.startsWith(SRC) && SITE.test(id.slice(SRC.length))) ||
    (SHARED.test(id.slice(SRC.length)) &&
      id.startsWith(SRC) &&
      statSync(id).size < SMALL_BYTES &&
      importsOf(id).every((next) => entry.has(next) || isLight(next)))

  const names = new Map<string, string>()
  for (const [name, screens] of Object.entries(CHUNKS))
    for (const id of withAllImports(screens))
      if (!entry.has(id) && isLight(id))
        // What the public site shares with the application is in the basics, so that a visitor loads none of the rest.
        names.set(id, names.has(id) ? 'basics' : name)
  return names
}

/** Joins the icons and small helpers of the first screens. Left to the bundler, the till is 120 scripts. */
export function firstScreenChunks() {
  let names: Map<string, string> | undefined
  return {
    debugName: 'first-screens',
    includeDependenciesRecursively: false,
    name(id: string, graph: Graph) {
      names ??= chunkNames(graph)
      return names.get(id)
    },
  }
}
