import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { writeLlmsText, writeRobots, writeSitemap } from './site-files.ts'
import { siteOrigin } from './site-origin.ts'

const MANIFEST = {
  name: 'Merovant',
  short_name: 'Merovant',
  icons: ['192x192', '512x512'].map((sizes) => ({
    src: `/web-app-manifest-${sizes}.png`,
    sizes,
    type: 'image/png',
    purpose: 'maskable',
  })),
  theme_color: '#2563eb',
  background_color: '#ffffff',
  display: 'standalone',
}

/** The files that crawlers and browsers look for at the public site's root. */
export function siteFileRoutes(
  { settings }: Pick<Backend, 'settings'>,
  /** The name of the agency whose host was asked. */
  agencyAt: (address: string) => Promise<string | null>,
): Hono {
  return new Hono()
    .use('/:file{sitemap.xml|robots.txt|llms.txt|site.webmanifest}', async (c, next) => {
      const name = await agencyAt(c.req.url)
      if (name === null) return next()
      // The public site isn't served there, only the application.
      if (c.req.path === '/robots.txt') return c.text('User-agent: *\nDisallow: /\n')
      if (c.req.path === '/llms.txt')
        return c.text(`# ${name}\n\nMerchants sign in here to run their stores.\n`)
      return c.notFound()
    })
    .get('/sitemap.xml', (c) =>
      c.body(writeSitemap(siteOrigin(settings)), 200, { 'content-type': 'application/xml; charset=utf-8' }),
    )
    .get('/robots.txt', (c) => c.text(writeRobots(siteOrigin(settings))))
    .get('/llms.txt', (c) => c.text(writeLlmsText(siteOrigin(settings), settings.client)))
    .get('/site.webmanifest', (c) => c.json(MANIFEST, 200, { 'content-type': 'application/manifest+json' }))
}
