import { readdirSync, readFileSync } from 'node:fs'
import type { Server } from 'node:http'
import { extname, resolve } from 'node:path'
import { promisify } from 'node:util'
import { gunzip } from 'node:zlib'
import type { HttpBindings } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { Context, Hono, MiddlewareHandler } from 'hono'
import { compress } from 'hono/compress'
import { etag } from 'hono/etag'
import { html } from 'hono/html'
import { brandingAt, whiteLabelOf } from './agencies/white-label.ts'
import type { Backend } from './backend.ts'
import { BUILT_CLIENT, pack, SCRIPT_TYPES, sharedScript } from './client-scripts/shared-scripts.ts'
import { logFailure } from './log.ts'
import { vapidKeys } from './notifications/vapid-keys.ts'
import { senderAddress } from './settings.ts'
import { withFirstView } from './site/first-view.ts'
import { withHead } from './site/page-head.ts'
import { sentValue } from './site/sent-value.ts'
import { siteOrigin } from './site/site-origin.ts'

const ROOT = resolve(import.meta.dirname, '../..')
/** The scripts of earlier versions, for pages that are still open. */
const PREVIOUS = resolve(ROOT, 'dist/previous')
const BACKEND_PATHS = /^\/(?:rest|auth|storage|functions|realtime|v1)\//
const FOR_EVER = 'public, max-age=31536000, immutable'

/** The page with this deployment's client settings inserted. */
function withSettings(page: string, { settings, keys }: Backend): string {
  const clientSettings = {
    ...settings.client,
    anonKey: keys.anon,
    legalOrigin: siteOrigin(settings),
    mailSender: settings.smtpUrl ? senderAddress(settings) : '',
    storefrontUrl: settings.storefrontUrl,
    vapidPublicKey: vapidKeys(keys).publicKey,
  }
  return page.replace('<!-- settings -->', () => sentValue('merovantSettings', clientSettings))
}

const TILL = /\/sales\/(?:new|checkout)$/

/** The till's scripts take seconds after an update, and cashiers scan meanwhile. `unheard-keys.ts` takes over. */
const withEarlyKeys = (page: string) =>
  page.replace(
    '<head>',
    '<head><script>merovantEarlyKeys = []; onkeydown = (event) => { merovantEarlyKeys.push(event) }</script>',
  )

/** A first visit has no branding stored yet, so the title and the launch panel are the server's to name. */
function withName(page: string, name: string): string {
  const escapedName = html`${name}`
  return page
    .replace(/<title>.*?<\/title>/, () => `<title>${escapedName}</title>`)
    .replace(/(<div id="mv-boot"[^>]*>).*?<\/div>/s, (_, panel) => `${panel}${escapedName}</div>`)
}

function notFound(c: Context) {
  return c.json(
    { code: 'not_found', message: `Nothing answers at ${c.req.path}`, details: null, hint: null },
    404,
  )
}

/** Every address that is neither the backend's nor a file's opens the program, which knows its own pages. */
const isAppRoute = (c: Context) =>
  ['GET', 'HEAD'].includes(c.req.method) &&
  !BACKEND_PATHS.test(c.req.path) &&
  !c.req.path.startsWith('/assets/') &&
  (c.req.header('accept')?.includes('text/html') || !/\.\w+$/.test(c.req.path))

async function answerScript(c: Context, name: string, packed: Uint8Array<ArrayBuffer>) {
  const isPacked = c.req.header('accept-encoding')?.includes('gzip')
  const body = isPacked ? packed : new Uint8Array(await promisify(gunzip)(packed))
  return c.body(body, 200, {
    'content-type': `${SCRIPT_TYPES[extname(name)]}; charset=utf-8`,
    ...(isPacked && { 'content-encoding': 'gzip' }),
    'content-length': String(body.length),
    'cache-control': FOR_EVER,
    vary: 'accept-encoding',
  })
}

const scriptName = (c: Context) => c.req.path.slice('/assets/'.length)

