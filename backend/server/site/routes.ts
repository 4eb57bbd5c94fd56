import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import type { Settings } from '../settings.ts'
import { writeLlmsText, writeRobots, writeSitemap } from './site-files.ts'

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

/** From the settings, never from the request's Host header, which the sender chooses. */
const originOf = ({ client, publicUrl }: Settings) =>
  client.siteOrigin ?? publicUrl.replace('//localhost', '//www.localhost')

/** The files that crawlers and browsers look for at the public site's root. */
export function siteFileRoutes({ settings }: Pick<Backend, 'settings'>): Hono {
  return new Hono()
    .get('/sitemap.xml', (c) =>
      c.body(writeSitemap(originOf(settings)), 200, { 'content-type': 'application/xml; charset=utf-8' }),
    )
    .get('/robots.txt', (c) => c.text(writeRobots(originOf(settings))))
    .get('/llms.txt', (c) => c.text(writeLlmsText(originOf(settings), settings.client)))
    .get('/site.webmanifest', (c) => c.json(MANIFEST, 200, { 'content-type': 'application/manifest+json' }))
}
