/*
 * Walks an agency through its care for merchants in a real browser, from sign-in to the mail that
 * comes out at the end. The first test plants two applications with the service key, takes one to
 * the operators and declines the other, then reads the results in the operators' console and in
 * the applicant's mailbox. The second sets up a standing rule and then an email sequence. Within a
 * test the steps build on one another: a paper must be attached before it can be downloaded, and a
 * decline written before its message can be edited.
 */
import { readFile } from 'node:fs/promises'
import { signInAgency } from '../support/agency.ts'
import { connect, expect, expectAccessible, keys, mailTo, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'

test('an agency completes and forwards one applicant, and declines and tells another', async ({
  page,
  browser,
}) => {
  const agency = await signInAgency(page)
  // The agency's slug is part of the address, which ties it to this agency. The operator's search
  // and the mail lookup at the end both go by it.
  const email = `applicant-${agency.slug}@e2e.test`
  // Both applications share one applicant and start at agency_review, so the browser steps can
  // pick them up there. throwOnError makes a refused insert fail here and not as a missing table
  // cell later.
  await connect(keys().service)
    .from('b2b_supplier_applications')
    .insert(
      ['Mills', 'Tannery'].map((business_name) => ({
        agency_id: agency.id,
        business_name,
        applicant_email: email,
        status: 'agency_review' as const,
      })),
    )
    .throwOnError()
  await page.getByRole('link', { name: 'Wholesale' }).click()

  await page.getByRole('cell', { name: 'Mills' }).click()
  for (const label of ['Registered business name', 'Registration number', 'Business address'])
    await page.getByLabel(label).fill('Given')
  // This first press does not forward anything yet: it brings up the papers that are still needed.
  // The same button is pressed again once they are attached.
  await page.getByRole('button', { name: 'Send to Merovant' }).click()
  await expect(
    page.getByText('Certificate of registration, Owner or director ID', { exact: true }),
  ).toBeVisible()
  // all() does not wait, so the check above must have seen the list of papers first. Its locators
  // go by position, which means that a button has to keep its place after its paper is attached.
  for (const [at, button] of (await page.getByRole('button', { name: /^Attach/ }).all()).entries()) {
    // The wait starts before the click, because a chooser that opened before anyone listened would
    // be missed. The download further down follows the same order.
    const chooser = page.waitForEvent('filechooser')
    await button.click()
    await (await chooser).setFiles({
      name: `paper-${at}.pdf`,
      mimeType: 'application/pdf',
      buffer: Buffer.from('%PDF-1.4'),
    })
    // The first file has index 0 and brings the count to 4, so three marks stand before any
    // upload, as many as the fields filled above. The second brings it to 5. Waiting here also
    // keeps one upload from running into the next.
    await expect(page.getByRole('img', { name: 'Provided' })).toHaveCount(4 + at)
  }
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Send to Merovant' }).click()
  await expect(page.getByText('Sent to Merovant', { exact: true })).toBeVisible()

  // A page from the browser itself gets its own context, so the operator's sign-in leaves the
  // agency's session in the first page alone.
  const operator = await browser.newPage()
  await signInOperator(operator, '/super/supplier-applications')
  await operator.getByLabel('Status').selectOption('Forwarded by an agency')
  await operator.getByRole('searchbox').fill(email)
  const download = operator.waitForEvent('download')
  // File names count from 0, so this is the second paper. Both have the same content, so the
  // comparison below proves that the bytes arrive whole, not which paper they belong to.
  await operator.getByRole('button', { name: 'paper-1.pdf' }).click()
  expect(await readFile(await (await download).path(), 'utf8')).toBe('%PDF-1.4')
  await operator.close()

  await page.getByRole('cell', { name: 'Tannery' }).click()
  await page.getByLabel('Your recommendation').fill('Not registered.')
  await page.getByRole('button', { name: 'Decline' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Decline' }).click()
  // The colleague's page shares the context and with it the sign-in. Both windows open the editor
  // before either saves, so the first one still holds the message as it was before the colleague's
  // change.
  const colleague = await page.context().newPage()
  await colleague.goto(page.url())
  for (const window of [page, colleague]) {
    await window.getByRole('tab', { name: 'Messages to send' }).click()
    await window.getByRole('button', { name: 'Edit and send' }).click()
  }
  const message = colleague.getByLabel('Message', { exact: true })
  await message.fill(`${await message.inputValue()}\n\nDo try again in May.`)
  await colleague.getByRole('button', { name: 'Save for later' }).click()
  // Waiting for the editor to close keeps the send below from overtaking the colleague's save.
  await expect(message).toBeHidden()
  await page.getByLabel('Subject').fill('Not this time')
  await page.getByRole('button', { name: 'Send to applicant' }).click()
  // The first window changed the subject alone, yet the mail must carry the colleague's sentence:
  // sending from a stale editor may not put the old text back. The s flag lets .* run across the
  // blank line between the two parts.
  expect((await mailTo(email, 'Not this time')).text).toMatch(/Not registered\..*try again in May/s)
})

test('an agency sets up a standing rule and a sequence of emails', async ({ page }) => {
  await signInAgency(page, '/agency/standing-rules')
  await page.getByRole('button', { name: 'Add a rule' }).first().click()
  await page.getByLabel('What should it do?').selectOption('Tag the best sellers')
  await page.getByLabel('How often').selectOption('Every day')
  // Changing the job after choosing an interval is deliberate: the row below must read "Every 2
  // weeks", so the earlier "Every day" may not carry over to the new job.
  await page.getByLabel('What should it do?').selectOption('Keep product pages searchable')
  await page.getByLabel('What should merchants').fill('Stay findable')
  await page.getByRole('button', { name: 'Add rule' }).click()
  await page.getByRole('button', { name: 'Stop giving this to new stores' }).click()
  await expect(page.getByRole('row', { name: 'Stay findable' })).toContainText(/Every 2 weeks.*Paused/)

  await page.getByRole('link', { name: 'Onboarding' }).click()
  await page.getByRole('button', { name: 'New workflow' }).click()
  await page.getByLabel('Name', { exact: true }).fill('Welcome')
  await page.getByRole('button', { name: 'Create workflow' }).click()
  for (const subject of ['Hello', 'Tips']) {
    await page.getByRole('button', { name: 'Add an email' }).click()
    await page.getByLabel('Subject').fill(subject)
    await page.getByLabel('Message', { exact: true }).fill('{{ Store_Name }} {{nickname}}')
    // The notice has to begin with {{nickname}}, so one that listed {{ Store_Name }} first would
    // fail, although that name is written with capitals and spaces. The email can be added despite
    // the notice.
    await expect(page.getByText(/^\{\{nickname\}\} is not available here/)).toBeVisible()
    await page.getByLabel('Send', { exact: true }).selectOption('After 2 weeks')
    await page.getByRole('button', { name: 'Add email' }).click()
  }
  await page.getByRole('row', { name: 'Tips' }).getByRole('button', { name: 'Move earlier' }).click()
  // Row 0 is the header. Both emails have the same delay, so it is the subject that proves the
  // move: Tips was added second and now stands first.
  await expect(page.getByRole('row').nth(1)).toContainText(/Tips.*After 2 weeks/)
  await expectAccessible(page)
})
