/*
 * Tests what happens when someone follows a link from a mail: invitations, order alerts, password
 * resets, sign-in links, supplier invites and unsubscribing. Most tests cause the mail through the
 * backend, wait for it by its recipient, and open its link in the browser; the unsubscribe link is
 * made directly. Many links are then tried in a second state, such as already used, or opened by
 * someone who is signed in as another person. A random address or a store of one's own keeps the
 * mails of the tests apart.
 */
import { randomBytes } from 'node:crypto'
import type { Email } from 'postal-mime'
import { unsubscribeLink } from '../../backend/server/mail/unsubscribe.ts'
import { readSettings } from '../../backend/server/settings.ts'
import {
  confirmAddress,
  connect,
  expect,
  expectAccessible,
  keys,
  mailTo,
  openStore,
  signIn,
  signInWithForm,
  test,
} from '../support/fixtures.ts'
import { onHost } from '../support/servers.ts'

const PASSWORD = 'Sunny-day-42'
/**
 * The random part lets a mail be found by its recipient alone, without mixing up tests or runs.
 */
const address = () => `grace-${randomBytes(3).toString('hex')}@e2e.co.ke`

/** The path that a mail's button leads to, on whichever address the program runs. */
function linkIn(mail: Email): string {
  // A mail without a link ends the test here, because an empty string is no valid URL. The first
  // address in the text is taken, and a hash would be dropped.
  const link = new URL(mail.text?.match(/https?:\S+/)?.[0] ?? '')
  return link.pathname + link.search
}

test('an invited cashier joins by the mailed link and begins at the till', async ({ page }) => {
  const { client, id } = await openStore('Harbour Books')
  const email = address()
  const body = { action: 'create', store_id: id, email, role: 'cashier' }
  expect((await client.functions.invoke('user-invitations', { body })).data).toEqual({ emailed: true })
  const mail = await mailTo(email)
  expect(mail.text).toContain('Ada Owner invites you to work at Harbour Books.')

  await page.goto(linkIn(mail))
  await expectAccessible(page)
  // The name may be left out.
  await page.getByLabel('Password', { exact: true }).fill('short')
  await page.getByRole('button', { name: 'Accept invitation' }).click()
  await expect(page.getByRole('alert')).toHaveText('Please use at least 8 characters.')
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.getByLabel('Confirm password').fill(PASSWORD)
  // Another invitation wouldn't help against a lost connection.
  await page.route('**/user-invitations', (route) => route.abort(), { times: 1 })
  await page.getByRole('button', { name: 'Accept invitation' }).click()
  await expect(page.getByRole('alert')).toContainText('no answer from the server')
  await page.getByRole('button', { name: 'Accept invitation' }).click()
  await page.getByRole('button', { name: 'Sign in' }).click()
  await expect(page).toHaveURL(/\/login$/)
  // Accepting makes the account but doesn't sign it in, so the new password is put to use here.
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/sales$/)
  // No name was given, so the account goes by its address.
  await expect(page.getByRole('button', { name: `Account of ${email}` })).toContainText(email)

  // The cashier is signed in by now, and a used invitation leads on to the till instead of ending
  // there.
  await page.goto(linkIn(mail))
  await expect(page.getByRole('heading', { name: 'This invitation has already been used' })).toBeVisible()
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page).toHaveURL(/\/sales$/)
})

