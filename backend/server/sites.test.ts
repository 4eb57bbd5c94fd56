/*
 * Checks which of a deployment's sites a client's address leads to, and under which name. Two
 * tables run siteOf with different settings and brandings, and the last test follows a mailed
 * sign-in link from request to redirect. All share one test database with an active agency on two
 * hosts, so what one test writes there is still present in the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { readSettings } from './settings.ts'
import { siteOf } from './sites.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
  // One agency host suits the local settings and the other the published ones. The lookup goes by
  // host name alone, without scheme or port.
  await backend.database.script(`
    with agency as (insert into agencies (name, slug, status) values ('Harbour', 'harbour', 'active') returning id)
    insert into agency_domains (agency_id, host, kind, status)
    select id, host, 'subdomain', 'active' from agency, unnest(array['harbour.localhost', 'harbour.example.com']) host`)
})
afterAll(() => backend.close())

const LOCAL = {}
const PUBLISHED = { PUBLIC_URL: 'https://app.example.com', SITE_ORIGIN: 'https://www.example.com' }
const WITH_SHOP = { ...PUBLISHED, STOREFRONT_URL: 'https://shop.soko.example' }

// An unknown address falls back to the deployment's own. Port 9999 shows the difference: for
// harbour.localhost the host is kept and the port becomes 4000, while shop.localhost is no
// agency's host, fails the comparison of ports and ends at localhost:4000. A name that merely
// contains "shop.localhost" doesn't count, and a configured storefront must match in its scheme
// too.
test.each([
  [LOCAL, 'http://shop.localhost:4000', 'http://shop.localhost:4000'],
  [LOCAL, 'http://www.localhost:4000', 'http://www.localhost:4000'],
  [LOCAL, 'http://127.0.0.1:4000', 'http://127.0.0.1:4000'],
  [LOCAL, 'http://harbour.localhost:4000', 'http://harbour.localhost:4000'],
  [LOCAL, 'http://harbour.localhost:9999', 'http://harbour.localhost:4000'],
  [LOCAL, 'http://shop.localhost:9999', 'http://localhost:4000'],
  [LOCAL, 'http://shop.localhost.evil.example:4000', 'http://localhost:4000'],
  [LOCAL, 'other://shop.localhost:4000', 'http://localhost:4000'],
  [PUBLISHED, 'https://www.example.com', 'https://www.example.com'],
  [PUBLISHED, 'https://shop.example.com', 'https://shop.example.com'],
  [PUBLISHED, 'http://harbour.example.com:8080', 'https://harbour.example.com'],
  [PUBLISHED, 'https://shop.soko.example', 'https://app.example.com'],
  [PUBLISHED, 'https://shop.localhost', 'https://app.example.com'],
  [WITH_SHOP, 'https://shop.soko.example', 'https://shop.soko.example'],
  [WITH_SHOP, 'http://shop.soko.example', 'https://app.example.com'],
])('with %j, a reader from %s is sent to %s', async (env, from, to) => {
  // Only the settings are exchanged; the database with the agency stays the same. The added path
  // must not show up in the origin.
  expect((await siteOf({ ...backend, settings: readSettings(env) }, `${from}/page`)).origin).toBe(to)
})

// The marketplace's name wins for both readers. The plain name reaches merchants only, so shoppers
// still see the default shop name in the second row.
test.each([
  ['{}', 'Brellix Shop', 'Merovant'],
  ['{"name": "Soko Ops"}', 'Brellix Shop', 'Soko Ops'],
  ['{"name": "Soko Ops", "marketplace_name": "Soko"}', 'Soko', 'Soko'],
])('with the branding %s, shoppers hear from %s and merchants from %s', async (branding, shop, program) => {
  await backend.database.query('update deployment_config set branding = $1::text::jsonb', [branding])
  const site = async (origin: string) => (await siteOf(backend, origin)).name
  expect([await site('http://shop.merovant.test'), await site('http://merovant.test')]).toEqual([
    shop,
    program,
  ])
})

test('a mailed link stays on the host that asked for it', async () => {
  const origin = 'http://shop.merovant.test'
  // The request goes to one host and its Origin header names another, so the link can only have
  // the shop's host if that header was followed.
  await backend.fetch('http://merovant.test/auth/v1/otp', {
    method: 'POST',
    headers: { origin, apikey: backend.keys.anon },
    body: JSON.stringify({ email: 'shopper@mail.example' }),
  })
  const link = backend.mails.at(-1)?.text.match(/http\S+/)?.[0] ?? ''
  expect(new URL(link).origin).toBe(origin)
  // Opening the link must lead back to the same host as well. The token stands after the "#", a
  // part that browsers don't send to servers.
  expect((await backend.fetch(link)).headers.get('location')).toContain(`${origin}/#access_token=`)
})