/** Scripts and styles never change under their name, so each is compressed once and then answered from memory. */
function packedAssets(): MiddlewareHandler {
  const folder = resolve(BUILT_CLIENT, 'assets')
  const names = new Set(readdirSync(folder))
  const packed = new Map<string, Uint8Array<ArrayBuffer>>()
  return async (c, next) => {
    const name = scriptName(c)
    if (!(extname(name) in SCRIPT_TYPES) || !names.has(name)) return next()
    let body = packed.get(name)
    if (!body) {
      // A new build may have removed it.
      body = await pack(resolve(folder, name)).catch(() => undefined)
      if (!body) return next()
      packed.set(name, body)
    }
    return answerScript(c, name, body)
  }
}

/** Those of other versions that run beside this one, or did so lately. */
const assetsOfOthers =
  (backend: Backend): MiddlewareHandler =>
  async (c, next) => {
    const name = scriptName(c)
    const packed = extname(name) in SCRIPT_TYPES && (await sharedScript(backend, name))
    return packed ? answerScript(c, name, packed) : next()
  }

/** Serves the built client: named by their content, its scripts are kept for ever and its page is asked for again. */
export function serveBuiltClient(app: Hono, backend: Backend): void {
  const anyPage = withSettings(readFileSync(resolve(BUILT_CLIENT, 'index.html'), 'utf8'), backend)
  const tillPage = withEarlyKeys(anyPage)
  const manifest = JSON.parse(readFileSync(resolve(BUILT_CLIENT, 'manifest.json'), 'utf8'))
  const program = async (c: Context) => {
    const page = TILL.test(c.req.path) ? tillPage : anyPage
    c.header('cache-control', 'no-cache')
    const agency = await brandingAt(backend, c.req.url).catch((failure: unknown) => {
      logFailure('branding', failure)
      return undefined
    })
    // Without an answer it may be an agency's address: no place for the platform's own site.
    if (agency === undefined) return c.html(page)
    if (agency) {
      // At once, or its visitors would see the platform's public site until its brand is looked up.
      const agencyPage = page.replace('</head>', () => `${sentValue('merovantBranding', agency)}</head>`)
      const name = whiteLabelOf(agency)
      return c.html(name ? withName(agencyPage, name) : agencyPage)
    }
    return c.html(await withFirstView(await withHead(page, backend, c.req.url), backend, c.req.url))
  }
  app.get('/assets/*', packedAssets())
  app.use('*', compress(), etag())
  app.get('/', program)
  app.get('/index.html', program)
  app.get('/manifest.json', async (c, next) => {
    const name = whiteLabelOf(await brandingAt(backend, c.req.url))
    if (!name) return next()
    return c.json({ ...manifest, name, short_name: name }, 200, { 'cache-control': 'no-cache' })
  })
  app.use(
    '*',
    serveStatic({
      root: BUILT_CLIENT,
      onFound: (_path, c) =>
        c.header('cache-control', c.req.path.startsWith('/assets/') ? FOR_EVER : 'no-cache'),
    }),
  )
  app.get('/assets/*', serveStatic({ root: PREVIOUS }))
  app.get('/assets/*', assetsOfOthers(backend))
  app.all('*', (c) => (isAppRoute(c) ? program(c) : notFound(c)))
}

/** Serves the client from its sources; a change shows in the open page at once. */
export async function serveClientSources(
  app: Hono,
  backend: Backend,
  server: Server,
): Promise<() => Promise<void>> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    root: ROOT,
    appType: 'custom',
    server: { middlewareMode: true, hmr: { server } },
  })
  app.all('*', async (c: Context<{ Bindings: HttpBindings }>) => {
    if (BACKEND_PATHS.test(c.req.path)) return notFound(c)
    const { incoming, outgoing } = c.env
    const passedOn = await new Promise<boolean>((done, fail) => {
      outgoing.once('close', () => done(false))
      vite.middlewares(incoming, outgoing, (error: unknown) => (error ? fail(error) : done(true)))
    })
    if (!passedOn) return RESPONSE_ALREADY_SENT
    if (!isAppRoute(c)) return notFound(c)
    const file = c.req.path === '/gallery.html' ? 'gallery.html' : 'index.html'
    const page = withSettings(readFileSync(resolve(ROOT, file), 'utf8'), backend)
    return c.html(await vite.transformIndexHtml(c.req.path, page))
  })
  return () => vite.close()
}
