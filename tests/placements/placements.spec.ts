import { openCardPayments } from '../../backend/testing/card-payments.ts'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { signInOperator } from '../support/operator.ts'

test.use({ deploymentMode: 'marketplace' })

const SCRIPT = 'https://js.stripe.com/**'

/** The processor's browser library, with a card that is declined once. */
const CARD_LIBRARY = `
  let tries = 0
  const element = { on: (name, run) => name === 'ready' && setTimeout(run), mount() {}, destroy() {} }
  window.Stripe = () => ({
    elements: () => ({ create: () => element }),
    confirmPayment: async () =>
      tries++ ? { paymentIntent: { status: 'succeeded' } } : { error: { message: 'Your card was declined.' } },
  })`

test('a merchant books the slot that the operator opened', async ({ page, standInFor }) => {
  const stripe = await openCardPayments()
  await standInFor(['stripe'], stripe)
  const name = `Spotlight ${crypto.randomUUID().slice(0, 6)}`
  const dialog = page.getByRole('dialog')
  // A locator is looked up anew at each use, so this one finds the item in the operator's list and
  // later in the merchant's.
  const slot = page.getByRole('listitem').filter({ hasText: name })
  const press = (button: string) => dialog.getByRole('button', { name: button, exact: true }).click()
  /** What is listed twice would break the steps that follow. */
  async function saveTwice(button: string) {
    // Has to be in place before the first press. That press ends in an error with the dialog still
    // open, so the second one submits the same form again.
    await loseNextResponse(page, '**/marketplace-ads')
    await press(button)
    await expect(page.getByText('No answer from the server').first()).toBeVisible()
    await press(button)
    await expect(dialog).toBeHidden()
  }

  await signInOperator(page, '/super/advertisements', ['catalog_admin'])
  await page.getByRole('button', { name: 'New slot' }).click()
  await dialog.getByLabel('Slot key').fill(name)
  await dialog.getByLabel('Name').fill(name)
  await saveTwice('Save slot')
  // A click fails when its locator matches two elements, so this also proves that saving twice
  // left one slot.
  await slot.getByRole('button', { name: 'Rate card', exact: true }).click()
  await dialog.getByLabel('Unit rate').fill('10')
  await saveTwice('Save rate card')
  await expect(slot.getByText('$10.00')).toBeVisible()

  await signIn(page, await openStore(), '/advertisements')
  // Booking needs a campaign: the button is disabled while the new store has none, and is clicked
  // below once "Spring" exists.
  await expect(slot.getByRole('button', { name: 'Book' })).toBeDisabled()
  await expectAccessible(page)
  await page.getByRole('tab', { name: 'My campaigns' }).click()
  await page.getByRole('button', { name: 'New campaign' }).first().click()
  await dialog.getByLabel('Campaign name').fill('Spring')
  await saveTwice('Create campaign')
  await expect(page.getByText('Spring', { exact: true })).toHaveCount(1)
  await page.getByRole('tab', { name: 'Browse & book' }).click()

  await page.route(SCRIPT, (route) => route.abort())
  await slot.getByRole('button', { name: 'Book' }).click()
  await expect(dialog.getByText('Available — 1 of 1 spot free for this window.')).toBeVisible()
  // The booking is made before the card form loads, so the failure leaves one behind. Cancelling
  // it gives the first of the two cancelled rows counted at the end.
  await press('Book & pay')
  await expect(dialog.getByText('The card form could not be loaded')).toBeVisible()
  await press('Cancel')

  // Playwright tries the newest matching route first, so this answer takes over from the abort
  // above without removing it.
  await page.route(SCRIPT, (route) => route.fulfill({ contentType: 'text/javascript', body: CARD_LIBRARY }))
  await slot.getByRole('button', { name: 'Book' }).click()
  // What the merchant cancelled doesn't keep its place from them.
  await expect(dialog.getByText('Available — 1 of 1 spot free for this window.')).toBeVisible()
  await press('Book & pay')
  await expect(dialog.getByText(`${name} · Per day · 7 days`)).toBeVisible()
  // Drops the dialog with the second booking unpaid. The next attempt then offers to cancel that
  // one before it makes a third.
  await page.reload()
  await slot.getByRole('button', { name: 'Book' }).click()
  await press('Cancel it and book again')
  await expect(dialog.getByText('Available — 1 of 1 spot free for this window.')).toBeVisible()
  await press('Book & pay')
  await expect(dialog.getByText(`${name} · Per day · 7 days`)).toBeVisible()
  // Seven days at the rate of $10.00 make $70.00. `tries` is 0 at the first press, which is
  // declined, and 1 at the second, which succeeds; the booking stays the same for both.
  await press('Pay $70.00')
  await expect(dialog.getByText('Your card was declined.')).toBeVisible()
  await press('Pay $70.00')
  await press('Done')

  // The browser's word is not enough: the processor has told the backend of no payment.
  await page.getByRole('tab', { name: 'Performance' }).click()
  // Three bookings were made: one cancelled after the script failed, one after the reload, and the
  // last one, which the card library alone calls paid.
  await expect(page.getByRole('cell', { name: 'Awaiting payment' })).toHaveCount(1)
  await expect(page.getByRole('cell', { name: 'Cancelled' })).toHaveCount(2)
  await stripe.close()
})

