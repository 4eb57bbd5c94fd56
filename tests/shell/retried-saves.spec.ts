import { randomUUID } from 'node:crypto'
import type { Page } from '@playwright/test'
import { connect, expect, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { shelve } from '../support/shop.ts'

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()

interface Save {
  path: string
  /** Opens the form and fills it in. */
  type: (page: Page) => Promise<void>
  submit: (page: Page) => Promise<void>
  request: string
  table: 'customers' | 'ecommerce_messages' | 'search_rules' | 'sourcing_rfqs'
}

const CASES: Record<string, Save> = {
  'a search rule': {
    path: '/recommendations?tab=search-rules',
    async type(page) {
      await press(page, 'Create your first rule')
      await page.getByPlaceholder('winter boots').fill('lamp')
      await page.getByLabel('Lamp').check()
    },
    submit: (page) => press(page, 'Create rule'),
    request: '**/search_rules*',
    table: 'search_rules',
  },
  'a request for a quote': {
    path: '/procurement?tab=sourcing',
    type: (page) => press(page, 'Request a quote'),
    submit: (page) => press(page, 'Send request'),
    request: '**/sourcing-escrow',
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
    request: '**/customers*',
    table: 'customers',
  },
  'a customer added to an invoice by name': {
    path: '/collections',
    type: (page) => press(page, 'Add Collection'),
    async submit(page) {
      await page.getByRole('combobox', { name: 'Customer' }).click()
      await page.getByPlaceholder('Search by name, phone, or email…').fill('Ada')
      await page.getByRole('option', { name: /Ada/ }).click()
    },
    request: '**/customers*',
    table: 'customers',
  },
  'a message to a customer': {
    path: '/ecommerce?section=messaging',
    async type(page) {
      await page.getByRole('button', { name: /\bBo\b/ }).click()
      await page.getByPlaceholder('Type your message...').fill('It is ready')
    },
    submit: (page) => press(page, 'Send'),
    request: '**/ecommerce_messages*',
    table: 'ecommerce_messages',
  },
}

for (const [what, { path, type, submit, request, table }] of Object.entries(CASES)) {
  test(`${what} is saved once, though its response was lost`, async ({ page }) => {
    const store = await openStore()
    await shelve(store, [{ name: 'Lamp', price: 20 }])
    await connect(keys().service)
      .from('ecommerce_message_threads')
      .insert({ id: randomUUID(), store_id: store.id, customer_name: 'Bo' })
      .throwOnError()
    await signIn(page, store, path)
    await type(page)
    await loseNextResponse(page, request)
    await Promise.all([page.waitForEvent('requestfailed', (sent) => sent.method() === 'POST'), submit(page)])
    await Promise.all([page.waitForResponse(request), submit(page)])
    expect((await store.client.from(table).select('id')).data).toHaveLength(1)
  })
}
