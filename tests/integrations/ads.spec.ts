import { expect, expectAccessible, openStore, signIn, test } from '../support/fixtures.ts'

test('an advertising rule and its limits are saved, for their own platform', async ({ page }) => {
  await signIn(page, await openStore(), '/integrations?section=google-ads')
  const automations = page.getByRole('button', { name: 'Automations & Autonomous' })
  await automations.click()
  await page.getByRole('button', { name: 'Keep shopping coverage' }).click()
  await expect(page.getByRole('button', { name: 'On', exact: true })).toBeVisible()
  const cap = page.getByLabel('Max monthly spend (USD)')
  await cap.fill('300')
  const saved = page.waitForResponse((response) =>
    Boolean(response.request().postData()?.includes('save_autonomous')),
  )
  await cap.blur()
  await saved
  await page.reload()
  await automations.click()
  await expect(cap).toHaveValue(/^300/)
  await expectAccessible(page)
  await page.getByRole('tab', { name: 'Meta Ads' }).click()
  await expect(page.getByRole('button', { name: 'Connect Meta Ads' })).toBeVisible()
  await automations.click()
  await expect(cap).toHaveValue(/^0/)
})
