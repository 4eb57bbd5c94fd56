/*
 * Sends one notice to merchants through the whole confirmation, twice in a row, with the answer to
 * the first attempt lost on the way. The helper inside the test confirms, requests a mailed code
 * and enters it, and remembers that code for the next round. At the end a single row and the
 * merchant's mail show that the notice went out.
 */
import { expect, mailTo, openStore, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { mailedCode, signInOperator } from '../support/operator.ts'

// Away from the main server, where the notice would become the newest mail of other tests' merchants.
test.use({ deploymentMode: 'supplier' })

test('a notice is sent after a confirmation and a mailed code, once even if an answer is lost', async ({
  page,
}) => {
  const store = await openStore()
  const { email } = await signInOperator(page, '/super/broadcasts', ['broadcasts'])
  await page.getByRole('button', { name: 'New message' }).click()
  await page.getByLabel('Subject').fill('Closed on Sunday')
  await page.getByRole('textbox', { name: 'Message', exact: true }).fill('From **02:00**.')
  await expect(page.getByText(/^This reaches \d+ recipients/)).toBeVisible()
  let used = ''
  const send = async () => {
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Send' }).click()
    await page.getByRole('button', { name: 'Send code' }).click()
    // Operators are also mailed about the platform, at any time.
    const newestCode = () => mailedCode(email, 'Confirm a change')
    // The mailbox still holds the code of the previous round, so the second attempt waits until a
    // different one has arrived.
    await expect.poll(newestCode).not.toBe(used)
    used = await newestCode()
    await page.getByLabel('Enter the code from your email').fill(used)
    await page.getByRole('button', { name: 'Confirm' }).click()
  }
  // Set up before the first attempt, so that it is this attempt whose answer gets lost.
  await loseNextResponse(page, '**/rpc/broadcast_begin_send*')
  await send()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  await send()

  // A second row for the notice would make this locator ambiguous and fail the check.
  await expect(page.getByRole('row').filter({ hasText: 'Closed on Sunday' })).toContainText('sent')
  expect((await mailTo(store.email, 'Closed on Sunday')).html).toContain('<strong>02:00</strong>')
})