// The second entry of each pair is the function that confirms the address, or null to leave it
// unconfirmed. The same value decides further down which steps the test takes.
for (const [account, confirm] of [
  ['an account', confirmAddress],
  ['an account without a confirmed address', null],
] as const)
  test(`who has ${account} signs in and comes back to the invitation`, async ({ page }) => {
    const [own, other] = [await openStore('Own Shop'), await openStore('Second Job')]
    await confirm?.(own)
    const body = { action: 'create', store_id: other.id, email: own.email, role: 'cashier' }
    expect((await other.client.functions.invoke('user-invitations', { body })).data).toEqual({
      emailed: true,
    })
    // The subject picks the invitation out from other mails to the same address.
    await page.goto(linkIn(await mailTo(own.email, 'Join Second Job')))
    await page.getByRole('link', { name: 'Sign in' }).click()
    await page.getByLabel('Email').fill(own.email)
    await page.getByLabel('Password', { exact: true }).fill(own.password)
    await page.keyboard.press('Enter')
    await expect(page).toHaveURL(/\/join/)
    // While the address is unconfirmed, signing in isn't enough: the invitation asks for a
    // password to be chosen, as from someone new.
    if (!confirm) {
      await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
      await page.getByLabel('Confirm password').fill(PASSWORD)
    }
    await page.getByRole('button', { name: 'Accept invitation' }).click()
    await expect(page.getByRole('heading', { name: "You're all set!" })).toBeVisible()
    if (!confirm) return
    await page.getByRole('button', { name: 'Continue' }).click()
    await expect(page.getByRole('button', { name: /^Second Job/ })).toBeVisible()
  })

test('an alert opens its order in the store that got it, for those who work there', async ({ page }) => {
  const [own, other] = [await openStore('Own Shop'), await openStore('Second Job')]
  const service = connect(keys().service)
  const email = address()
  // The alert goes to the store's own address, so this has to be set before the order is inserted.
  await service.from('stores').update({ email }).eq('id', other.id).throwOnError()
  await service
    .from('online_orders')
    .insert({ store_id: other.id, order_number: other.id, total_amount: 80 })
    .throwOnError()
  const link = linkIn(await mailTo(email))

  await signIn(page, own, link)
  await expect(page.getByText('This link is for a store that you don’t work in')).toBeVisible()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Go to Own Shop' }).click()
  await expect(page.getByRole('button', { name: /^Own Shop/ })).toBeVisible()
  // This opens the order's page without the step that finds the right store. Own Shop is open and
  // the order is another store's, so it must not be found.
  await page.goto(new URL(link, page.url()).searchParams.get('redirect') ?? '')
  await expect(page.getByRole('dialog', { name: 'Order not found' })).toBeVisible()

  const me = (await own.client.auth.getUser()).data.user?.id ?? ''
  await service
    .from('user_stores')
    .insert({ user_id: me, store_id: other.id, role: 'manager' })
    .throwOnError()
  // As a push notification opens it, and past the sign-in page.
  await page.evaluate(() => localStorage.clear())
  // The mailed link has a redirect of its own and is wrapped in another one here. Encoding keeps
  // its query in one piece, and the address checked at the end must be free of both.
  await page.goto(`/dashboard-redirect?redirect=${encodeURIComponent(link)}`)
  await page.getByLabel('Email').fill(own.email)
  await page.getByLabel('Password', { exact: true }).fill(own.password)
  await page.keyboard.press('Enter')
  await expect(page.getByText('Switched to Second Job')).toBeVisible()
  await expect(page.getByRole('dialog', { name: other.id })).toBeVisible()
  await expect(page).toHaveURL(/\/orders\?order=[\w-]+$/)

  // The store is switched off while it is open. The job in it remains, so the link must now tell
  // of the suspension and not of a store one doesn't work in.
  await service.from('stores').update({ is_active: false }).eq('id', other.id).throwOnError()
  await page.getByRole('button', { name: 'Open Own Shop' }).click()
  await expect(page).toHaveURL(/\/orders$/)
  await expect(page.getByRole('button', { name: /^Own Shop/ })).toBeVisible()
  await page.goto(link)
  await expect(page.getByText('Second Job is suspended')).toBeVisible()
})

