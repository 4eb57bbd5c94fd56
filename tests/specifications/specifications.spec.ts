/*
 * Runs through product specifications in a new store: filling a sheet and copying it between
 * variants, building a template and passing data through CSV files, and recovering from refused
 * requests. Each test starts with openTeaShop, whose two variants TEA-S and TEA-L are the SKUs
 * used everywhere below. The steps within a test build on each other, since later ones read what
 * earlier ones saved. Results are checked in the page and, for import and export, in the
 * downloaded files.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { expect, expectAccessible, openStore, signIn, test } from '../support/fixtures.ts'

/** A new store with a tea in two sizes, on the specifications page. */
async function openTeaShop(page: Page): Promise<void> {
  const store = await openStore()
  const { client, id } = store
  // The store is expected to come with this category; without it single() throws and the test
  // stops here.
  const category = await client
    .from('categories')
    .select('id')
    .match({ store_id: id, name: 'Beverages' })
    .single()
    .throwOnError()
  await client
    .rpc('create_product_with_variants', {
      p_store_id: id,
      p_product: { name: 'Green Tea', brand: 'Leaf', category_id: category.data.id, has_variants: true },
      p_variants: ['S', 'L'].map((size) => ({ sku: `TEA-${size}`, name: size, price: 4, stock: 3 })),
    })
    .throwOnError()
  // Signing in comes last, so the page finds the product when it first loads.
  await signIn(page, store, '/product-specifications')
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/**
 * Returns a locator, which is looked up afresh on each use. The one obtained for TEA-S therefore
 * also serves when the dialog is later opened for TEA-L.
 */
async function manage(page: Page, sku: string) {
  await page.getByRole('row').filter({ hasText: sku }).getByRole('button').click()
  return page.getByRole('dialog', { name: 'Product Specifications' })
}

test('a starter sheet is filled, applied to all variants, reopened and copied', async ({ page }) => {
  await openTeaShop(page)
  const editor = await manage(page, 'TEA-S')
  // The brand is taken over from the product. With nothing changed there is nothing to save, hence
  // the disabled button below.
  await expect(editor.getByLabel('Brand')).toHaveValue('Leaf')
  await expect(button(page, 'Save Specifications')).toBeDisabled()
  await editor.getByLabel('Brand').clear()
  await button(page, 'Save Specifications').click()
  await expect(editor.getByText('Brand is required')).toBeVisible()

  await editor.getByLabel('Brand').fill('Leaf & Co')
  await editor.getByLabel('Storage').selectOption('Ambient')
  await button(page, 'Dietary').click()
  for (const name of ['Vegan', 'Halal', 'Organic']) await page.getByRole('menuitemcheckbox', { name }).click()
  // Escape has to close the menu alone; the dialog around it is still needed.
  await page.keyboard.press('Escape')
  await button(page, 'Remove Halal').click()
  // Extends the save from the opened variant to both, which is why the message counts two.
  await button(page, 'Select All').click()
  await expectAccessible(page)
  await button(page, 'Save Specifications').click()
  await expect(page.getByText('Specifications for 2 variants of Green Tea have been updated')).toBeVisible()

  await manage(page, 'TEA-L')
  await expect(editor.getByLabel('Storage')).toHaveValue('Ambient')
  // Three diets were ticked and Halal was removed, so Vegan and Organic are left.
  await expect(editor.getByRole('button', { name: /^Remove/ })).toHaveCount(2)
  await editor.getByLabel('Brand').fill('Unsaved')
  await button(page, 'Copy from Product').click()
  await page.getByRole('button', { name: /TEA-S/ }).click()
  // The copy replaces what is in the form, including the unsaved brand, so it asks for
  // confirmation first.
  await button(page, 'Replace').click()
  await expect(editor.getByLabel('Brand')).toHaveValue('Leaf & Co')

  // Left as a draft, the copy can still be published as it is.
  await button(page, 'Cancel').click()
  await manage(page, 'TEA-L')
  await button(page, 'Save Specifications').click()
  await expect(page.getByText('Specifications for variant of Green Tea have been updated')).toBeVisible()
})

test('a template is made and reordered, and its file is imported and exported', async ({ page }) => {
  await openTeaShop(page)
  // The last dialog is the one on top when several are open. The option is looked up on the whole
  // page, so it is found even if the list is rendered outside the dialog.
  const choose = async (label: string, name: string) => {
    await page.getByRole('dialog').last().getByRole('combobox', { name: label }).click()
    await page.getByRole('option', { name, exact: true }).click()
  }
  // Takes a click that has already begun. The wait for the download is set up in the same turn,
  // before any event can arrive, so nothing may be awaited ahead of it. The byte order mark at the
  // start of a file is removed to keep the comparisons plain.
  const download = async (click: Promise<void>) => {
    const [file] = await Promise.all([page.waitForEvent('download'), click])
    return readFileSync(await file.path(), 'utf8').replace(/^\uFEFF/, '')
  }

  await button(page, 'Manage Templates').click()
  await button(page, 'New Template').click()
  await page.getByLabel('Template Name').fill('Teas')
  await choose('Category', 'Beverages')
  await button(page, 'Create Template').click()
  await expect(page.getByText('Please add at least one field')).toBeVisible()
  await button(page, 'Add Field').click()
  await page.getByLabel('Field Label').fill('Notes')
  await button(page, 'Add Another Field').click()
  const second = page.getByRole('group', { name: 'Field 2' })
  // Field names are derived from labels: "Notes" and "notes!" both become notes and clash, while
  // "Leaf (grade)" becomes leaf_grade.
  await second.getByLabel('Field Label').fill('notes!')
  await button(page, 'Create Template').click()
  await expect(second.getByText('"notes!" repeats the field name notes')).toBeVisible()
  await second.getByLabel('Field Label').fill('Leaf (grade)')
  await second.getByLabel('Field Type').selectOption('select')
  // Typed key by key, because the comma after each word completes an option.
  await second.getByLabel('Options').pressSequentially('Whole,Broken,')
  // Puts the grade ahead of the notes, an order that the columns of both files below must follow.
  await second.getByRole('button', { name: 'Move up' }).click()
  await expectAccessible(page)
  await button(page, 'Create Template').click()
  await expect(page.getByRole('dialog', { name: 'Template Manager' }).getByText('Teas')).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()

  await button(page, 'Import').click()
  await choose('Template', 'Teas')
  const [header, example] = (await download(button(page, 'Download Template').click())).split('\n')
  // The example row suits the field types: a choice shows its first option, a text field a sample
  // phrase.
  expect([header, example]).toEqual(['product_sku,leaf_grade,notes', 'SKU-001,Whole,Example value'])
  await button(page, 'Next').click()
  // The example row is left in to be rejected, as no product has its SKU. The real row has a comma
  // and a line break inside quotes, which splitting the file at commas and line ends would tear
  // apart.
  const buffer = Buffer.from(`${header}\n${example}\nTEA-S,Broken,"Mild,\nsweet"`)
  await page.locator('input[type=file]').setInputFiles({ name: 'teas.csv', mimeType: 'text/csv', buffer })
  for (const name of ['Next', 'Preview', 'Import']) {
    await button(page, name).click()
    await page.waitForTimeout(500)
  }
  await expect(page.getByText('1 created, 0 updated, 1 rejected')).toBeVisible()
  // Rows are numbered as in the file, with the header as row 1, so the example is row 2.
  expect(await download(button(page, 'Reasons (.txt)').click())).toBe(
    'Row 2 (SKU SKU-001): SKU "SKU-001" does not match any product',
  )
  await button(page, 'Done').click()

  await button(page, 'Export').click()
  await choose('Template', 'Teas')
  // The quoted cell comes out as it went in. TEA-L was given no values for this template and is
  // left out.
  expect(await download(button(page, 'Export').click())).toBe(
    'product_name,product_sku,leaf_grade,notes\nGreen Tea,TEA-S,Broken,"Mild,\nsweet"',
  )
})

test('failed reads offer a retry, and a failed save keeps what was typed', async ({ page }) => {
  // Each matching request is answered with an error until the route is removed again.
  const refuse = (url: RegExp) =>
    page.route(url, (route) => route.fulfill({ status: 400, json: { message: 'Refused' } }))
  await openTeaShop(page)
  // Set after the page has opened, so the failure hits the dialog's reading of templates and not
  // the steps before it.
  await refuse(/\/specification_templates\?/)
  const editor = await manage(page, 'TEA-S')
  await expect(editor.getByText('Failed to load specification templates')).toBeVisible()
  // Lifts the refusal first, so that the retry reaches the server.
  await page.unrouteAll()
  await editor.getByRole('button', { name: /try again|retry/i }).click()

  await refuse(/\/publish_product_specifications/)
  // The field appears once the templates have loaded, so filling it also proves that the retry
  // worked.
  await editor.getByLabel('Brand').fill('Kept')
  await button(page, 'Save Specifications').click()
  await expect(page.getByText('Failed to save specifications. Please try again.')).toBeVisible()
  // The refused save must leave the dialog open with the typed value, so that it can be tried
  // again.
  await expect(editor.getByLabel('Brand')).toHaveValue('Kept')
})
