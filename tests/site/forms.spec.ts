/*
 * Fills in the two public forms, contact and agency application, as a visitor would, and then
 * reads the stored rows with the service key. Each form has its first submission cut off in the
 * browser, so the second must succeed with the values still in place. The agency form adds a code
 * sent by mail, which the test takes from the message itself.
 */
import { connect, expect, expectAccessible, keys, mailTo, test } from '../support/fixtures.ts'

test('a message is sent with the subject that its link locked, and survives a failure', async ({ page }) => {
  // The clock has to be installed before the page loads, so that timers the page sets can be run
  // forward later.
  await page.clock.install()
  await page.goto('/contact?type=dedicated-db')
  await expect(page.getByText('Dedicated infrastructure add-on')).toBeVisible()
  await expect(page.getByLabel('Subject')).toBeDisabled()
  await expect(page.getByLabel('Subject')).toHaveValue('dedicated-db')
  await page.getByLabel('Full name').fill('Ada Okafor')
  await page.getByLabel('Email address').fill('ada@okafor.dev')
  await page.getByLabel('Message').fill('Forty shops.')

  // Cuts off the first request alone; the next click goes through without anything being typed
  // again.
  await page.route('**/submit_contact_message', (route) => route.abort(), { times: 1 })
  await page.getByRole('button', { name: 'Send message' }).click()
  await expect(page.getByRole('main').getByRole('alert')).toBeVisible()
  await page.getByRole('button', { name: 'Send message' }).click()
  await expect(page.getByRole('heading', { name: 'Message sent' })).toBeFocused()

  const { data } = await connect(keys().service)
    .from('contact_submissions')
    .select()
    .eq('email', 'ada@okafor.dev')
  // An array of one also proves that a single row was stored, so the attempt that was cut off left
  // nothing behind.
  expect(data).toMatchObject([
    {
      subject: 'dedicated-db',
      inquiry_type: 'dedicated-db',
      message: 'Forty shops.',
      phone: '',
      source_url: page.url(),
    },
  ])

  await page.getByRole('contentinfo').getByRole('link', { name: 'FAQ' }).click()
  await expect(page.getByLabel('Search questions')).toBeVisible()
  // Sixteen seconds pass after the visitor has moved on. A timer left over from the contact page
  // would show here by changing the address.
  await page.clock.runFor(16_000)
  await expect(page).toHaveURL('/faq')
})

test('an agency applies under a verified address, and only so', async ({ page }) => {
  const email = 'lena@northlight.dev'
  // Calls the database function directly, past the form: the rule must hold there too, not just in
  // the disabled button.
  const direct = await connect().rpc('submit_agency_application', {
    p_applicant_name: 'Lena',
    p_applicant_email: email,
    p_business_name: 'Northlight',
  })
  expect(direct.error?.message).toBe('email_not_verified')

  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.goto('/agencies')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await expect(button('Submit application')).toBeDisabled()
  await button('Send code').click()
  await expect(page.getByText('A work email is required.')).toBeVisible()

  // The address is corrected while the first code is on its way.
  await page.route(
    '**/application-verify-email',
    async (route) => {
      // The request is held while the field changes, so the code goes to the old address and the
      // field shows the new one. The leading blank checks that the address is trimmed.
      await page.getByLabel('Work email').fill(` ${email}`)
      await route.continue()
    },
    { times: 1 },
  )
  await page.getByLabel('Work email').fill('lena@northlihgt.dev')
  await button('Send code').click()
  await mailTo('lena@northlihgt.dev')
  // Once the reply is in, a code can be requested again, but no field for it appears, because the
  // code sent belongs to an address that is no longer in the form.
  await expect(button('Send code')).toBeEnabled()
  await expect(page.getByLabel('Verification code')).toBeHidden()

  await button('Send code').click()
  const code = (await mailTo(email)).text?.match(/\b\d{6}\b/)?.[0] ?? ''
  // Picks a code that is surely wrong: 000000, unless that happens to be the real one, in which
  // case 000001.
  await page.getByLabel('Verification code').fill(code === '000000' ? '000001' : '000000')
  await button('Verify').click()
  await expect(page.getByText('That code isn’t right. Check it and try again.')).toBeVisible()
  await page.getByLabel('Verification code').fill(code)
  await button('Verify').click()
  // The address is locked once verified, so the application cannot go out under a different one.
  await expect(page.getByLabel('Work email')).toBeDisabled()

  await button('Submit application').click()
  await expect(page.getByText('Please tell us your name.')).toBeVisible()
  await page.getByLabel('Your name').fill(' Lena ')
  await page.getByLabel('Business / agency name').fill('Northlight')
  await page.getByLabel('Preferred platform address').fill('NorthLight')
  await page.getByLabel('How many clients to start').selectOption('5 – 20 clients')
  await page.route('**/submit_agency_application', (route) => route.abort(), { times: 1 })
  await button('Submit application').click()
  await expect(page.getByText('Check your connection and try again.')).toBeVisible()
  await button('Submit application').click()
  await expect(page.getByText(`We’ll review it and email ${email} if it’s a fit.`)).toBeVisible()

  const { data } = await connect(keys().service)
    .from('agency_applications')
    .select('applicant_name, desired_slug, phone, business_details')
    .eq('applicant_email', email)
  // The stored values are tidied: the blanks around the name are gone, the platform address is in
  // lower case, and the phone left blank is null.
  expect(data).toEqual([
    {
      applicant_name: 'Lena',
      desired_slug: 'northlight',
      phone: null,
      business_details: { client_count: '5 – 20 clients' },
    },
  ])
})

test('the contact page is accessible', async ({ page }) => {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  // "constructor" is no known subject, but every plain JavaScript object inherits a property of
  // that name. A bare lookup would find it, so the fallback to "general" is worth checking.
  await page.goto('/contact?type=constructor')
  await expect(page.getByLabel('Subject')).toHaveValue('general')
  await expectAccessible(page)
})
