/*
 * Follows a seller in marketplace mode from signing up to a rejected listing, with two browser
 * pages side by side: one for the operator and one for the seller. The seller's account and
 * application are made through the client, and the operator approves them on the page. That
 * approval is what creates the store, so goods can be shelved and submitted only after it. The
 * operator then rejects the listing, and the seller has to see the reason.
 */
import { randomBytes } from 'node:crypto'
import { connect, expect, expectAccessible, keys, signIn, test } from '../support/fixtures.ts'
import { mailedCode, signInOperator } from '../support/operator.ts'
import { shelve } from '../support/shop.ts'

test.use({ deploymentMode: 'marketplace' })

test('a seller is approved, submits a listing, and hears what to change', async ({
  page,
  browser,
  baseURL,
}) => {
  const client = connect()
  // Six random hex digits go into the address and the business name, so repeated runs don't
  // collide and the operator's search finds this application alone.
  const mark = randomBytes(3).toString('hex')
  const account = { email: `seller-${mark}@kilnworks.co.ke`, password: randomBytes(12).toString('hex') }
  // The order is fixed: the code has to be mailed before it can be verified, and the password
  // works for signing in only after that.
  await client.functions.invoke('merchant-signup-verify', { body: { action: 'send', ...account } })
  const code = await mailedCode(account.email)
  await client.functions.invoke('merchant-signup-verify', { body: { action: 'verify', code, ...account } })
  await client.auth.signInWithPassword(account)
  const owner = { ...account, client }
  const name = `Kiln ${mark}`
  const service = connect(keys().service)
  const { data: template } = await owner.client.rpc('resolve_onboarding_template', {}).single().throwOnError()
  await owner.client
    .from('merchant_applications')
    .insert({
      business_name: name,
      applicant_name: 'Ada Owner',
      applicant_email: owner.email,
      applicant_user_id: (await owner.client.auth.getUser()).data.user?.id,
      template_id: template.id,
    })
    .throwOnError()

  await signInOperator(page, '/super/applications', ['merchant_admin'])
  await page.getByRole('searchbox', { name: 'Search applications' }).fill(name)
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Approve' }).click()
  await page.getByRole('button', { name: 'Merchant-fulfilled' }).click()
  await expect(page.getByText('Application approved (merchant-fulfilled)').first()).toBeVisible()

  // The application's business name is now the store's name, and its id is needed to shelve goods
  // there.
  const { data: store } = await service
    .from('stores')
    .select('id')
    .eq('store_name', name)
    .single()
    .throwOnError()
  await shelve({ ...owner, id: store.id }, [{ name: 'Jug', price: 900 }])
  await service.from('products').update({ is_online_enabled: true }).eq('store_id', store.id).throwOnError()
  // This page has a session apart from the operator's. Being opened by hand, it has to be given
  // the base URL for paths such as "/dashboard" to work.
  const seller = await browser.newPage({ baseURL })
  // The dashboard says so too: whoever joins through an agency is mailed nothing about a review.
  for (const path of ['/dashboard', '/ecommerce']) {
    await signIn(seller, owner, path)
    await expect(seller.getByText("Shoppers can't find your products yet")).toBeVisible()
  }
  await seller.getByRole('button', { name: 'Submit products for review' }).click()
  await expect(seller.getByText('Your products are under review')).toBeVisible()
  await seller.goto('/settings/onboarding')
  await expect(seller.getByText('Your products are under review.')).toBeVisible()

  await page.goto('/super/listing-reviews')
  await page.getByRole('row', { name }).getByRole('button', { name: 'Review' }).click()
  await page.getByRole('button', { name: 'Reject entire listing' }).click()
  const everything = page.getByRole('dialog', { name: 'Reject entire listing' })
  await everything.getByRole('button', { name: 'Reject listing' }).click()
  // Rejecting everything without a reason is refused and then cancelled, so the decision below is
  // made for the single product.
  await expect(everything.getByRole('alert')).toHaveText('A reason is required to reject the whole listing.')
  await everything.getByRole('button', { name: 'Cancel' }).click()
  // Without the exact match, this name would also fit "Reject entire listing".
  await page.getByRole('button', { name: 'Reject', exact: true }).click()
  await page.getByRole('button', { name: 'Submit review' }).click()
  await expect(page.getByText('A reason is required for every rejected product.').first()).toBeVisible()
  await page.getByLabel('Reason', { exact: true }).selectOption('Pictures missing or unclear')
  await page.getByRole('button', { name: 'Submit review' }).click()
  await expect(page.getByText('Status: rejected').first()).toBeVisible()

  await seller.getByRole('button', { name: 'Refresh' }).click()
  // The reason picked by the operator arrives with the product's name in front, so the seller
  // knows what to change.
  await expect(seller.getByText('Jug: Pictures missing or unclear')).toBeVisible()
  await seller.goto('/dashboard')
  await expect(seller.getByText('Jug: Pictures missing or unclear')).toBeVisible()
  await seller.close()
})
