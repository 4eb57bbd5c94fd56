/*
 * Sends a save whose response gets lost, sends it again and checks that the database holds the
 * result once. `CASES` describes one form per entry and the loop below it turns each into a test:
 * prepare a store or another kind of account, fill in the form, submit it twice, count the rows.
 * Three tests after the loop follow single flows, where the page itself has to cope with the
 * missing answer or with a colleague's change in between.
 */
import { randomUUID } from 'node:crypto'
import type { Page, Response } from '@playwright/test'
import { signInAgency } from '../support/agency.ts'
import { connect, expect, type FreshStore, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { signInOperator } from '../support/operator.ts'
import { sellForCash, shelve } from '../support/shop.ts'

/**
 * Takes the last match, because a form's submit button often bears the same name as the button
 * that opened it and comes later in the page: with Record Payment the first press opens and the
 * second sends. `exact` also minds capitals, which tells Add customer from Add Customer.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()

/**
 * One form and how to count what it saved. The loop calls `prepare`, opens `path`, then runs
 * `type` once and `submit` twice, so `submit` has to work again on a form that stayed open after
 * the lost answer.
 */
interface Save {
  path: string
  /** What the store needs besides a product and a customer's thread. */
  prepare?: (store: FreshStore, variant: { product: string; variant: string }) => PromiseLike<unknown>
  /** Opens the form and fills it in; the name tells the record from those of other tests. */
  type: (page: Page, name: string) => Promise<void>
  submit: (page: Page) => Promise<void>
  /** The last part of the request's path. */
  request: string
  table: string
  /** Where the name is stored; without one, the store's only record counts. */
  column?: string
  /** What the record holds if it was changed once. */
  holds?: Record<string, string | number>
  /**
   * Signs in somebody other than the owner of a fresh store. No store is opened then and `prepare`
   * isn't called; the rows are read with the service key, so such an entry needs a `column` to
   * find its own.
   */
  by?: (page: Page, path: string) => Promise<unknown>
}

/** A form behind a button, with one field to fill in. */
const oneField = (
  [path, opener, field, submit]: [path: string, opener: string, field: string | RegExp, submit: string],
  table: string,
  more: Partial<Save> = {},
): Save => ({
  path,
  async type(page, name) {
    await page.getByRole('button', { name: opener, exact: true }).first().click()
    await page.getByRole('textbox', { name: field }).first().fill(name)
  },
  // `more` is spread last and so overrides these defaults, as for the automation, whose request
  // goes to `extensions-manage` while the row lands in `merchant_extensions`.
  submit: (page) => press(page, submit),
  request: table,
  table,
  column: 'name',
  ...more,
})

/**
 * The date in UTC, the first ten characters of a form like 2035-12-25T08:00:00.000Z; near midnight
 * it can differ from the local day.
 */
const today = () => new Date().toISOString().slice(0, 10)

/**
 * Each key becomes the start of a test's title. An entry with a `column` is found by its unique
 * name; one without is counted among what its own store can see.
 */
const CASES: Record<string, Save> = {
  'a payment on an invoice': {
    path: '/collections',
    async prepare({ client, id }) {
      const customer = { id: randomUUID(), store_id: id, name: 'Ada' }
      await client.from('customers').insert(customer).throwOnError()
      const invoice = { customer_id: customer.id, issue_date: today(), due_date: today(), amount: 50 }
      await client
        .rpc('save_collection', {
          p_store_id: id,
          p_collection_id: randomUUID(),
          p_values: invoice,
          p_items: [],
        })
        .throwOnError()
    },
    // The 10 is well below the invoice's 50, so a payment booked twice would fit as well and show
    // up as a second row.
    async type(page) {
      await press(page, 'Record Payment')
      await page.getByLabel('Payment Amount').fill('10')
    },
    submit: (page) => press(page, 'Record Payment'),
    request: 'record_collection_payment',
    table: 'collection_payments',
  },
  'a refund of part of an order': {
    path: '/orders',
    // Twice 12.5 is 25, which is less than the order's 40, so the total alone wouldn't stop a
    // second refund.
    prepare: ({ id }) =>
      connect(keys().service)
        .from('online_orders')
        .insert({
          store_id: id,
          order_number: `ORD-${id}`,
          total_amount: 40,
          payment_status: 'paid',
          paid_at: new Date().toISOString(),
        })
        .throwOnError(),
    async type(page) {
      await page.getByLabel(/^Payment status for/).selectOption('partially_refunded')
      await page.getByLabel('Amount to refund').fill('12.5')
    },
    submit: (page) => press(page, 'Refund'),
    request: 'refund_order_in_part',
    table: 'refunds',
  },
  'a return': {
    path: '/returns',
    async prepare(store, lamp) {
      await connect(keys().service)
        .from('stores')
        .update({ settings: { returns_enabled: true } })
        .eq('id', store.id)
        .throwOnError()
      await sellForCash(store, lamp, 20, { total: 20 })
    },
    async type(page) {
      await press(page, 'New in-store return')
      await press(page, 'Select')
      await page.getByRole('combobox', { name: 'Reason' }).selectOption('defective')
    },
    submit: (page) => press(page, 'Create return'),
    request: 'create_return',
    table: 'returns',
  },
  'a step of the stock': {
    path: '/inventory',
    async type(page) {
      // The button has to be there before the requests are held; if they were held from the start,
      // the page might never show the lamp.
      await expect(page.getByRole('button', { name: 'Increase stock of Lamp' }).last()).toBeVisible()
      // Whoever sees the new stock meanwhile means a second step.
      await holdRequests(page, '**/inventory_view*')
    },
    // Stock is changed in place, so a repeat would leave the number of rows as it is. `holds`
    // therefore asks for a stock of 11; a second step would go past it and no row would match.
    submit: (page) => press(page, 'Increase stock of Lamp'),
    request: 'change_variant_stock',
    table: 'inventory_tracking',
    holds: { stock: 11 },
  },
  'a journal entry': {
    path: '/accounting?tab=journal-entries',
    async type(page, name) {
      await press(page, 'New Journal Entry')
      await page.getByPlaceholder('Describe the journal entry...').fill(name)
      for (const [at, side] of ['Debit', 'Credit'].entries()) {
        const line = page.getByRole('group', { name: `Line ${at + 1}` })
        await line.getByLabel('Account').selectOption({ index: at + 1 })
        await line.getByLabel(side).fill('30')
      }
    },
    submit: (page) => press(page, 'Create Entry'),
    request: 'create_journal_entry',
    table: 'journal_entries',
    column: 'description',
  },
  'an automation': oneField(
    ['/integrations?section=extensions', 'New automation', 'Name', 'Create automation'],
    'merchant_extensions',
    { request: 'extensions-manage' },
  ),
  'a search rule': {
    path: '/recommendations?tab=search-rules',
    async type(page) {
      await press(page, 'Create your first rule')
      await page.getByPlaceholder('winter boots').fill('lamp')
      await page.getByLabel('Lamp').check()
    },
    submit: (page) => press(page, 'Create rule'),
    request: 'search_rules',
    table: 'search_rules',
  },
  'a request for a quote': {
    path: '/procurement?tab=sourcing',
    type: (page) => press(page, 'Request a quote'),
    submit: (page) => press(page, 'Send request'),
    request: 'sourcing-escrow',
    table: 'sourcing_rfqs',
  },
  'a customer added to an invoice': {
    path: '/collections',
    async type(page) {
      await press(page, 'Add Collection')
      await press(page, 'Add customer')
      await page.getByPlaceholder('Enter customer name').fill('Ada')
      await page.getByPlaceholder('Enter email address').fill('ada@e2e.test')
      await page.getByPlaceholder('Enter phone number').fill('0700')
    },
    submit: (page) => press(page, 'Add Customer'),
    request: 'customers',
    table: 'customers',
  },
  'a message to a customer': {
    path: '/ecommerce?section=messaging',
    async type(page) {
      await page.getByRole('button', { name: /\bBo\b/ }).click()
      await page.getByPlaceholder('Type your message...').fill('It is ready')
    },
    submit: (page) => press(page, 'Send'),
    request: 'ecommerce_messages',
    table: 'ecommerce_messages',
  },
  'a product collection': oneField(
    ['/ecommerce?section=collections', 'New Collection', /^Name/, 'Create Collection'],
    'product_collections',
  ),
  'a message for customers’ updates': {
    path: '/orders',
    async type(page, name) {
      await page.getByRole('tab', { name: 'Customer Updates' }).click()
      await press(page, 'New message')
      await page.getByLabel('Name').fill(name)
      await page.getByLabel('What the customer reads').fill('It is on its way')
    },
    submit: (page) => press(page, 'Save message'),
    request: 'order_status_note_presets',
    table: 'order_status_note_presets',
    column: 'name',
  },
  'a webhook endpoint': {
    path: '/settings/webhooks',
    async type(page) {
      await press(page, 'Add Endpoint')
      await page.getByLabel('Endpoint URL').fill('https://hooks.example/orders')
    },
    submit: (page) => press(page, 'Create Endpoint'),
    request: 'webhooks-admin',
    table: 'webhook_endpoints',
  },
  'a wholesale catalogue': oneField(
    ['/b2b/catalogs', 'New catalogue', 'Name', 'Create catalogue'],
    'b2b_catalogs',
    { by: (page, path) => signIn(page, 'supplier', path) },
  ),
  'a customer tier': oneField(['/customers?tab=tiers', 'Add Tier', 'Name', 'Create'], 'customer_tiers'),
  'a delivery price': oneField(
    ['/ecommerce?section=location', 'Add Tier', /Tier Name/, 'Create Tier'],
    'delivery_pricing_tiers',
    { column: 'tier_name' },
  ),
  'a day off': {
    path: '/ecommerce?section=settings',
    async type(page) {
      await press(page, 'Add Exception')
      await page.getByRole('dialog').getByLabel('Date').fill('2035-12-25')
    },
    submit: (page) => press(page, 'Add Exception'),
    request: 'store_closure_exceptions',
    table: 'store_closure_exceptions',
  },
  'an expense': {
    path: '/expenses',
    async type(page, name) {
      await press(page, 'Add Expense')
      const form = page.getByRole('dialog')
      await form.getByRole('button', { name: 'New category' }).click()
      await form.getByPlaceholder('New category name').fill('Rent')
      await form.getByRole('button', { name: 'Add', exact: true }).click()
      // Waits until the new category is chosen, so that the expense isn't sent without it.
      await expect(form.getByRole('combobox', { name: 'Category' }).locator(':checked')).toHaveText('Rent')
      await form.getByLabel('Description').fill(name)
      await form.getByLabel(/^Amount/).fill('10')
    },
    submit: (page) => press(page, 'Add Expense'),
    request: 'expenses',
    table: 'expenses',
    column: 'description',
  },
  'an expense category': oneField(
    ['/expenses?tab=categories', 'Add Category', /Category Name/, 'Add Category'],
    'expense_categories',
  ),
  'a category of posts': oneField(
    ['/cms?tab=categories', 'New Category', /^Name/, 'Create'],
    'cms_categories',
  ),
  'an incident': oneField(['/super/infra', 'Post incident', /Title/, 'Save'], 'status_incidents', {
    column: 'title',
    by: signInOperator,
  }),
  'a standing rule': oneField(
    ['/agency/standing-rules', 'Add a rule', /What should merchants/, 'Add rule'],
    'agency_workflow_defaults',
    { request: 'agency_workflow_default_save', by: signInAgency },
  ),
  'an agency’s app': {
    path: '/agency/connect-apps',
    async type(page, name) {
      await press(page, 'Register app')
      await page.getByRole('dialog').getByLabel(/name/i).first().fill(name)
      await page
        .getByRole('dialog')
        .getByLabel(/redirect/i)
        .first()
        .fill('https://app.example/callback')
    },
    submit: (page) => press(page, 'Register app'),
    request: 'agency_connect_client_create',
    table: 'mv_connect_clients',
    column: 'name',
    by: signInAgency,
  },
}

for (const [what, save] of Object.entries(CASES)) {
  const { path, prepare, type, submit, request, table, column, holds, by } = save
  test(`${what} is saved once, though its response was lost`, async ({ page }) => {
    const name = `Once ${randomUUID()}`
    // The service key sees the rows of other stores and tests too, which does no harm while a
    // unique name picks the record.
    let rows = connect(keys().service)
    if (by) await by(page, path)
    else {
      const store = await openStore()
      // Without a name to look for, the store's own client narrows the count to this fresh store.
      if (!column) rows = store.client
      const shelved = await shelve(store, [{ name: 'Lamp', price: 20 }])
      await connect(keys().service)
        .from('ecommerce_message_threads')
        .insert({ id: randomUUID(), store_id: store.id, customer_name: 'Bo' })
        .throwOnError()
      await prepare?.(store, shelved('Lamp'))
      await signIn(page, store, path)
    }
    await type(page, name)
    // Set only after the form is filled in, so that a request sent while typing, like the one for
    // a new category, can't use up the loss.
    await loseNextResponse(page, `**/${request}*`)
    // The wait starts before the click, or a quick failure could be missed. Only a POST counts,
    // since reads of the same table may fail or finish in between.
    await Promise.all([page.waitForEvent('requestfailed', (sent) => sent.method() === 'POST'), submit(page)])
    const isAnswer = (response: Response) =>
      response.request().method() === 'POST' && response.url().includes(`/${request}`)
    await Promise.all([page.waitForResponse(isAnswer), submit(page)])
    // The cast only satisfies the typed client, which wants the name of a known table; the real
    // one is used. With neither `column` nor `holds` the filter is empty and each row the client
    // can see counts.
    const { data } = await rows
      .from(table as 'customers')
      .select()
      .match(column ? { [column]: name } : (holds ?? {}))
      .throwOnError()
    expect(data).toHaveLength(1)
  })
}

test('what was saved without an answer is shown at once, and nothing is called a failure', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, store, '/collections')
  await press(page, 'Add Collection')
  // Runs once before and once after the customer is saved; the second time the search has to find
  // the record.
  const pick = async () => {
    await page.getByRole('combobox', { name: 'Customer' }).click()
    await page.getByPlaceholder('Search by name, phone, or email…').fill('Ada')
  }
  await pick()
  await loseNextResponse(page, '**/customers*')
  // No customer exists yet, so the option that merely contains Ada is the offer to add one. The
  // exact name further down matches the saved customer.
  await page.getByRole('option', { name: /Ada/ }).click()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  await pick()
  await page.getByRole('option', { name: 'Ada', exact: true }).click()
  expect((await store.client.from('customers').select('id')).data).toHaveLength(1)
})

