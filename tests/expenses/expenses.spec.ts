/*
 * Drives the expenses pages in a browser, from single entries to category budgets, recurring
 * templates with approval and the metrics chart. The steps of a test build on each other: the
 * expense saved first is the one later edited, deleted, restored and filtered. Changes from
 * elsewhere go through a database client while the page still holds older values, which shows
 * whose value survives a save.
 */
import type { Page } from '@playwright/test'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'

/**
 * `exact` keeps "Delete" from also matching "Delete expense"; a click that finds two elements is
 * refused.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/** In the zone that stores start with. */
const daysAgo = (days: number) =>
  new Date(Date.now() - days * 86_400_000).toLocaleDateString('sv', { timeZone: 'America/New_York' })

test('an expense is entered, paid, edited, deleted and restored', async ({ page }) => {
  const store = await openStore()
  // Somewhere it is always another day than in UTC.
  const timezone = new Date().getUTCHours() < 11 ? 'Etc/GMT+12' : 'Pacific/Kiritimati'
  // Etc/GMT+12 is twelve hours behind UTC despite its sign, Kiritimati fourteen ahead. At 05:00
  // UTC the first still has the day before; at 15:00 UTC the second already has the next day. A
  // form that filled in the UTC date would thus fail at any hour.
  await connect(keys().service).from('stores').update({ timezone }).eq('id', store.id).throwOnError()
  await signIn(page, store, '/expenses')
  await expect(page.getByText('No expenses yet')).toBeVisible()
  await button(page, 'Add Expense').click()
  const form = page.getByRole('dialog')
  await expect(form.getByRole('textbox', { name: 'Date', exact: true })).toHaveValue(
    new Date().toLocaleDateString('sv', { timeZone: timezone }),
  )
  await form.getByRole('button', { name: 'Add Expense' }).click()
  await expect(form.getByText('Category is required')).toBeVisible()
  await expect(form.getByText('Amount is required')).toBeVisible()

  await button(page, 'New category').click()
  // Escape may close only the name field: the next steps need the "New category" button back and
  // the dialog still open.
  await form.getByPlaceholder('New category name').press('Escape')
  await button(page, 'New category').click()
  await form.getByPlaceholder('New category name').fill('Travel abroad')
  await form.getByPlaceholder('New category name').press('Enter')
  await expect(button(page, 'New category')).toBeVisible()
  await form.getByLabel('Description').fill('Trade fair')
  await form.getByLabel('Amount').fill('120')
  await form.getByLabel('Receipt URL').fill('javascript:alert(1)')
  await expectAccessible(page)
  await form.getByRole('button', { name: 'Add Expense' }).click()

  const row = page.getByRole('row', { name: /Travel abroad.*Trade fair/ })
  await row.getByRole('button', { name: 'mark as paid' }).click()
  await expect(page.getByRole('alertdialog')).toContainText('as paid today')
  await button(page, 'Mark as paid').click()
  await expect(row.getByText('paid', { exact: true })).toBeVisible()
  // A count of 0 would also pass on a row that is not there yet, so the paid row is awaited first.
  // The form took the `javascript:` address, but it must not become a link.
  await expect(row.getByRole('link')).toHaveCount(0)
  await button(page, 'Edit expense').click()
  await expect(form.getByLabel('Status')).toBeDisabled()
  await form.getByLabel('Amount').fill('99.50')
  // The form now holds 99.50 while the store gets 110. Saving has to ask about the amount, and
  // "Save mine" lets 99.50 win.
  await store.client.from('expenses').update({ amount: 110 }).eq('store_id', store.id).throwOnError()
  await button(page, 'Update Expense').click()
  await expect(page.getByRole('alertdialog')).toContainText('Amount')
  await button(page, 'Save mine').click()
  await expect(row).toContainText('99.50')

  await page.getByLabel('Date range').selectOption('year')
  await button(page, 'Delete expense').click()
  await button(page, 'Delete').click()
  await expect(row).toBeHidden()
  const view = page.getByLabel('Show active or deleted records')
  await view.selectOption('deleted')
  await expect(row).toBeVisible()
  await page.reload()
  // Nothing selects the deleted view again after the reload, so it has to be remembered, like the
  // "year" range checked below.
  await button(page, 'Restore').click()
  await expect(page.getByText('Nothing deleted')).toBeVisible()
  await view.selectOption('active')
  await expect(page.getByLabel('Date range')).toHaveValue('year')
  await expect(row).toBeVisible()

  await button(page, 'More Filters').click()
  // One day back would not do: at 09:00 UTC the expense bears yesterday's date, which is yesterday
  // in New York too, so the filter could still include it.
  await form.getByRole('textbox', { name: 'To', exact: true }).fill(daysAgo(2))
  await button(page, 'Apply').click()
  await expect(page.getByText('No expenses found')).toBeVisible()

  await page.getByRole('tab', { name: 'Categories' }).click()
  await page.getByRole('button', { name: /^Adjust to .*99\.50/ }).click()
  await expect(page.getByText('Budget Exceeded')).toBeHidden()
  await expectAccessible(page)

  // Paid without an answer, it can still be corrected.
  const { data } = await store.client.from('expenses').select('category_id, date').single().throwOnError()
  const taxi = { ...data, store_id: store.id, description: 'Taxi', amount: 30 }
  await store.client.from('expenses').insert(taxi).throwOnError()
  await page.goto('/expenses')
  const unanswered = page.getByRole('row', { name: /Taxi/ })
  await unanswered.getByRole('button', { name: 'Edit expense' }).click()
  await form.getByLabel('Status').selectOption('paid')
  // Set up before the click, so that this save is the one left without an answer. The next save,
  // with 35 for 30, must be accepted even if the first went through.
  await loseNextResponse(page, '**/expenses*')
  await button(page, 'Update Expense').click()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  await form.getByLabel('Amount').fill('35')
  await button(page, 'Update Expense').click()
  await expect(unanswered).toContainText(/35\.00.*paid/i)
})

