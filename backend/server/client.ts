import { readFileSync } from 'node:fs'
import type { Server } from 'node:http'
import { resolve } from 'node:path'
import type { HttpBindings } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { Context, Hono } from 'hono'
import { compress } from 'hono/compress'
import { etag } from 'hono/etag'
import { html } from 'hono/html'
import { whiteLabelAt } from './agencies/white-label.ts'
import type { Backend } from './backend.ts'
import { vapidKeys } from './notifications/vapid-keys.ts'
import { senderAddress } from './settings.ts'

const ROOT = resolve(import.meta.dirname, '../..')
const BUILT = resolve(ROOT, 'dist/client')
const BACKEND_PATHS = /^\/(?:rest|auth|storage|functions|realtime|v1)\//

/** The page with what this deployment tells the client written into it. */
function withSettings(page: string, { settings, keys }: Backend): string {
  const told = JSON.stringify({
    ...settings.client,
    anonKey: keys.anon,
    mailSender: senderAddress(settings),
    vapidPublicKey: vapidKeys(keys).publicKey,
  }).replaceAll('<', '\\u003c')
  return page.replace('<!-- settings -->', () => `<script>window.merovantSettings = ${told}</script>`)
}

/** A first visit has no branding stored yet, so the title and the launch panel are the server's to name. */
function withName(page: string, name: string | null): string {
  if (!name) return page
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

/** Every path that is neither the backend's nor a file's serves the app, which does its own routing. */
const isAppRoute = (c: Context) =>
  ['GET', 'HEAD'].includes(c.req.method) &&
  !BACKEND_PATHS.test(c.req.path) &&
  !c.req.path.startsWith('/assets/') &&
  (c.req.header('accept')?.includes('text/html') || !/\.\w+$/.test(c.req.path))

/** Serves the built client: its content-hashed scripts are cached for good, and its page is revalidated. */
export function serveBuiltClient(app: Hono, backend: Backend): void {
  const page = withSettings(readFileSync(resolve(BUILT, 'index.html'), 'utf8'), backend)
  const manifest = JSON.parse(readFileSync(resolve(BUILT, 'manifest.json'), 'utf8'))
  const program = async (c: Context) => {
    c.header('cache-control', 'no-cache')
    return c.html(withName(page, await whiteLabelAt(backend, c.req.url)))
  }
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
        c.header(
          'cache-control',
          c.req.path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
        ),
    }),
  )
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