test('a merchant joins the operator’s promotion and appears on its roster', async ({ page, browser }) => {
  const name = `Fair ${crypto.randomUUID().slice(0, 6)}`
  await signInOperator(page, '/super/marketplace-merchandising', ['catalog_admin'])
  await page.getByRole('tab', { name: 'Marketplace Promotions' }).click()
  await page.getByRole('button', { name: 'New promotion' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Name').fill(name)
  await dialog.getByText('Merchant opt-in').click()
  await dialog.getByLabel('Value').fill('20')
  await dialog.getByLabel('Status').selectOption('active')
  await loseNextResponse(page, '**/marketplace-merchandising')
  await dialog.getByRole('button', { name: 'Save promotion' }).click()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  await dialog.getByRole('button', { name: 'Save promotion' }).click()
  await expect(page.getByText('Promotion created').first()).toBeVisible()

  // `browser.newPage` opens a context of its own, so the merchant's session doesn't replace the
  // operator's in `page`. The test has to close it itself.
  const seller = await browser.newPage({ baseURL: new URL(page.url()).origin })
  const store = await openStore()
  const admit = (marketplace_status: string) =>
    connect(keys().service).from('stores').update({ marketplace_status }).eq('id', store.id).throwOnError()
  await admit('pending_approval')
  await signIn(seller, store, '/marketplace-promos')
  await expect(seller.getByText('once the marketplace has approved your store')).toBeVisible()
  // The merchant's page is not reloaded after this, so the click on "Opt in" waits until the page
  // takes up the approval by itself.
  await admit('active')
  const card = seller.getByRole('listitem').filter({ hasText: name })
  await card.getByRole('button', { name: 'Opt in' }).click()
  await seller.getByLabel('Your co-fund share (%)').fill('25')
  await seller.getByRole('button', { name: 'Confirm opt-in' }).click()
  await expect(card.getByText('Active · 25% co-fund')).toBeVisible()
  await seller.close()

  // This too fails on two matches, so the promotion that was saved twice must stand in the table
  // once.
  await page.getByRole('row').filter({ hasText: name }).getByRole('button', { name: 'Roster' }).click()
  await expect(page.getByRole('table', { name: 'Opt-in roster' }).getByText('25%')).toBeVisible()

  // Another operator ends it while its description is being written.
  const row = page.getByRole('row').filter({ hasText: name })
  await row.getByRole('button', { name: 'Edit promotion' }).click()
  await dialog.getByLabel('Description').fill('For all seasons')
  // The form was opened while the status was "active". Saving the description has to keep the
  // "ended" written here instead of putting the older value back.
  await connect(keys().service)
    .from('marketplace_promotions')
    .update({ status: 'ended' })
    .eq('name', name)
    .throwOnError()
  await dialog.getByRole('button', { name: 'Save promotion' }).click()
  await expect(row).toContainText(/ended/i)
})

test('a role that only views advertising is offered nothing that would be refused', async ({ page }) => {
  await signIn(page, 'manager', '/advertisements')
  await expect(page.getByTitle('Your role does not allow booking').first()).toBeVisible()
  await page.getByRole('tab', { name: 'My campaigns' }).click()
  await expect(page.getByText('Season favourites')).toBeVisible()
  // The campaign seen above shows that the list has loaded; before that, a missing button would
  // prove nothing. "Market Week" does the same for "Opt in" below.
  await expect(page.getByRole('button', { name: 'New campaign' })).toHaveCount(0)
  await page.goto('/marketplace-promos')
  await expect(page.getByText('Market Week')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Opt in' })).toHaveCount(0)
})
