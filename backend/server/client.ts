import { readdirSync, readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { Server } from 'node:http'
import { extname, resolve } from 'node:path'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { HttpBindings } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { Context, Hono, MiddlewareHandler } from 'hono'
import { compress } from 'hono/compress'
import { etag } from 'hono/etag'
import { html } from 'hono/html'
import { whiteLabelAt } from './agencies/white-label.ts'
import type { Backend } from './backend.ts'
import { vapidKeys } from './notifications/vapid-keys.ts'
import { senderAddress } from './settings.ts'
import { withFirstView } from './site/first-view.ts'
import { withHead } from './site/page-head.ts'
import { siteOrigin } from './site/site-origin.ts'

const ROOT = resolve(import.meta.dirname, '../..')
const BUILT = resolve(ROOT, 'dist/client')
/** The scripts of the version before, for pages that are still open. */
const PREVIOUS = resolve(ROOT, 'dist/previous')
const BACKEND_PATHS = /^\/(?:rest|auth|storage|functions|realtime|v1)\//
const FOR_EVER = 'public, max-age=31536000, immutable'
const PACKED_TYPES: Record<string, string> = { '.js': 'text/javascript', '.css': 'text/css' }

/** The page with this deployment's client settings inserted. */
function withSettings(page: string, { settings, keys }: Backend): string {
  const clientSettings = JSON.stringify({
    ...settings.client,
    anonKey: keys.anon,
    legalOrigin: siteOrigin(settings),
    mailSender: senderAddress(settings),
    vapidPublicKey: vapidKeys(keys).publicKey,
  }).replaceAll('<', '\\u003c')
  return page.replace(
    '<!-- settings -->',
    () => `<script>window.merovantSettings = ${clientSettings}</script>`,
  )
}

/** A first visit has no branding stored yet, so the title and the launch panel are the server's to name. */
function withName(page: string, name: string): string {
  const escaped = html`${name}`
  return page
    .replace(/<title>.*?<\/title>/, () => `<title>${escaped}</title>`)
    .replace(/(<div id="mv-boot"[^>]*>).*?<\/div>/s, (_, panel) => `${panel}${escaped}</div>`)
}

function missing(c: Context) {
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

/** Scripts and styles never change under their name, so each is compressed once and then answered from memory. */
function packedAssets(): MiddlewareHandler {
  const folder = resolve(BUILT, 'assets')
  const names = new Set(readdirSync(folder))
  const packed = new Map<string, Uint8Array<ArrayBuffer>>()
  return async (c, next) => {
    const name = c.req.path.slice('/assets/'.length)
    const type = PACKED_TYPES[extname(name)]
    if (!type || !names.has(name) || !c.req.header('accept-encoding')?.includes('gzip')) return next()
    let body = packed.get(name)
    if (!body) {
      // A new build may have removed it.
      const source = await readFile(resolve(folder, name)).catch(() => undefined)
      if (!source) return next()
      body = new Uint8Array(await promisify(gzip)(source))
      packed.set(name, body)
    }
    return c.body(body, 200, {
      'content-type': `${type}; charset=utf-8`,
      'content-encoding': 'gzip',
      'content-length': String(body.length),
      'cache-control': FOR_EVER,
      vary: 'accept-encoding',
    })
  }
}

/** Serves the built client: named by their content, its scripts are kept for ever and its page is asked for again. */
export function serveBuiltClient(app: Hono, backend: Backend): void {
  const page = withSettings(readFileSync(resolve(BUILT, 'index.html'), 'utf8'), backend)
  const manifest = JSON.parse(readFileSync(resolve(BUILT, 'manifest.json'), 'utf8'))
  const program = async (c: Context) => {
    c.header('cache-control', 'no-cache')
    const whiteLabel = await whiteLabelAt(backend, c.req.url)
    if (whiteLabel) return c.html(withName(page, whiteLabel))
    return c.html(await withFirstView(await withHead(page, backend, c.req.url), backend, c.req.url))
  }
  app.get('/assets/*', packedAssets())
  app.use('*', compress(), etag())
  app.get('/', program)
  app.get('/index.html', program)
  app.get('/manifest.json', async (c, next) => {
    const name = await whiteLabelAt(backend, c.req.url)
    if (!name) return next()
    return c.json({ ...manifest, name, short_name: name }, 200, { 'cache-control': 'no-cache' })
  })
  app.use(
    '*',
    serveStatic({
      root: BUILT,
      onFound: (_path, c) =>
        c.header('cache-control', c.req.path.startsWith('/assets/') ? FOR_EVER : 'no-cache'),
    }),
  )
  app.get('/assets/*', serveStatic({ root: PREVIOUS }))
  app.all('*', (c) => (isAppRoute(c) ? program(c) : missing(c)))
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
    if (BACKEND_PATHS.test(c.req.path)) return missing(c)
    const { incoming, outgoing } = c.env
    const passedOn = await new Promise<boolean>((done, fail) => {
      outgoing.once('close', () => done(false))
      vite.middlewares(incoming, outgoing, (error: unknown) => (error ? fail(error) : done(true)))
    })
    if (!passedOn) return RESPONSE_ALREADY_SENT
    if (!isAppRoute(c)) return missing(c)
    const file = c.req.path === '/gallery.html' ? 'gallery.html' : 'index.html'
    const page = withSettings(readFileSync(resolve(ROOT, file), 'utf8'), backend)
    return c.html(await vite.transformIndexHtml(c.req.path, page))
  })
  return () => vite.close()
}
