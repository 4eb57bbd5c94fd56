/*
 * Takes one workflow through the settings page in a single session, from pausing it to deleting
 * it. The workflow and one past run are written to the database with the service key, so that both
 * tabs have something to show before anything has run. The steps build on one another, and the
 * empty list at the end counts on the store being new and holding just this workflow. A short
 * second test opens the same page as a developer and is refused the activity.
 */
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'

test('a workflow is paused, rescheduled, read about and deleted', async ({ page }) => {
  // Exact names keep 'Delete' from also matching 'Delete Search texts', which a strict locator
  // would refuse.
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const store = await openStore()
  const service = connect(keys().service)
  const workflow = { id: crypto.randomUUID(), store_id: store.id }
  await service
    .from('automation_workflows')
    .insert({
      ...workflow,
      name: 'Search texts',
      template_key: 'seo_sweep',
      last_evaluated_at: new Date().toISOString(),
    })
    .throwOnError()
  await service
    .from('automation_workflow_runs')
    .insert({ store_id: store.id, workflow_id: workflow.id, outcome: 'acted', basis: { units_sold: 9 } })
    .throwOnError()
  await signIn(page, store, '/settings/workflows')

  await button('Pause Search texts').click()
  await expect(page.getByText('Paused by you')).toBeVisible()
  await expectAccessible(page)
  await button('Edit Search texts').click()
  await page.getByLabel('How often it runs', { exact: true }).selectOption('Custom…')
  // 24 is below the lower bound of 336 hours and is turned down; 504 is within it and is 3 × 168
  // hours, which the list words as three weeks.
  await page.getByLabel('Run every, in hours').fill('24')
  await expect(page.getByText('Enter a whole number of hours between 336 and 2160.')).toBeVisible()
  await page.getByLabel('Run every, in hours').fill('504')
  await button('Save changes').click()
  await expect(page.getByText('Every 3 weeks', { exact: true })).toBeVisible()

  await page.getByRole('tab', { name: 'Activity' }).click()
  await expect(page.getByText('units sold: 9')).toBeVisible()
  await page.getByRole('tab', { name: 'Settings' }).click()
  await page.getByLabel('How many workflows this store can have').selectOption('50')
  await button('Save').click()
  await expect(page.getByText('The limit is 50, set by you.')).toBeVisible()
  const days = page.getByLabel('How long to keep the record of what ran')
  await days.selectOption('A year')
  // The waiter is set up before the click that raises the dialog. Dismissing means staying, so the
  // unsaved choice of a year must still be there as 365.
  const question = page.waitForEvent('dialog').then((dialog) => dialog.dismiss())
  await page.getByRole('tab', { name: 'Activity' }).click()
  await question
  await expect(days).toHaveValue('365')
  await button('Save').click()
  await expect(button('Save')).toBeDisabled()

  await page.getByRole('tab', { name: 'Configuration' }).click()
  await button('Delete Search texts').click()
  await button('Delete').click()
  await expect(page.getByText('No workflows yet')).toBeVisible()
})

test('who may not see what workflows did is told so', async ({ page }) => {
  await signIn(page, 'developer', '/settings/workflows')
  await page.getByRole('tab', { name: 'Activity' }).click()
  await expect(page.getByText('Your role does not include this activity')).toBeVisible()
})
