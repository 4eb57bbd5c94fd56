/*
 * Checks the files for crawlers and browsers by calling the routes directly, without a server or
 * database. Each request goes to a forged host, so the addresses in the answers can only come from
 * the settings; an agency's host is played by a lookup with a fixed answer.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { readSettings } from '../settings.ts'
import { siteFileRoutes } from './routes.ts'

/**
 * The given variables come last and so override the defaults. An agency's name, if given, is
 * returned for whatever address is asked.
 */
const request = (path: string, env: Record<string, string> = {}, agency: string | null = null) =>
  siteFileRoutes({ settings: readSettings({ DEMO: 'off', ...env }) }, async () => agency).request(
    `http://forged.example${path}`,
  )

test.each<[Record<string, string>, string]>([
  [{ PORT: '4000' }, 'http://www.localhost:4000'],
  [{ PUBLIC_URL: 'https://duka.example/' }, 'https://duka.example'],
  [
    { PUBLIC_URL: 'https://app.duka.example', SITE_ORIGIN: 'https://www.duka.example/' },
    'https://www.duka.example',
  ],
])("the crawlers' files name the deployment's address, whatever host was asked: %o", async (env, origin) => {
  const text = async (path: string) => (await request(path, env)).text()
  expect(await text('/sitemap.xml')).toContain(`<loc>${origin}/</loc>`)
  expect(await text('/robots.txt')).toContain(`Sitemap: ${origin}/sitemap.xml`)
  expect(await text('/llms.txt')).toContain(`(${origin}/features)`)
})

test("the manifest's icons exist", async () => {
  const { icons } = (await (await request('/site.webmanifest')).json()) as { icons: { src: string }[] }
  // Icons are looked up in the public folder of the working directory. The expected list also
  // fixes their number.
  expect(icons.map(({ src }) => existsSync(`public${src}`))).toEqual([true, true])
})

test("on an agency's host no file names the platform", async () => {
  // Only the text is checked, not the status, since the sitemap and the manifest aren't found on
  // such a host.
  for (const path of ['/robots.txt', '/llms.txt', '/sitemap.xml', '/site.webmanifest'])
    expect(await (await request(path, {}, 'Northwind')).text()).not.toMatch(/merovant|localhost/i)
  expect(await (await request('/llms.txt', {}, 'Northwind')).text()).toContain('# Northwind')
})