test('only a recovery link sets a new password, also where someone else is signed in', async ({ page }) => {
  const colleague = await openStore()
  const forgetful = await openStore()
  // The colleague's session is there all along. The first half shows that being signed in doesn't
  // allow setting a password on the reset page, though the form can be filled in and sent.
  await signIn(page, colleague)
  await page.goto('/reset-password')
  await expect(page.getByRole('alert')).toHaveText(
    'Your reset link is invalid or has expired. Please request a new one.',
  )
  await page.getByLabel('New password').fill(PASSWORD)
  await page.getByLabel('Confirm password').fill(PASSWORD)
  await page.getByRole('button', { name: 'Update password' }).click()
  await expect(page.getByRole('alert')).toHaveText('Failed to reset password')

  await page.goto('/forgot-password')
  await expectAccessible(page)
  await page.getByLabel('Email').fill(forgetful.email)
  await page.keyboard.press('Enter')
  await expect(page.getByText('If an account exists for this email')).toBeVisible()
  const link = linkIn(await mailTo(forgetful.email))
  await page.goto(link)
  await expect(page).toHaveURL(/\/reset-password/)
  await expectAccessible(page)
  // Nine small letters are long enough, so the two rules that remain are the ones named: a capital
  // and a number.
  await page.getByLabel('New password').fill('lowercase')
  await page.getByLabel('Confirm password').fill('lowercase')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toHaveText(
    'Password must contain at least one uppercase letter, Password must contain at least one number',
  )
  await page.getByLabel('New password').fill(PASSWORD)
  await page.getByLabel('Confirm password').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/login$/)

  // The reset leaves nobody signed in, neither its own account nor the colleague who was there
  // before.
  await page.goto('/dashboard')
  await expect(page).toHaveURL(/\/login\?redirect=/)
  await signInWithForm(page, { email: forgetful.email, password: PASSWORD })
  // The link has done its work once, and a second visit must be refused.
  await page.goto(link)
  await expect(page.getByRole('alert')).toContainText('Your reset link is invalid or has expired.')
})

test('a link with a session signs nobody in unasked', async ({ page }) => {
  const [reader, sender] = [await openStore('Reader'), await openStore('Sender')]
  // Asks for a sign-in mail as anyone could for an address, without being signed in. The second
  // argument sets where the link leads afterwards and is left out for the program's own host.
  async function linkOf(email: string, emailRedirectTo?: string) {
    await connect().auth.signInWithOtp({ email, options: { emailRedirectTo } })
    return linkIn(await mailTo(email, 'sign-in code'))
  }
  await signIn(page, reader)
  await page.goto(await linkOf(sender.email))
  const question = page.getByRole('alertdialog', { name: `Sign in as ${sender.email}?` })
  await expect(question).toContainText(`You are signed in as ${reader.email}`)
  // The hash has to be empty once the question is shown, so that the session isn't carried along
  // by a copied address or a reload.
  expect(new URL(page.url()).hash).toBe('')
  await expectAccessible(page)
  await question.getByRole('button', { name: 'Stay signed in' }).click()
  // A fresh load shows whose session was kept: declining leaves the reader's untouched.
  await page.goto('/dashboard')
  await expect(page.getByRole('button', { name: /^Reader/ })).toBeVisible()

  const colleague = await openStore('Colleague')
  await page.goto(await linkOf(colleague.email))
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign in' }).click()
  await expect(page.getByRole('alertdialog')).toBeHidden()
  await page.goto('/dashboard')
  await expect(page.getByRole('button', { name: /^Colleague/ })).toBeVisible()

  const shopper = await openStore()
  // Here both the link and the place it leads to are on the shop's host, where the same question
  // has to be asked. The greeting falls back on the part of the address before the @.
  await page.goto(onHost('shop', await linkOf(shopper.email, onHost('shop', '/account'))))
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign in' }).click()
  await expect(page.getByRole('heading', { name: `Hello, ${shopper.email.split('@')[0]}` })).toBeVisible()
})