test('renaming a category keeps the budget set in another window', async ({ page }) => {
  const store = await openStore()
  const name = 'Courses'
  const { data } = await store.client
    .from('expense_categories')
    .insert({ store_id: store.id, name, budget: 100 })
    .select('id')
    .single()
    .throwOnError()
  await signIn(page, store, '/expenses?tab=categories')
  const card = page.getByRole('listitem').filter({ hasText: name })
  await card.getByRole('button', { name: 'Edit category' }).click()
  // The form was opened with a budget of 100. If renaming sent every field back, that 100 would
  // replace the 250 expected below.
  await store.client.from('expense_categories').update({ budget: 250 }).eq('id', data.id).throwOnError()
  await page.getByLabel('Category Name').fill('Courses and books')
  await button(page, 'Save Changes').click()
  await expect(card).toContainText('Courses and books')
  await expect(card).toContainText('250.00')
})

test('a recurring expense waits for approval, and is then paid', async ({ page }) => {
  await signIn(page, await openStore(), '/expenses?tab=recurring')
  await button(page, 'New Recurring Expense').click()
  const form = page.getByRole('dialog')
  await form.getByLabel('Category').selectOption('Bank Fees & Charges')
  await expect(form.getByText('What you pay back of a loan')).toBeVisible()
  await form.getByLabel('Template Name').fill('Cleaning')
  await form.getByLabel('Amount').fill('800')
  await form.getByLabel('Frequency').selectOption('weekly')
  // Weekly from seven days ago makes an occurrence fall today: a start on the 1st is due again on
  // the 8th.
  await form.getByLabel('Start Date').fill(daysAgo(7))
  await form.getByLabel('Enable approval settings').click()
  await form.getByLabel('Require manual approval').check()
  await button(page, 'Create Template').click()
  await expect(page.getByText('Due Today')).toBeVisible()

  await button(page, 'Process Due Expenses').click()
  await page.getByRole('tab', { name: 'Calendar' }).click()
  await expect(page.getByText('8 upcoming')).toBeVisible()
  await expectAccessible(page)
  await page.getByRole('tab', { name: 'Pending Approvals (1)' }).click()
  await button(page, 'Approve').click()
  await expect(page.getByText('No pending approvals')).toBeVisible()

  await page.getByRole('tab', { name: 'Templates' }).click()
  // The expense is approved by now, so dropping what still waits must leave it in the list as
  // paid.
  await button(page, 'Delete template').click()
  await expect(page.getByText('wait for approval are dropped')).toBeVisible()
  await button(page, 'Delete').click()
  await page.getByRole('tab', { name: 'Expenses' }).click()
  await expect(
    page.getByRole('row', { name: /Cleaning - Auto-generated.*Approved by: .*paid/ }),
  ).toBeVisible()

  // `toBeInViewport` does not scroll, so the window is made tall as well as narrow.
  await page.setViewportSize({ width: 390, height: 1200 })
  // Not `toBeVisible`, which a line that is cut off passes.
  await expect(page.getByText('Notes: Auto-generated recurring expense')).toBeInViewport()
})

test('long category names are readable beside their bars', async ({ page }) => {
  await signIn(page, 'owner', '/expenses?tab=metrics')
  const chart = page.locator('svg', { hasText: 'Marketing' }).first()
  const name = chart.locator('text', { hasText: 'Marketing' })
  await expect(name).toBeVisible()
  // `boundingBox` gives null for a hidden element, hence the wait before it. A missing box fails
  // the check too, as no number is at least NaN. With the chart starting at 40, a name starting at
  // 25 is cut off and fails.
  const [text, frame] = [await name.boundingBox(), await chart.boundingBox()]
  expect(text?.x).toBeGreaterThanOrEqual(frame?.x ?? Number.NaN)
})
