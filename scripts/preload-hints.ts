import type { Plugin, Rollup } from 'vite'
import { SITE_PATHS } from '../src/site/paths.ts'

const SITE_HOST = '(?!shop\\.|app\\.|localhost|\\d)[^/]*'
const SITE_PAGE = `${SITE_HOST}(?:${SITE_PATHS.join('|')})$`

/** The lazy modules that a first visit needs, by a pattern of its host and path. */
const FIRST_SCREENS: [pattern: RegExp, module: string][] = [
  [/^(?!shop\.)/, 'shell/main-router.tsx'],
  [/^(?!shop\.)[^/]*\/login$/, 'shell/sign-in/login-page.tsx'],
  [new RegExp(`^(?!shop\\.)(?![^/]*/login$)(?!${SITE_PAGE})`), 'shell/surface-routes.tsx'],
  [/^(?!shop\.)[^/]*\/sales\/new$/, 'shell/frame/app-frame.tsx'],
  [/^(?!shop\.)[^/]*\/sales\/new$/, 'features/pos/new-sale-page.tsx'],
  [new RegExp(`^${SITE_PAGE}`), 'shell/site-pages.tsx'],
  [new RegExp(`^${SITE_PAGE}`), 'shell/site-frame.tsx'],
  [new RegExp(`^${SITE_HOST}/$`), 'site/home/landing-home-page.tsx'],
  [/^shop\./, 'storefront/shop-routes.tsx'],
  [/^shop\.[^/]*\/$/, 'storefront/home/shop-home-page.tsx'],
  [/^shop\.[^/]*\/products$/, 'storefront/catalogue/list/shop-products-page.tsx'],
  [/^shop\.[^/]*\/search$/, 'storefront/catalogue/list/shop-search-page.tsx'],
  [/^shop\.[^/]*\/product\//, 'storefront/catalogue/product/shop-product-page.tsx'],
  [/^shop\.[^/]*\/store\//, 'storefront/stores/shop-store-page.tsx'],
]

const chunksOf = (bundle: Rollup.OutputBundle) =>
  Object.values(bundle).filter((output) => output.type === 'chunk')

function withAllImports(roots: Rollup.OutputChunk[], chunks: Rollup.OutputChunk[]): Set<Rollup.OutputChunk> {
  // A set's iterator also visits what is added meanwhile.
  const reachedChunks = new Set(roots)
  for (const { imports } of reachedChunks)
    for (const chunk of chunks) if (imports.includes(chunk.fileName)) reachedChunks.add(chunk)
  return reachedChunks
}

function filesOf(module: string, chunks: Rollup.OutputChunk[]): string[] {
  const root = chunks.find(({ moduleIds }) => moduleIds.some((id) => id.endsWith(`/src/${module}`)))
  if (!root) throw new Error(`The build has no chunk for src/${module}`)
  const neededChunks = [...withAllImports([root], chunks)].filter(({ isEntry }) => !isEntry)
  return neededChunks.flatMap(({ fileName, viteMetadata }) => [
    fileName,
    ...(viteMetadata?.importedCss ?? []),
  ])
}

/**
 * Has the page fetch its surface's scripts beside the entry script, instead of one round trip after another. Where there is
 * something to see already, marked by the page's class, its styles and picture go first.
 */
export function preloadHints(): Plugin {
  let chunks: Rollup.OutputChunk[] = []
  const loadedFiles = new Map<string, Set<string>>()
  /** The scripts that have run when one of this file's imports begins: the lists of what to preload do without them. */
  function loadedBefore(file: string): Set<string> {
    const known = loadedFiles.get(file)
    if (known) return known
    const roots = chunks.filter(({ fileName, isEntry }) => isEntry || fileName === file)
    const files = new Set([...withAllImports(roots, chunks)].map(({ fileName }) => fileName))
    loadedFiles.set(file, files)
    return files
  }
  return {
    name: 'preload-hints',
    apply: 'build',
    config: () => ({
      build: {
        modulePreload: {
          resolveDependencies: (_file, dependencies, { hostId }) =>
            dependencies.filter((file) => !loadedBefore(hostId).has(file)),
        },
      },
    }),
    generateBundle: {
      order: 'pre',
      handler(_options, bundle) {
        chunks = chunksOf(bundle)
      },
    },
    transformIndexHtml(html, { bundle = {} }) {
      const chunks = chunksOf(bundle)
      const hints = FIRST_SCREENS.map(
        ([pattern, module]) => `[${pattern}, ${JSON.stringify(filesOf(module, chunks))}]`,
      )
      const script = `<script>
      const fetchPriority = document.documentElement.className ? 'low' : 'auto'
      for (const [pattern, files] of [${hints.join(',')}])
        if (pattern.test(location.hostname + location.pathname))
          for (const file of files)
            document.head.append(Object.assign(document.createElement('link'), { crossOrigin: '', fetchPriority, href: '/' + file },
              file.endsWith('.css') ? { rel: 'preload', as: 'style' } : { rel: 'modulepreload' }))
    </script>`
      // After the entry script, which should be asked for first, and before the stylesheet, which would block it.
      return html.replace('<link rel="stylesheet"', (stylesheet) => `${script}\n    ${stylesheet}`)
    },
  }
}
