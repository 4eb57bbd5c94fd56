/*
 * Runs the accounting pages in a browser, with a store opened for the test, and checks that
 * figures, notices and exports agree with what was sold or entered. Sales and expenses are written
 * straight to the database, while journal entries are posted by calls to create_journal_entry that
 * leave the browser. That is why a test can refuse, hold or lose a posting by working on the
 * page's requests, and why it has to set this up before the page makes the call. Results are then
 * read from the screen, the downloaded files or the database.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import {
  connect,
  expect,
  expectAccessible,
  type FreshStore,
  keys,
  openStore,
  signIn,
  test,
} from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { expectBooks, receiptText } from '../support/shop.ts'

/**
 * Keyed by account code, with debits positive and credits negative, so the lines must sum to zero:
 * 97.2 + 10 - 100 - 7.2 = 0. They follow from the amounts in sell(), and the totals spelled out in
 * the tests follow from both.
 */
const SALE_LINES = { 1001: 97.2, 4003: 10, 4001: -100, 2101: -7.2 }

/** Goods of 100, less a discount of 10, plus 8% tax; not posted yet. */
async function sell(store: FreshStore, retries = 0): Promise<string> {
  // The amounts are worked out by hand and must stay consistent: 100 - 10 = 90, 8% of 90 is 7.2,
  // and together they make 97.2. A refused insert throws here instead of letting the test wait for
  // a sale that does not exist.
  const { data } = await connect(keys().service)
    .from('sales')
    .insert({
      store_id: store.id,
      total: 97.2,
      subtotal_before_tax: 100,
      discount_total: 10,
      tax_amount: 7.2,
      payment_method: 'cash',
      accounting_retry_count: retries,
    })
    .select('id')
    .single()
    .throwOnError()
  return data.id
}

