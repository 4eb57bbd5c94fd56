/*
 * Follows one store's products to a sales channel: settings, preview, connection, sync, rejection
 * and a renewed connection. A local server stands in for the channel's hosts, and the test changes
 * what that server accepts in order to provoke a failure. What the page saves without a visible
 * end is polled from the store's row in sales_channels.
 */
import { ACCOUNT_ID, CHANNEL_HOSTS, openChannels, REFUSAL } from '../../backend/testing/sales-channels.ts'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { shelve } from '../support/shop.ts'

test('a push is previewed, fixed and sent, and a rejection shows its reason', async ({
  page,
  standInFor,
}) => {
  const outside = await openChannels()
  await standInFor([...CHANNEL_HOSTS], outside)
  const store = await openStore()
  await shelve(store, [
    { name: 'Tea', price: 5, stock: 3 },
    { name: 'Replica watch', price: 9, stock: 3 },
  ])
  // A function, because each query needs a builder of its own.
  const products = () => connect(keys().service).from('products')
  await products()
    .update({ description: 'Good', image: '/placeholder-product.png', is_online_enabled: true })
    .eq('store_id', store.id)
  // Tea is left without a brand, so it is the one product that the preview offers to fix.
  await products().update({ brand: 'Acme' }).match({ store_id: store.id, name: 'Replica watch' })
  await connect(keys().service)
    .from('store_currencies')
    .insert({ store_id: store.id, currency_code: 'EUR', exchange_rate: 0.9 })
  // Takes the last of several buttons with one name, since a click on an ambiguous locator fails.
  const open = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  const google = page.getByRole('region', { name: 'Google' })

  await signIn(page, store, '/integrations?section=sales-channels')
  await expect(google.getByText('Before connecting, set: Feed label, Content language')).toBeVisible()
  await expect(google.getByRole('button', { name: 'Connect' })).toBeDisabled()
  await open('Settings')
  await open('Google')
  // The spaces are meant: the row is expected to hold "US" without them.
  await page.getByLabel('Feed label').fill(' US ')
  await page.getByLabel('Content language').fill('en')
  await open('Save Google settings')
  await open('Channels')
  await google.getByRole('button', { name: 'see Preview' }).click()
  await open('Fix')
  await page.getByRole('dialog').getByLabel('Brand').fill('Leaf')
  await open('Save')
  await expect(page.getByText('2 products · 2 ready · 0 need fixes')).toBeVisible()

  await open('Channels')
  await google.getByRole('button', { name: 'Connect' }).click()
  await page.getByLabel('Google Merchant Center account ID').fill(ACCOUNT_ID)
  await page.keyboard.press('Enter')
  await expect(page.getByText('Google connected', { exact: true })).toBeVisible()
  await google.getByRole('button', { name: 'Expand' }).click()
  // No save button follows, so the poll below waits until the field has saved itself.
  await google.getByLabel('Target currency').pressSequentially('EUR')
  const channel = async () =>
    (await store.client.from('sales_channels').select('*').eq('store_id', store.id)).data?.[0]
  await expect.poll(channel).toMatchObject({ target_currency: 'EUR', feed_label: 'US' })
  await open('Sync now')
  // Both products were ready, but one is pushed and one refused, which makes the sync partial.
  await expect.poll(channel).toMatchObject({ last_sync_status: 'partial' })
  await expectAccessible(page)

  await open('Rejections')
  await expect(page.getByText(REFUSAL)).toBeVisible()
  await open('Sync History')
  await expect(page.getByText('1 pushed')).toBeVisible()

  await open('Channels')
  // The refresh token that the store holds no longer matches, and the next request is refused as
  // well, so the sync can't recover without a new sign-in.
  outside.issuer.valid.refresh = 'revoked'
  outside.failNext('refuse')
  await open('Sync now')
  await google.getByRole('button', { name: 'Connect again' }).click()
  await page.getByLabel('Google Merchant Center account ID').fill(ACCOUNT_ID)
  await page.keyboard.press('Enter')
  // Connecting again must also clear the error that the failed sync left behind.
  await expect.poll(channel).toMatchObject({ status: 'connected', last_sync_error: null })
  await expect(google.getByRole('button', { name: 'Connect again' })).toBeHidden()
  await google.getByRole('switch').click()
  await expect(google.getByText('What Google lists stays there at the last prices')).toBeVisible()
  await outside.close()
})