test('a profile that was saved without an answer isn’t called a failure', async ({ page }) => {
  await signIn(page, await openStore(), '/profile')
  await loseNextResponse(page, '**/rest/v1/users*')
  await page.getByLabel('Full Name').fill('Ada Otieno')
  await press(page, 'Save Changes')
  await expect(page.getByText('No answer from the server')).toBeVisible()
  // The new name shows without a second press of the button, so the page itself found out that the
  // save had worked.
  await expect(page.getByRole('button', { name: 'Account of Ada Otieno' })).toBeVisible()
})

test('a customer who is saved again after a lost answer keeps what a colleague changed meanwhile', async ({
  page,
}) => {
  const { client, id: store_id, ...store } = await openStore()
  const ada = { id: randomUUID(), store_id, name: 'Ada', email: 'ada@mail.test', phone: '0700' }
  await client.from('customers').insert(ada).throwOnError()
  await signIn(page, store, '/customers')
  await page.getByRole('button', { name: 'Edit customer' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit Customer' })
  // The number goes from 0700 to 0711 in the save whose answer is lost, then to 0722 by a
  // colleague. The repeat must not put 0711 back.
  await dialog.getByPlaceholder('Enter phone number').fill('0711')
  await loseNextResponse(page, '**/rest/v1/customers*')
  await press(page, 'Update Customer')
  await expect(dialog).toContainText('Check your connection')
  await client.from('customers').update({ phone: '0722' }).eq('id', ada.id).throwOnError()
  await press(page, 'Update Customer')
  await page.getByRole('button', { name: 'Keep theirs' }).click()
  // The dialog closes when the question is settled; reading the database earlier could miss a late
  // write.
  await expect(dialog).toBeHidden()
  const { data } = await client.from('customers').select('phone').eq('id', ada.id).single()
  expect(data).toEqual({ phone: '0722' })
})
