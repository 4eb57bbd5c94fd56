import { afterEach, beforeEach, expect, test } from 'vitest'
import { openStandIn, type StandIn } from '../../testing/stand-in.ts'
import { readSettings, type Settings } from '../settings.ts'
import { callProvider, type ProviderRequest, providerUrl } from './call-provider.ts'

let provider: StandIn
let settings: Settings
/**
 * Reads settings at the time of the call, so a test can replace or change them first.
 */
const ask = (request?: ProviderRequest) => callProvider({ settings }, 'paypal', '/orders', request)

beforeEach(async () => {
  provider = await openStandIn({ 'ALL /api/orders': () => ({ id: 1 }) })
  // The slash at the end is there to be dropped: the first test expects the address without it.
  settings = readSettings({ PAYPAL_URL: `${provider.url}/api/` })
})
afterEach(() => provider.close())

test('the setting comes before the sandbox and the published address', () => {
  expect(providerUrl({ settings }, 'paypal', { sandbox: true })).toBe(`${provider.url}/api`)
  const unset = { settings: readSettings({}) }
  expect(providerUrl(unset, 'paypal', { sandbox: true })).toContain('sandbox')
  expect(providerUrl(unset, 'paypal')).not.toContain('sandbox')
})

test('a host that the merchant names is guarded', async () => {
  // The setting has to go, because it would win over accountUrl, and only a request to accountUrl
  // takes the guarded fetch.
  settings = readSettings({})
  await expect(ask({ accountUrl: `${provider.httpsUrl}/api` })).rejects.toThrow('public internet')
  expect(provider.requests).toEqual([])
})

test('a short 429 is waited out, twice at most', async () => {
  const busy = new Response(null, { status: 429, headers: { 'retry-after': '0' } })
  // A retry-after of 0 means no pause. Two refusals use up both retries and the third request
  // succeeds, so three equal bodies arrive; with three refusals, below, the third is thrown.
  provider.failNext(busy, 2)
  expect(await ask({ json: { total: 5 } })).toEqual({ id: 1 })
  expect(provider.requests.map(({ json }) => json)).toEqual(Array(3).fill({ total: 5 }))
  provider.failNext(busy, 3)
  await expect(ask()).rejects.toMatchObject({ code: 'provider_busy' })
})

// Only a 429 with a pause of at most two seconds is repeated, so the busy case with its 30 seconds
// fails at once. The page of HTML comes with status 200: the provider may have acted although its
// answer can't be read, hence mayHaveActed.
test.each([
  [
    'refuse',
    { message: 'PayPal refused: The credentials are not valid.', providerStatus: 401, isTemporary: false },
  ],
  ['busy', { code: 'provider_busy', retryAfter: 30, isTemporary: true }],
  ['down', { message: expect.stringMatching(/^PayPal is not working .*503/), isTemporary: true }],
  ['drop', { code: 'provider_unreachable', isTemporary: true }],
  [
    new Response('<html>Sign in to the network</html>'),
    { message: expect.stringContaining("can't be read"), isTemporary: true, mayHaveActed: true },
  ],
] as const)('%s is reported and not repeated', async (failure, error) => {
  provider.failNext(failure)
  await expect(ask({ json: {} })).rejects.toMatchObject(error)
  // A second request could do the same thing twice at the provider.
  expect(provider.requests).toHaveLength(1)
})

// Each answer holds the same useful sentence, mostly beside a vaguer one, so the order of the
// searched fields decides. In the first, details come before message; its entry with only a reason
// yields nothing, and the search goes on to the nested errors. Where details is a plain text it is
// skipped, and message is used.
test.each([
  {
    error: {
      message: 'Request contains an invalid argument.',
      details: [{ reason: 'X' }, { errors: [{ errorCode: {}, message: 'The budget is too low.' }] }],
    },
  },
  {
    error: {
      message: 'Invalid parameter',
      error_user_title: 'Budget',
      error_user_msg: 'The budget is too low.',
    },
  },
  {
    name: 'UNPROCESSABLE_ENTITY',
    message: 'The requested action could not be performed.',
    details: [{ issue: 'BUDGET', description: 'The budget is too low.' }],
  },
  { message: 'The budget is too low.', details: 'at line 3' },
  { error: { message: 'Invalid parameter', error_user_title: 'The budget is too low.' } },
  {
    error: {
      message: 'There was a problem with the request.',
      details: [
        { reason: 'INVALID_ARGUMENT', domain: 'x' },
        { fieldViolations: [{ field: 'events[0].budget', description: 'The budget is too low.' }] },
      ],
    },
  },
  { message: 'The requested action could not be performed.', details: [{ issue: 'The budget is too low.' }] },
  {
    Fault: {
      Error: [{ Message: 'A business validation error has occurred', Detail: 'The budget is too low.' }],
    },
  },
])('the reason is found in %j', async (answer) => {
  provider.failNext(Response.json(answer, { status: 400 }))
  await expect(ask()).rejects.toMatchObject({ message: 'PayPal refused: The budget is too low.' })
})

test('a provider that never answers times out', async () => {
  // Changes only this test's settings, as beforeEach reads new ones.
  settings.outboundTimeoutMs = 50
  provider.failNext('hang')
  await expect(ask()).rejects.toMatchObject({ message: 'PayPal does not answer. Please try again.' })
})

// The same key in each place that a request can carry it. Most are recognised by the name of the
// field or header, and Own-Scheme is cut off to get the bare key. The nested pin is not found that
// way, since only top-level fields are looked at, so the caller names it in secrets.
test.each<ProviderRequest>([
  { bearer: 'sk/live1' },
  { basic: ['account', 'sk/live1'] },
  { headers: { Authorization: 'Own-Scheme sk/live1' } },
  { query: { access_token: 'sk/live1' } },
  { form: { client_secret: 'sk/live1' } },
  { json: { nested: { pin: 'sk/live1' } }, secrets: ['sk/live1'] },
])('an error never repeats the credential of %j', async (request) => {
  // The slash in the key makes its URL-encoded form differ from the plain one, and both must be
  // hidden.
  provider.failNext(Response.json({ errors: [{ detail: 'Wrong: sk/live1 (sk%2Flive1)' }] }, { status: 400 }))
  const error = await ask(request).catch((failure: unknown) => failure)
  expect(error).toMatchObject({ message: 'PayPal refused: Wrong: [hidden] ([hidden])' })
  // The message is not the only place: the error also carries the provider's answer, which is
  // serialised here.
  expect(JSON.stringify(error)).not.toContain('live1')
})

test('a key that holds next to nothing leaves the reason readable', async () => {
  provider.failNext(Response.json({ message: 'The key is invalid.' }, { status: 401 }))
  // Both letters occur in the sentence, so hiding keys this short would leave it full of [hidden].
  await expect(ask({ bearer: 'd', headers: { 'api-key': 'i' } })).rejects.toMatchObject({
    message: 'PayPal refused: The key is invalid.',
  })
})