const openTab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).click()
/**
 * Without the exact match, "Delete" would also find the "Delete Account" buttons in the rows, and
 * the click would fail for having several targets.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const row = (page: Page, text: string) => page.getByRole('row').filter({ hasText: text })

async function exported(page: Page) {
  // Waiting starts before the click, because a download that begins earlier would be missed. The
  // CSV is awaited in full before the wait for the PDF starts, so the two cannot be mixed up.
  const csv = page.waitForEvent('download')
  await press(page, 'Export CSV')
  const path = await (await csv).path()
  const pdf = page.waitForEvent('download')
  await press(page, 'Download PDF')
  return { csv: readFileSync(path, 'utf8'), pdf: await receiptText(pdf) }
}

test('a sale and a manual entry agree in every book and in its exports', async ({ page }) => {
  const store = await openStore()
  const sale = await sell(store)
  await signIn(page, store, '/accounting?tab=journal-entries')

  // Until the sale is posted, the journal is empty and its first step stands in for the button.
  const newEntry = page.getByRole('button', { name: /^(New Journal Entry|Write your first entry)$/ })
  await newEntry.click()
  await page.getByPlaceholder('Describe the journal entry...').fill('=Rent "May"')
  const line = (number: number) => page.getByRole('group', { name: `Line ${number}` })
  await line(1).getByLabel('Account').selectOption({ label: '6001 - Rent Expense' })
  await line(1).getByLabel('Credit').fill('30')
  await line(1).getByLabel('Debit').fill('30')
  // One line with 30 on both sides would be even in its totals, yet it is no entry. The button has
  // to stay disabled until the second line brings the counterpart.
  await expect(page.getByRole('button', { name: 'Create Entry' })).toBeDisabled()
  await line(2).getByLabel('Credit').fill('30')
  await press(page, 'Create Entry')
  await expect(page.getByText('At least 2 journal entry lines are required')).toBeVisible()
  await press(page, 'Cancel')
  await newEntry.click()
  // The second line had an amount but no account, so it did not count as a line. Nothing but the
  // account is filled in after reopening, so the entry can be posted only if Cancel kept the
  // description and the amounts.
  await line(2).getByLabel('Account').selectOption({ label: '1001 - Cash on Hand' })
  await expectAccessible(page)
  // The sale has to be in the books before the manual entry goes in, because the running balances
  // below depend on that order: 97.20 after the sale, then 97.20 - 30.00 = 67.20.
  await expectBooks(store, sale, SALE_LINES)
  await press(page, 'Create Entry')
  await expect(row(page, 'MANUAL')).toContainText('30.00')
  // An entry shows the sum of its debits, here 97.20 in cash plus the discount of 10.00, not the
  // total that the customer paid.
  await expect(row(page, 'SALE')).toContainText('107.20')
  await page.getByLabel('Search journal entries').fill(sale.slice(0, 8))
  await expect(row(page, 'MANUAL')).toBeHidden()
  await row(page, 'SALE').getByRole('button', { name: 'View Entry Details' }).click()
  const lines = page.getByRole('dialog').getByRole('row')
  await expect(lines.filter({ hasText: 'Sales revenue' })).toContainText('100.00')
  await expectAccessible(page)
  await page.keyboard.press('Escape')

  await openTab(page, 'General Ledger')
  await page.getByLabel('Account', { exact: true }).selectOption({ label: '1001 - Cash on Hand' })
  await press(page, 'Apply Filter')
  // A list of patterns fixes both the number of rows and their order: the heading, then the newest
  // entry first.
  await expect(page.getByRole('row')).toHaveText([
    /Running Balance/,
    /MANUAL.*30\.00.*67\.20/,
    /SALE.*97\.20.*97\.20/,
  ])
  const ledger = await exported(page)
  // The description begins with an equals sign, which a spreadsheet would run as a formula, so the
  // export puts an apostrophe before it. Quotes inside the field are doubled, and amounts lose
  // their trailing zeros, unlike in the PDF.
  expect(ledger.csv).toContain(`"MANUAL","","'=Rent ""May""","1001","Cash on Hand","","30","67.2"\n`)
  expect(ledger.pdf).toMatch(/Account: 1001 Cash on Hand.*30\.00.*67\.20.*97\.20/)

  await openTab(page, 'Trial Balance')
  await expect(row(page, 'REVENUE Total')).toHaveText(/10\.00.*100\.00/)
  await expect(page.getByText('Balanced', { exact: true })).toBeVisible()
  await expectAccessible(page)
  const trial = await exported(page)
  // Cash 67.2, rent 30 and discount 10 make 107.2 in debits; revenue 100 and tax 7.2 make the same
  // in credits. The pattern ends at the end of the text, so the grand total must be the last line.
  expect(trial.csv).toMatch(/"GRAND TOTAL","","107\.2","107\.2"$/)
  expect(trial.pdf).toMatch(/Status: Balanced.*GRAND TOTAL\D+107\.20\D+107\.20/)

  await openTab(page, 'Financial Reports')
  // Net income is 100 - 10 - 30 = 60, and the tax of 7.2 owed on top of it gives the 67.2 on both
  // sides of the balance sheet. The screen and the PDF share one label while the CSV may use
  // another, hence the two columns.
  for (const [statement, label, csvLabel, amount] of [
    ['Income Statement', 'NET INCOME', 'NET INCOME', 60],
    ['Balance Sheet', 'Total Liabilities & Equity', 'Total Assets', 67.2],
    ['Cash Flow Statement', 'Cash at End of Period', 'Ending Cash Balance', 67.2],
  ] as const) {
    await openTab(page, statement)
    await expect(page.getByText(label).last()).toContainText(amount.toFixed(2))
    const { csv, pdf } = await exported(page)
    expect(csv).toContain(`"${csvLabel}","${amount}"\n`)
    expect(pdf).toMatch(new RegExp(`${label}\\D+${amount.toFixed(2)}`))
  }
  await expectAccessible(page)

  await openTab(page, 'Chart of Accounts')
  // The manual entry above was booked on this account, so the deletion is offered but has to be
  // refused after it is confirmed.
  await row(page, 'Rent Expense').getByRole('button', { name: 'Delete Account' }).click()
  await press(page, 'Delete')
  await expect(page.getByText(/use this account\. Edit it/).first()).toBeVisible()
})

test('the ledger tells the day of an entry from that of its posting', async ({ page }) => {
  const store = await openStore()
  // The expense is dated well before the day on which the test runs and posts it, so the two dates
  // cannot coincide and the row has to show both.
  await store.client
    .from('expenses')
    .insert({ store_id: store.id, amount: 30, date: '2025-12-31', status: 'paid' })
    .throwOnError()
  await signIn(page, store, '/accounting?tab=general-ledger')
  await expect(row(page, 'Miscellaneous Expense')).toContainText(/Dec 31, 2025\s*Posted/)
})

test('an entry corrected after a lost answer is not posted twice unasked', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/accounting?tab=journal-entries')
  await press(page, 'Write your first entry')
  await page.getByPlaceholder('Describe the journal entry...').fill('Rent')
  const enter = async (amount: string) => {
    for (const [at, side] of ['Debit', 'Credit'].entries())
      await page
        .getByRole('group', { name: `Line ${at + 1}` })
        .getByLabel(side)
        .fill(amount)
    await press(page, 'Create Entry')
  }
  // The first option is passed over, and the two lines get different accounts. They are chosen
  // once, outside enter(), so the second attempt relies on the form still holding them.
  for (const at of [1, 2])
    await page
      .getByRole('group', { name: `Line ${at}` })
      .getByLabel('Account')
      .selectOption({ index: at })
  await loseNextResponse(page, '**/rpc/create_journal_entry')
  await enter('30')
  await expect(page.getByText('No answer from the server')).toBeVisible()
  // The first attempt reached the books although its answer was lost. Sending the corrected amount
  // must therefore bring a question and not a second entry, which is why the database still holds
  // a single debit of 30 and none of 300.
  await enter('300')
  await expect(page.getByText('The books already have this entry')).toBeVisible()
  const { data } = await store.client.from('journal_entries').select('total_debit').throwOnError()
  expect(data).toEqual([{ total_debit: 30 }])
})

