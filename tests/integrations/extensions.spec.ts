/*
 * Drives the extensions section of the integrations page in a browser, from an empty form to a
 * chosen provider. The first test starts from a fresh store and does everything through the page.
 * The second writes an agency, its client and its apps with the service key before it signs in,
 * and answers the builder's request itself, so the draft is known in advance. In both, later steps
 * use what earlier ones saved, so their order can't be changed.
 */
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'

test('an automation is written, tested, switched on and chosen as a provider', async ({ page }) => {
  await signIn(page, await openStore(), '/integrations?section=extensions')
  await page.getByRole('button', { name: 'New automation' }).first().click()
  // The locator is looked up anew at each use, so it also serves the test run and the edit form
  // that open later.
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('textbox', { name: 'Name', exact: true }).fill('Own tax')
  await dialog.getByLabel('Provides').selectOption('Tax')
  await dialog.getByLabel('Secret name').fill('api_key')
  await dialog.getByLabel('Secret value').fill('sk-0123456789-abcd')
  // The secret is typed but not yet connected, so this press creates nothing and brings up a
  // reminder; the same button works after Connect.
  await dialog.getByRole('button', { name: 'Create automation' }).click()
  await expect(page.getByText('Connect the secret that you typed')).toBeVisible()
  await dialog.getByRole('button', { name: 'Connect' }).click()
  // Just the last four characters of the secret are shown, so sk-0123456789-abcd becomes ••••abcd.
  await expect(dialog.getByText('••••abcd')).toBeVisible()
  await dialog.getByRole('button', { name: 'Create automation' }).click()

  await page.getByRole('button', { name: 'Test run' }).click()
  await dialog.getByRole('button', { name: 'Run test' }).click()
  await expect(dialog.getByText('received tax.quote')).toBeVisible()
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  await page.getByRole('switch', { name: 'Run Own tax' }).click()
  await page.getByRole('button', { name: 'Activity' }).click()
  await page.getByRole('button', { name: /Manual/ }).click()
  // The exact match keeps a text such as "Inactive" from passing.
  await expect(page.getByText('Active', { exact: true })).toBeVisible()
  await expectAccessible(page)

  await page.getByRole('button', { name: 'Edit' }).click()
  await expect(dialog.getByText('••••abcd')).toBeVisible()
  await dialog.getByRole('button', { name: 'Save changes' }).click()
  await page.getByRole('button', { name: 'Providers' }).click()
  await page.getByLabel('Tax provider').selectOption('Own tax')
  await expect(page.getByText('Custom', { exact: true })).toBeVisible()
})

test('an agency’s client sets up its app, and saves what the builder drafts', async ({ page }) => {
  const store = await openStore()
  const service = connect(keys().service)
  // Chosen here instead of by the database, so that the slug can be cut from it and the rows below
  // can refer to it.
  const agency_id = crypto.randomUUID()
  await service
    .from('agencies')
    .insert({ id: agency_id, name: 'Studio', slug: `a-${agency_id.slice(0, 8)}`, status: 'active' })
    .throwOnError()
  await service
    .from('agency_clients')
    .insert({ agency_id, store_id: store.id, name: 'Client' })
    .throwOnError()
  // The titles and the label in here become the labels of the form's fields, by which the test
  // finds them further down.
  const manifest = {
    config_schema: {
      properties: {
        branch: { type: 'string', title: 'Branch' },
        live: { type: 'boolean', title: 'Live mode' },
      },
    },
    secrets: [{ alias: 'key', label: 'Courier key' }],
  }
  // Given to the agency alone, without a row for the store, so the client still has to set it up.
  await service.from('agency_extensions').insert({ agency_id, name: 'Courier', manifest }).throwOnError()
  // Neither app has code. The two differ in where they run, which decides at the end whether the
  // store may choose them.
  for (const execution of ['hosted', 'remote'] as const) {
    const app = { id: crypto.randomUUID(), name: `Paid ${execution}`, execution, provides: 'PaymentProvider' }
    const installed = { enabled: true, tier: 'function', kind: 'payment_adapter', is_sync: true } as const
    await service
      .from('agency_extensions')
      .insert({ ...app, agency_id })
      .throwOnError()
    // Goes in after the agency's row because it refers to that row's id.
    await service
      .from('merchant_extensions')
      .insert({ ...app, ...installed, store_id: store.id, agency_extension_id: app.id })
      .throwOnError()
  }
  const built = {
    extension: {
      name: 'Big orders',
      kind: 'automation',
      tier: 'function',
      code: 'export default (event) => event.data.total > 100',
    },
    notes: 'Tells big orders from small ones.',
    test_plan: { expect: 'It answers true.', sample_input: { total: 150 } },
    grounding_used: [{ doc: 'Extensions', heading: 'Hosted handlers' }],
  }
  await page.route('**/build-extension', (route) => route.fulfill({ json: built }))
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

  await signIn(page, store, '/integrations?section=extensions&tab=ai-builder')
  await page.getByLabel('Branch').fill('North')
  await expect(page.getByRole('tab', { name: 'Extensions' })).toBeInViewport()
  await page.getByLabel('Courier key').fill('courier-key')
  await press('Set up')
  await expect(page.getByRole('switch', { name: 'Turn Courier off' })).toBeVisible()
  // The key must not stay in the form once it is stored.
  await expect(page.getByLabel('Courier key')).toHaveValue('')

  await page.getByLabel('Describe the integration you want').fill('Spot big orders')
  await press('Build it')
  await expect(page.getByText('Grounded in 1 reference', { exact: true })).toBeVisible()
  await press('Review & save')
  await press('Create automation')
  await press('Test run')
  // The sample comes from the draft's test plan and has to survive the save.
  await expect(page.getByLabel('Sample input')).toHaveValue(/150/)
  await page.keyboard.press('Escape')
  await press('Reference')
  await expectAccessible(page)
  // An app without code would refuse every charge.
  await press('Providers')
  // The list fixes the number of options too: "Paid hosted" as a third one would fail here.
  await expect(page.getByLabel('Payment provider').getByRole('option')).toHaveText([/default/, 'Paid remote'])
})
