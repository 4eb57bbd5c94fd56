/*
 * Takes a shopper through the application to sell, then compares the stored row with what was
 * typed. The onboarding template that supplies the form's questions is written to the database
 * first, through a client with the service key, and its random name picks it out in the form. The
 * `fields` array is used twice: for the first template and, with one more question, for the change
 * made while the form is open. The steps depend on their order, since the password and the mailed
 * code come before the business details.
 */
import { randomBytes } from 'node:crypto'
import type { Row } from '../../src/foundation/backend/records.ts'
import { connect, expect, expectAccessible, keys, mailTo, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'

test('a merchant applies to sell on the marketplace with the answers that are asked for', async ({
  page,
}) => {
  const service = connect(keys().service)
  const name = `Food ${randomBytes(3).toString('hex')}`
  // Two of the four questions are required, which decides the messages expected after the empty
  // submission.
  const fields: Row<'merchant_onboarding_templates'>['fields'] = [
    { key: 'tax', label: 'Tax number', type: 'text', required: true },
    { key: 'volume', label: 'Orders a month', type: 'number', required: false },
    { key: 'licence', label: 'Licence', type: 'file_url', required: true },
    { key: 'fresh', label: 'I sell fresh food', type: 'checkbox', required: false },
  ]
  const template = await service
    .from('merchant_onboarding_templates')
    .insert({ name, listing_required: true, fields })
    .select('id')
    .single()
    .throwOnError()
  await service
    .from('merchant_template_scopes')
    .insert({ template_id: template.data.id, scope: 'selectable' })

  // Somebody who signed up as a shopper, which takes no proof of the address.
  const password = 'Sunny-day-42'
  const shopper = { email: `ada-${randomBytes(3).toString('hex')}@e2e.co.ke`, password }
  await connect().auth.signUp({ ...shopper, options: { data: { name: 'Ada Owner' } } })
  await signIn(page, shopper, '/marketplace/apply')
  await expect(page.getByLabel('Business name')).toBeHidden()
  await expectAccessible(page)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Send code' }).click()
  // The code is taken from a line of the mail that holds six digits and nothing else. Without such
  // a line the field is filled with an empty string, so a missing code shows in a later step.
  await page
    .getByLabel('Verification Code')
    .fill((await mailTo(shopper.email)).text?.match(/^\d{6}$/m)?.[0] ?? '')
  await page.getByRole('button', { name: 'Verify & Continue' }).click()
  await page.getByLabel('Category').selectOption({ index: 1 })
  await page.getByLabel('Application type').selectOption(name)
  await expect(page.getByText("After approval you'll be asked to add your products")).toBeVisible()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Submit application' }).click()
  // A list makes the check strict about number and order: three alerts, and none for the optional
  // questions about orders and fresh food.
  await expect(page.getByRole('alert')).toHaveText([
    'Business name is required',
    'Tax number is required',
    'Licence is required',
  ])
  const business = `Ada ${name}`
  await page.getByLabel('Business name').fill(business)
  await page.getByLabel('Tax number').fill('P051')
  await page.getByLabel('Orders a month').fill('12')
  const file = { name: 'licence.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') }
  await page.locator('input[type=file]').setInputFiles(file)
  await expect(page.getByRole('link', { name: 'licence.pdf' })).toBeVisible()

  // Meanwhile an operator asks for more.
  await service
    .from('merchant_onboarding_templates')
    .update({ fields: [...fields, { key: 'owner', label: 'Owner', type: 'text', required: true }] })
    .eq('id', template.data.id)
    .throwOnError()
  // The form was opened with four questions, so it is this submission that brings up the fifth.
  // The tax number is checked afterwards because the new question must not cost the answers
  // already given.
  await page.getByRole('button', { name: 'Submit application' }).click()
  await expect(page.getByRole('alert')).toHaveText('"Owner" is required.')
  await page.getByLabel('Owner').fill('Ada')
  await expect(page.getByLabel('Tax number')).toHaveValue('P051')

  await loseNextResponse(page, '**/merchant_applications*')
  await page.getByRole('button', { name: 'Submit application' }).click()
  await expect(page.getByRole('alert')).toHaveText('Check your connection and try again.')
  await page.getByRole('button', { name: 'Submit application' }).click()
  await expect(page.getByRole('heading', { name: 'Application submitted' })).toBeVisible()

  // `single()` yields a row only if exactly one matches, so a second application stored by the
  // repeated submission would fail the comparison below.
  const { data } = await service
    .from('merchant_applications')
    .select('applicant_name, status, field_values')
    .eq('business_name', business)
    .single()
  // The typed text "12" has to arrive as the number 12, and the untouched checkbox as false
  // instead of being absent.
  expect(data).toEqual({
    applicant_name: 'Ada Owner',
    status: 'pending',
    field_values: {
      tax: 'P051',
      volume: 12,
      licence: expect.stringContaining('licence.pdf'),
      fresh: false,
      owner: 'Ada',
    },
  })
})
