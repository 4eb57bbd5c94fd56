import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ConnectAccount } from '../server/payments/payout-account.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../testing/shops.ts'
import { openStandIn } from '../testing/stand-in.ts'

let backend: TestBackend
let shop: Shop
let stripe: Awaited<ReturnType<typeof openStandIn>>

const account = (done: boolean) =>
  ({
    id: 'acct_1',
    charges_enabled: done,
    payouts_enabled: done,
    details_submitted: done,
  }) satisfies ConnectAccount

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Cafe')
  // The account is unfinished when created and finished when read, so an `active` status has to
  // come from a fresh read.
  stripe = await openStandIn({
    'POST /v1/accounts': () => account(false),
    'GET /v1/accounts/acct_1': () => account(true),
    'POST /v1/account_links': () => ({ url: 'https://connect.example/setup' }),
  })
  backend.settings.providerUrls.stripe = stripe.url
})
afterAll(() => Promise.all([backend.close(), stripe.close()]))

async function act(action: string, token = shop.token) {
  // The return address is on a foreign host on purpose: the test checks that it never reaches
  // Stripe.
  const body = { action, store_id: shop.id, return_url: 'https://evil.example/settings/onboarding' }
  const { data, error } = await backend
    .client(token)
    .functions.invoke('marketplace-connect-onboarding', { body })
  return error ? error.context.status : data
}

test('the owner alone connects one payout account, whose status is then stored', async () => {
  // No platform key is set yet, so even the owner gets a 409.
  expect(await act('onboarding_link')).toBe(409)
  backend.settings.platformStripeKey = 'sk_test_platform'
  expect(await act('onboarding_link', await addEmployee(backend, shop, 'admin'))).toBe(403)
  await act('onboarding_link')
  expect(await act('onboarding_link')).toEqual({ onboarding_url: 'https://connect.example/setup' })
  // Two links were requested by now, but the second has to reuse the first one's account.
  expect(stripe.requests.filter(({ path }) => path === '/v1/accounts')).toHaveLength(1)
  expect(JSON.stringify(stripe.requests)).not.toContain('evil')

  expect(await act('status')).toMatchObject({ account_id: 'acct_1', status: 'active' })
  expect(
    await backend.database.query('select stripe_connect_payouts_enabled as paid from stores where id = $1', [
      shop.id,
    ]),
  ).toEqual([{ paid: true }])
})
