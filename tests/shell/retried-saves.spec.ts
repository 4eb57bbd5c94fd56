import { randomUUID } from 'node:crypto'
import type { Page, Response } from '@playwright/test'
import { signInAgency } from '../support/agency.ts'
import { connect, expect, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { signInOperator } from '../support/operator.ts'
import { shelve } from '../support/shop.ts'

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()

interface Save {
  path: string
  /** Opens the form and fills it in; the name tells the record from those of other tests. */
  type: (page: Page, name: string) => Promise<void>
  submit: (page: Page) => Promise<void>
  /** The last part of the request's path. */
  request: string
  table: string
  /** Where the name is stored; without one, the store's only record counts. */
  column?: string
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
  submit: (page) => press(page, submit),
  request: table,
  table,
  column: 'name',
  ...more,
})

const CASES: Record<string, Save> = {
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

for (const [what, { path, type, submit, request, table, column, by }] of Object.entries(CASES)) {
  test(`${what} is saved once, though its response was lost`, async ({ page }) => {
    const name = `Once ${randomUUID()}`
    let rows = connect(keys().service)
    if (by) await by(page, path)
    else {
      const store = await openStore()
      if (!column) rows = store.client
      await shelve(store, [{ name: 'Lamp', price: 20 }])
      await connect(keys().service)
        .from('ecommerce_message_threads')
        .insert({ id: randomUUID(), store_id: store.id, customer_name: 'Bo' })
        .throwOnError()
      await signIn(page, store, path)
    }
    await type(page, name)
    await loseNextResponse(page, `**/${request}*`)
    await Promise.all([page.waitForEvent('requestfailed', (sent) => sent.method() === 'POST'), submit(page)])
    const isAnswer = (response: Response) =>
      response.request().method() === 'POST' && response.url().includes(`/${request}`)
    await Promise.all([page.waitForResponse(isAnswer), submit(page)])
    const { data } = await rows
      .from(table as 'customers')
      .select()
      .match(column ? { [column]: name } : {})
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
  const pick = async () => {
    await page.getByRole('combobox', { name: 'Customer' }).click()
    await page.getByPlaceholder('Search by name, phone, or email…').fill('Ada')
  }
  await pick()
  await loseNextResponse(page, '**/customers*')
  await page.getByRole('option', { name: /Ada/ }).click()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  await pick()
  await page.getByRole('option', { name: 'Ada', exact: true }).click()
  expect((await store.client.from('customers').select('id')).data).toHaveLength(1)
})