test('an approved supplier opens a wholesale store by the mailed link', async ({ page }) => {
  const email = address()
  const application = await connect(keys().service)
    .from('b2b_supplier_applications')
    .insert({ business_name: 'Grace Mills', applicant_email: email })
    .select('id')
    .single()
  const operator = connect()
  await operator.auth.signInWithPassword({ email: 'operator@demo.test', password: 'try-it-out' })
  // A step that fails stops the test here and not later, while waiting for a mail that never
  // comes.
  const call = async (name: string, body: object) => {
    const { error } = await operator.functions.invoke(name, { body })
    expect(error).toBeNull()
  }
  // The operator's password alone isn't all: a code is mailed and has to be handed back before the
  // approval. The approval then sends the supplier the link.
  await call('super-admin-otp', { action: 'send', email: 'operator@demo.test' })
  const code = (await mailTo('operator@demo.test', 'sign-in code')).text?.match(/\b\d{6}\b/)?.[0]
  await call('super-admin-otp', { action: 'verify', email: 'operator@demo.test', code })
  await call('b2b-supplier-onboarding', { action: 'approve', application_id: application.data?.id })

  const link = linkIn(await mailTo(email))
  // The first check of the invite gets no answer, and the page must offer another try and not call
  // the link invalid.
  await page.route('**/rpc/validate_supplier_invite', (route) => route.abort(), { times: 1 })
  await page.goto(link)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByText('Welcome, Grace Mills.')).toBeVisible()
  await expect(page.getByLabel('Work email')).toHaveValue(email)
  await expectAccessible(page)
  // Sent while the form is still incomplete, to see that the message is tied to its field and
  // would be read out with it.
  await page.getByRole('button', { name: 'Create my wholesale store' }).click()
  await expect(page.getByLabel('What kind of business are you?')).toHaveAccessibleDescription(
    'Please tell us what kind of business you are',
  )
  await page.getByLabel('Your name').fill('Grace')
  await page.getByLabel('Store name').fill('Grace Mills')
  await page.getByLabel('What kind of business are you?').selectOption('manufacturer')
  await page.getByLabel('Country').selectOption('Kenya')
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.getByLabel('Confirm password').fill(PASSWORD)
  await page.getByRole('button', { name: 'Create my wholesale store' }).click()
  await expect(page).toHaveURL(/\/app\/dashboard$/)

  // The store exists now, so the link must not set up a second one.
  await page.goto(link)
  await expect(page.getByText('This invite has already been used to set up a store.')).toBeVisible()
  await expectAccessible(page)
})

test('the last link of a mail ends its kind, and a broken one says so', async ({ page }) => {
  // The link comes from the backend's own function with default settings and the keys of the test
  // set-up, so no mail has to be sent for it.
  const backend = { settings: readSettings({}), keys: keys() }
  const link = new URL(await unsubscribeLink(backend, address(), 'onboarding'))
  await page.goto(link.pathname + link.search)
  await expect(page.getByRole('heading', { name: 'Unsubscribe from these emails?' })).toBeVisible()
  await expectAccessible(page)
  // Opening the link merely asks; the button is what ends the mails, and it can be undone on the
  // same page.
  await page.getByRole('button', { name: 'Unsubscribe' }).click()
  await expect(page.getByRole('status')).toContainText("You're unsubscribed")
  await page.getByRole('button', { name: 'Send me these emails again' }).click()
  await expect(page.getByRole('status')).toContainText("You're subscribed again")
  // Twenty characters are enough for the page to offer the button, and the refusal comes after
  // pressing it. With nineteen, in the first case below, the page says so at once. In the second
  // case the token is long enough, but the kind is one that the page doesn't know.
  await page.goto(`/unsubscribe?token=${'x'.repeat(20)}`)
  await page.getByRole('button', { name: 'Unsubscribe' }).click()
  await expect(page.getByRole('status')).toContainText('The link may have expired')
  for (const [query, text] of [
    [`token=${'x'.repeat(19)}`, 'This unsubscribe link is invalid or incomplete.'],
    [`kind=news&token=${'x'.repeat(20)}`, 'This unsubscribe link is not recognized.'],
  ]) {
    await page.goto(`/unsubscribe?${query}`)
    await expect(page.getByRole('status')).toContainText(text ?? '')
  }
})
