import dns from 'node:dns'
import { createServer } from 'node:net'
import { gzipSync } from 'node:zlib'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { openStandIn, type StandIn } from '../../testing/stand-in.ts'
import { readSettings } from '../settings.ts'
import { checkAddress, guardedFetch } from './guarded-fetch.ts'

const strict = { settings: readSettings({}) }
const testing = { settings: readSettings({ OUTBOUND_LOOPBACK: 'on' }) }
const REFUSED = { code: 'address_refused', isTemporary: false }

let site: StandIn
const redirect = (to: string, status = 302) =>
  `${site.httpsUrl}/redirect?${new URLSearchParams({ to, status: String(status) })}`

function resolveTo(...addresses: string[]) {
  const records = addresses.map((address) => ({ address, family: address.includes(':') ? 6 : 4 }))
  vi.spyOn(dns, 'lookup').mockImplementation(((_: string, __: object, done: (...all: unknown[]) => void) =>
    done(null, records)) as typeof dns.lookup)
}

beforeAll(async () => {
  site = await openStandIn({
    'ALL /redirect': ({ query }) =>
      new Response(null, { status: Number(query.status), headers: { location: query.to ?? '' } }),
    'GET /loop': () => new Response(null, { status: 302, headers: { location: '/loop' } }),
    'GET /packed': () =>
      new Response(gzipSync('x'.repeat(100_000)), { headers: { 'content-encoding': 'gzip' } }),
    'GET /endless': () =>
      new Response(new ReadableStream({ start: (body) => body.enqueue(Buffer.from('x')) })),
    'ALL /echo': ({ method, text, headers }) => ({ method, text, key: headers['x-key'] ?? null }),
  })
})
afterEach(() => vi.restoreAllMocks())
afterAll(() => site.close())

test.each([
  'not an address',
  'http://example.com',
  'file:///etc/passwd',
  'https://user:password@example.com',
  'https://localhost',
  'https://shop.localhost.',
  'https://127.0.0.1',
  'https://2130706433',
  'https://0x7f.1',
  'https://0.0.0.0',
  'https://10.1.2.3',
  'https://172.31.0.1',
  'https://192.168.0.1',
  'https://100.64.0.1',
  'https://169.254.169.254',
  'https://224.0.0.1',
  'https://[::1]',
  'https://[::]',
  'https://[::10.0.0.1]',
  'https://[::ffff:10.0.0.1]',
  'https://[64:ff9b::a00:1]',
  'https://[2002:a00:1::]',
  'https://[fd00::1]',
  'https://[fe80::1]',
])('%s is refused', async (address) => {
  await expect(guardedFetch(strict, address)).rejects.toMatchObject(REFUSED)
})

test.each(['https://example.com:8443/hook?a=1', 'https://8.8.8.8/', 'https://[2606:4700::1111]/'])(
  '%s may be saved',
  (address) => expect(checkAddress(strict, address).href).toBe(address),
)

test.each([[['127.0.0.1']], [['::ffff:127.0.0.1']], [['127.0.0.1', '8.8.8.8']], [['10.0.0.5']]])(
  'a name that resolves to %j is refused before anything connects',
  async (addresses) => {
    const connected = vi.fn()
    const inside = createServer(connected)
    await new Promise<void>((done) => inside.listen(0, '127.0.0.1', done))
    onTestFinished(() => void inside.close())
    const { port } = inside.address() as { port: number }
    resolveTo(...addresses)
    await expect(guardedFetch(strict, `https://hooks.example:${port}`)).rejects.toMatchObject(REFUSED)
    expect(connected).not.toHaveBeenCalled()
  },
)

test.each([
  'https://169.254.169.254/latest',
  'https://inside.example',
  'http://example.com',
  'file:///etc/passwd',
])('a redirect to %s is refused', async (target) => {
  resolveTo('192.168.1.1')
  await expect(guardedFetch(testing, redirect(redirect(target)))).rejects.toMatchObject(REFUSED)
})

test('headers follow a redirect within their origin only', async () => {
  const follow = async (to: string) =>
    (await guardedFetch(testing, redirect(to), { headers: { 'X-Key': 'secret' } })).json()
  expect(await follow('/echo')).toMatchObject({ key: 'secret' })
  expect(await follow(`${site.url}/echo`)).toMatchObject({ key: null })
})

test('a write is repeated unchanged at its own origin, or not at all', async () => {
  const post = (to: string, status: number) => guardedFetch(testing, redirect(to, status), { body: 'event' })
  expect(await (await post('/echo', 308)).json()).toMatchObject({ method: 'POST', text: 'event' })
  expect((await post('/echo', 302)).status).toBe(302)
  expect((await post(`${site.url}/echo`, 307)).status).toBe(307)
})

test('size counts after decompression', async () => {
  const packed = (maxBytes: number) => guardedFetch(testing, `${site.url}/packed`, { maxBytes })
  expect(await (await packed(100_000)).text()).toHaveLength(100_000)
  await expect(packed(99_999)).rejects.toMatchObject({ code: 'too_large' })
})

test('gives up on endless redirects, an endless body and a broken connection', async () => {
  await expect(guardedFetch(testing, `${site.url}/loop`)).rejects.toMatchObject({
    code: 'too_many_redirects',
  })
  site.failNext('drop')
  await expect(guardedFetch(testing, `${site.url}/echo`)).rejects.toMatchObject({ code: 'unreachable' })
  await expect(guardedFetch(testing, `${site.url}/endless`, { timeoutMs: 100 })).rejects.toMatchObject({
    code: 'timeout',
    isTemporary: true,
  })
})
