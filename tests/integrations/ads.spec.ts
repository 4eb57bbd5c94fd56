import type { GoogleRow } from '../../backend/server/ads/google-types.ts'
import { tokenIssuer } from '../../backend/testing/oauth.ts'
import { openStandIn } from '../../backend/testing/stand-in.ts'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'

test('an advertising rule and its limits are saved, for their own platform', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/integrations?section=google-ads')
  const automations = page.getByRole('button', { name: 'Automations & Autonomous' })
  await automations.click()
  await page.getByRole('button', { name: 'Keep shopping coverage' }).click()
  await expect(page.getByRole('button', { name: 'On', exact: true })).toBeVisible()
  const cap = page.getByLabel('Max monthly spend (USD)')
  await cap.fill('300')
  // Recognises the save by its request body, since the address alone is not checked. It has to be
  // called before the field loses focus, as leaving the field is what sends the save; a reload
  // without this wait could overtake it.
  const saving = () =>
    page.waitForResponse((response) => Boolean(response.request().postData()?.includes('save_autonomous')))
  await Promise.all([saving(), cap.blur()])
  await page.reload()
  await automations.click()
  await expect(cap).toHaveValue(/^300/)
  await page.getByLabel('Enable Autonomous Marketing').click()
  await page.getByRole('button', { name: 'Connection', exact: true }).click()
  await expect(page.getByText('Your monthly cap is not kept')).toBeVisible()
  await automations.click()

  // Another window lowers the cap meanwhile, and adds a limit.
  await connect(keys().service)
    .from('ads_autonomous_config')
    .update({ max_monthly_spend_usd: 50, constraints: { marginFloorPct: 15 } })
    .eq('store_id', store.id)
    .throwOnError()
  // The page still knows a cap of 300 and no margin limit. Saving this one field must leave the
  // others as stored, and the page then has to take over 50 and 15.
  await page.getByLabel('Pause when stock falls below').fill('5')
  await Promise.all([saving(), page.keyboard.press('Tab')])
  await expect(cap).toHaveValue(/^50/)
  await expect(page.getByLabel('Never advertise below margin (%)')).toHaveValue(/^15/)
  await expectAccessible(page)
  await page.getByRole('tab', { name: 'Meta Ads' }).click()
  await expect(page.getByRole('button', { name: 'Connect Meta Ads' })).toBeVisible()
  await automations.click()
  // Limits are kept for each platform: the 50 saved under Google Ads must not appear here.
  await expect(cap).toHaveValue(/^0/)
})

/**
 * Cost is given in millionths of the currency, as a string: 1500000 is the 1.50 EUR expected in
 * the analytics row.
 */
const ROW: GoogleRow = {
  customer: { currencyCode: 'EUR', status: 'ENABLED' },
  campaign: { resourceName: 'c/1', name: 'Spring teas', status: 'ENABLED' },
  metrics: { costMicros: '1500000', clicks: '12', conversions: 2.6, conversionsValue: 40 },
}
/**
 * Two variants, A and B, give the experiment something to compare.
 */
const DRAFT = {
  campaign: { name: 'Loose leaf', type: 'SEARCH', daily_budget_usd: 10 },
  goal_alignment: 'Leads with the teas that earn most.',
  variants: ['A', 'B'].map((label) => ({
    label,
    headlines: ['Fresh tea', label],
    descriptions: ['Picked this year.'],
  })),
  notes: 'One ad group.',
}

test('both platforms are connected, and show their campaigns and spend', async ({ page, standInFor }) => {
  // The ten digits in the resource name are what the account field shows as 123-456-7890, and
  // pixel 7701 has to reach the Meta panel. Calls without a route of their own get an empty
  // object.
  const platforms = await openStandIn({
    'POST /token': tokenIssuer().grant,
    'GET /v25/:method': () => ({ resourceNames: ['customers/1234567890'] }),
    'POST /v25/customers/1234567890/:method': () => [{ results: [ROW] }],
    'POST /v24.0/oauth/access_token': () => ({ access_token: 'token' }),
    'GET /v24.0/me/:edge': () => ({ data: [{ id: 'act_1', name: 'Tea', currency: 'EUR' }] }),
    'GET /v24.0/act_1/adspixels': () => ({ data: [{ id: '7701' }] }),
    'ALL *': () => ({}),
  })
  await standInFor(['google_ads', 'google_token', 'meta'], platforms)
  // Stands for the user's consent on either platform: the browser is sent straight back with a
  // code. The state is returned unchanged so that the answer can be matched to the request.
  // Joining with "&" relies on a redirect address that already has a query.
  await page.route(/\/(o\/oauth2\/v2\/auth|dialog\/oauth)\?/, (route) => {
    const parameters = new URL(route.request().url()).searchParams
    const location = `${parameters.get('redirect_uri')}&${new URLSearchParams({ code: 'code', state: parameters.get('state') ?? '' })}`
    return route.fulfill({ status: 302, headers: { location } })
  })
  await page.route('**/build-ad-campaign', (route) =>
    route.fulfill({ json: { draft: DRAFT, grounding_used: 'your data' } }),
  )
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

  await signIn(page, await openStore(), '/integrations?section=google-ads')
  await press('Connect Google Ads')
  await expect(page.getByLabel('Ads account')).toHaveValue('123-456-7890')
  await press('Save')
  await expect(page.getByText('Saved', { exact: true })).toBeVisible()
  await press('Campaigns & Goals')
  await expect(page.getByText('Spring teas')).toBeVisible()
  await page.getByLabel('Description').fill('Tea')
  await press('Generate campaign')
  await press('Run as experiment')
  await press('Check result')
  await expect(page.getByText('Not enough traffic yet to call a winner.')).toBeVisible()
  await press('Analytics')
  await expect(page.getByRole('row', { name: /Spring teas/ })).toContainText(/1\.50.*EUR/)

  await page.getByRole('tab', { name: 'Meta Ads' }).click()
  await press('Connect Meta Ads')
  await page.getByLabel('Ad account').selectOption('act_1')
  await press('Use this account')
  await expect(page.getByText('7701')).toBeVisible()
  await press('Disconnect')
  // The confirmation has a button of the same name, so the search is limited to the dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click()
  await expect(page.getByText('Not connected')).toBeVisible()
  await platforms.close()
})