test('a failed posting shows on the queue and is retried there', async ({ page }) => {
  test.slow()
  const store = await openStore()
  const posting = '**/rpc/create_journal_entry'
  await page.route(posting, (route) =>
    route.fulfill({ status: 400, json: { code: 'P0001', message: 'The ledger is locked.' } }),
  )
  // With nine attempts already counted, a single refusal by the route above brings the sale to
  // 10/10 and to the failed status, without waiting through all the earlier retries.
  const sale = await sell(store, 9)
  await signIn(page, store, '/accounting')
  const status = async () =>
    (await store.client.from('sales').select('accounting_status').eq('id', sale).single()).data
      ?.accounting_status
  await expect.poll(status, { timeout: 60_000 }).toBe('failed')

  await openTab(page, 'Trial Balance')
  const notice = page.getByText('1 transaction did not reach the ledger')
  await expect(notice).toBeVisible()
  await press(page, 'Review')
  await expect(row(page, sale.slice(0, 8))).toHaveText(/failed.*10\/10.*The ledger is locked/)
  await expectAccessible(page)
  // The refusal must be lifted before Retry is pressed. The notice is still expected on the
  // reports page after this, since the failed sale has not been retried yet.
  await page.unroute(posting)

  await page.goto('/reports?tab=profit')
  await expect(notice).toBeVisible()
  await expectAccessible(page)
  await page.getByRole('link', { name: 'Review' }).click()
  await press(page, 'Retry')
  await expect(page.getByText('1 transaction failed accounting processing')).toBeHidden()
  await expectBooks(store, sale, SALE_LINES)
  await expect.poll(status).toBe('complete')
  await page.getByLabel('Status', { exact: true }).selectOption('Synced')
  await expect(row(page, sale.slice(0, 8))).toContainText('✓ Synced')
})

test('the books say what is not posted yet, and take it in when refreshed', async ({ page }) => {
  // What a busy server refuses is posted again after a minute.
  test.slow()
  const store = await openStore()
  await sell(store)
  const release = await holdRequests(page, '**/rpc/create_journal_entry')
  await signIn(page, store, '/accounting?tab=financial-reports')
  const notice = page.getByText('1 transaction is not in the ledger yet')
  await expect(notice).toBeVisible()
  await expect(row(page, 'Total Revenue')).toContainText('0.00')
  await expectAccessible(page)
  for (const tab of ['Financial Reports', 'Trial Balance', 'General Ledger']) {
    await openTab(page, tab)
    const { csv, pdf } = await exported(page)
    for (const text of [csv, pdf]) expect(text).toContain('Not in these figures yet: 1 transaction')
  }
  await openTab(page, 'Financial Reports')
  // The exports had to be taken while the posting was held, as the remark about missing figures
  // would be gone afterwards.
  release()
  // The whole block is repeated until it passes. The short timeouts make a round with old figures
  // fail quickly, so that Refresh is pressed again instead of waiting on a page that may not
  // change. Revenue ends at 100 - 10 = 90, without the tax.
  await expect(async () => {
    await press(page, 'Refresh')
    await expect(notice).toBeHidden({ timeout: 1000 })
    // The figures may have been read just before the sale was posted, and the notice just after.
    await expect(row(page, 'Total Revenue')).toContainText('90.00', { timeout: 1000 })
  }).toPass()
})

test('an account is created, edited and deleted', async ({ page }) => {
  await signIn(page, await openStore(), '/accounting')
  await press(page, 'Add Account')
  await page.getByLabel('Account Code').fill('1001')
  await page.getByLabel('Account Name').fill('Safe')
  // Whose books begin in the middle of a year would miss half of it in every income statement.
  await page.getByLabel('Account Type').selectOption('SALES_REVENUE')
  await expect(page.getByText('no income statement counts it')).toBeVisible()
  await page.getByLabel('Account Type').selectOption('CASH_BANK')
  await expect(page.getByText('no income statement counts it')).toBeHidden()
  await press(page, 'Create Account')
  await expect(page.getByText('Failed to save account')).toBeVisible()
  // Code 1001 already belongs to Cash on Hand, so saving failed. The form must stay open with the
  // name and type kept, because only the code is replaced here.
  await page.getByLabel('Account Code').fill('1009')
  await press(page, 'Create Account')

  await row(page, 'Safe').getByRole('button', { name: 'Edit Account' }).click()
  await page.getByLabel('Opening Balance').fill('250')
  await press(page, 'Update Account')
  await expect(row(page, 'Safe')).toContainText('250.00')
  // This test posts nothing to Cash on Hand, yet the account has no delete button at all. Rent
  // Expense in the first test differs: it has the button, and the refusal comes later.
  await expect(row(page, 'Cash on Hand').getByRole('button', { name: 'Delete Account' })).toHaveCount(0)
  await row(page, 'Safe').getByRole('button', { name: 'Delete Account' }).click()
  await press(page, 'Delete')
  await expect(page.getByText('Account deleted successfully')).toBeVisible()
  await expect(row(page, 'Safe')).toHaveCount(0)
})

test('on a phone, a link to the last tab brings that tab into view', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 800 })
  await signIn(page, await openStore(), '/accounting?tab=transactions')
  await expect(page.getByRole('tab', { name: 'Sync' })).toBeInViewport({ ratio: 0.9 })
})

test('on a phone, a long account name leaves the amount beside it in view', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 800 })
  const store = await openStore()
  await connect(keys().service)
    .from('chart_of_accounts')
    .update({ account_name: 'Betriebsunterbrechungsversicherungsleistungen' })
    .match({ store_id: store.id, account_code: '4001' })
    .throwOnError()
  await signIn(page, store, '/accounting?tab=financial-reports')
  // A locator must match a single element when it is acted on, so this holds as long as the amount
  // is the only cell in the row and the account name has another role.
  const amount = row(page, 'Betriebsunterbrechung').getByRole('cell')
  await amount.scrollIntoViewIfNeeded()
  await expect(amount).toBeInViewport({ ratio: 1 })
})
