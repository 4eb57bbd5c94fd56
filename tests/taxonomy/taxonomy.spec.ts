/*
 * Drives a store's category and subcategory pages through the browser, while the store's own
 * client writes past the page to prepare rows, to act as somebody else and to check what was
 * saved. Every test opens a store of its own before it signs in, so counts such as 200 hold
 * whatever the other tests do. Locators are made once and used again after a dialog reopens or the
 * page reloads, because Playwright looks them up anew at each use.
 */
import type { Page } from '@playwright/test'
import { expect, expectAccessible, type FreshStore, openStore, signIn, test } from '../support/fixtures.ts'
import { shelve } from '../support/shop.ts'

/**
 * The exact match takes the whole text with its case: `Boots` doesn't find `Winter boots`, and
 * `Hiking` and `hiking` are two different rows.
 */
const row = (page: Page, name: string) =>
  page.getByRole('listitem').filter({ has: page.getByText(name, { exact: true }) })

async function categoryId({ client, id }: FreshStore, name: string): Promise<string> {
  const { data } = await client.from('categories').select('id').eq('store_id', id).eq('name', name).single()
  // `single` gives no data when no row fits, and also when several do, so either case stops the
  // test here.
  if (!data) throw new Error(`No category ${name}`)
  return data.id
}

async function addSubcategory(page: Page, name: string, parent?: string): Promise<void> {
  await page.getByRole('button', { name: 'Add Subcategory' }).click()
  const form = page.getByRole('dialog', { name: 'Add Subcategory' })
  if (parent) {
    await form.getByLabel('Parent subcategory').click()
    await page.getByRole('option', { name: parent, exact: true }).click()
  }
  await form.getByLabel('Subcategory Name').fill(name)
  await form.getByRole('button', { name: 'Create' }).click()
  // Waits until the form is gone, so that a call right after this one doesn't meet the old form.
  await expect(form).toBeHidden()
}

async function chooseCategory(page: Page, label: string, name: string): Promise<void> {
  // Exact, because `Category` would otherwise match `Filter by category` as well.
  await page.getByRole('combobox', { name: label, exact: true }).click()
  await page.getByPlaceholder('Search categories…').fill(name)
  await page.getByRole('option', { name, exact: true }).click()
}

test('a category goes off with all that is below it, and comes back with it', async ({ page }) => {
  const store = await openStore()
  const category_id = await categoryId(store, 'Bakery')
  const shelf = (at: number, parent_id?: string) => ({
    store_id: store.id,
    category_id,
    name: `Shelf ${at}`,
    parent_id,
  })
  const { data: tops } = await store.client
    .from('subcategories')
    .insert([shelf(0), shelf(1)])
    .select('id')
  // Even places go under Shelf 0 and odd ones under Shelf 1: place 0 becomes Shelf 2 below Shelf
  // 0, place 1 becomes Shelf 3 below Shelf 1. With the two at the top that makes 200.
  const below = Array.from({ length: 198 }, (_, at) => shelf(at + 2, tops?.[at % 2]?.id))
  expect((await store.client.from('subcategories').insert(below)).error).toBeNull()
  // Asks the database for the count alone, without the rows, so that the page's own numbers are
  // checked against what was saved.
  const activeBelow = async () => {
    const rows = store.client.from('subcategories').select('*', { count: 'exact', head: true })
    return (await rows.eq('category_id', category_id).eq('active', true)).count
  }

  await signIn(page, store, '/categories')
  // Bakery has to be found by a word that is not in its name.
  await page.getByLabel('Search categories').fill('croissants')
  const bakery = page.getByRole('switch', { name: 'Bakery' })
  await bakery.click()
  const question = page.getByRole('alertdialog', { name: 'Deactivate category?' })
  await expect(question).toContainText(
    'Deactivating Bakery will also deactivate its 200 active subcategories.',
  )
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(bakery).toBeChecked()
  await bakery.click()
  await question.getByRole('button', { name: 'Deactivate all' }).click()
  await expect(page.getByText('Bakery and 200 subcategories were deactivated.')).toBeVisible()
  await expect(bakery).not.toBeChecked()
  expect(await activeBelow()).toBe(0)

  // Turning it on asks no question, and brings back all 200, which went off together with it.
  await bakery.click()
  await expect(page.getByText('Bakery is now active')).toBeVisible()
  expect(await activeBelow()).toBe(200)
  // Off once more, because the next steps need a shelf whose parents are inactive.
  await bakery.click()
  await question.getByRole('button', { name: 'Deactivate all' }).click()
  await expect(bakery).not.toBeChecked()

  await page.getByRole('tab', { name: 'Subcategories' }).click()
  await page.getByLabel('Search subcategories').fill('Shelf 2')
  await page.getByRole('switch', { name: 'Shelf 2', exact: true }).click()
  const parents = page.getByRole('alertdialog', { name: 'Parent is inactive' })
  // The two are the category Bakery and Shelf 0, which Shelf 2 stands under.
  await expect(parents).toContainText('Shelf 2 sits under 2 inactive parents.')
  await parents.getByRole('button', { name: 'Activate parent(s) too' }).click()
  await expect(page.getByRole('switch', { name: 'Shelf 0', exact: true })).toBeChecked()
  // Shelf 0 and Shelf 2. The other 198 stay off, and the category itself is not part of this
  // count.
  expect(await activeBelow()).toBe(2)
})

test('a merchant grows a tree and moves a branch of it to another category', async ({ page }) => {
  test.slow()
  const store = await openStore()
  await signIn(page, store, '/inventory/subcategories')
  await expect(page.getByText('No subcategories available — add one to get started.')).toBeVisible()
  await chooseCategory(page, 'Filter by category', 'Shoes & Footwear')
  const levels = ['Outdoor', 'Hiking', 'Boots', 'Winter boots', 'Lined boots']
  // Each name goes under the one before it. For the first, `levels[-1]` is undefined, so no parent
  // is chosen and it lands at the top.
  for (const [at, name] of levels.entries()) await addSubcategory(page, name, levels[at - 1])
  // Only `Lined boots` contains this word. The four above it have to stay visible, to show where
  // it stands.
  await page.getByLabel('Search subcategories').fill('lined')
  for (const name of levels) await expect(row(page, name)).toBeVisible()
  await expectAccessible(page)
  await page.getByLabel('Search subcategories').fill('')

  // Nothing can stand below itself.
  await page.getByRole('button', { name: 'Edit subcategory Hiking' }).click()
  const form = page.getByRole('dialog', { name: 'Edit Subcategory' })
  await form.getByLabel('Parent subcategory').click()
  // A list of texts must match in number and order, so this also proves that Hiking and the three
  // below it are not offered.
  await expect(page.getByRole('option')).toHaveText(['None (top-level)', 'Outdoor'])
  await page.keyboard.press('Escape')

  await chooseCategory(page, 'Category', 'Activewear & Sportswear')
  // Saved while the form is open with the older values. If Update sent fields that nobody touched
  // in the form, this text would be overwritten.
  await store.client
    .from('subcategories')
    .update({ description: 'By a colleague' })
    .eq('name', 'Hiking')
    .throwOnError()
  await form.getByRole('button', { name: 'Update' }).click()
  await expect(page.getByText('Subcategory "Hiking" has been updated.')).toBeVisible()
  const { data } = await store.client
    .from('subcategories')
    .select('description')
    .eq('name', 'Hiking')
    .single()
  expect(data?.description).toBe('By a colleague')
  // The page is still filtered by the old category, which the branch has left.
  await expect(row(page, 'Boots')).toBeHidden()
  await chooseCategory(page, 'Filter by category', 'Activewear & Sportswear')
  // From Hiking down. Outdoor stood above the branch and did not move with it.
  for (const name of levels.slice(1)) await expect(row(page, name)).toBeVisible()
})

test('of 2,000 subcategories only those in sight are drawn, and every one is found', async ({ page }) => {
  const store = await openStore()
  const category_id = await categoryId(store, 'Furniture')
  // The ids are made up front, so that a row can name its parent before either is saved. Places 0
  // to 19 give a negative index and so no parent; 20 to 23 fall under place 0. A parent's place is
  // always lower than its child's, so it is inserted in the same batch or an earlier one.
  const ids = Array.from({ length: 2000 }, () => crypto.randomUUID())
  // Twenty at the top, four below each.
  const tree = ids.map((id, at) => ({
    id,
    store_id: store.id,
    category_id,
    name: `Shelf ${at}`,
    parent_id: ids[Math.floor((at - 20) / 4)] ?? null,
  }))
  // A new store's requests are short.
  for (let at = 0; at < tree.length; at += 250)
    await store.client
      .from('subcategories')
      .insert(tree.slice(at, at + 250))
      .throwOnError()
  await signIn(page, store, '/categories?tab=subcategories')
  await expect(row(page, 'Shelf 0')).toBeVisible()
  // `count` doesn't wait for anything, so a row has to be visible before it is asked.
  expect(await page.getByRole('switch').count()).toBeLessThan(50)

  await page.getByRole('button', { name: 'Next' }).click()
  // Shelf 15 is one of the twenty at the top. It must be in view, not merely in the document.
  await expect(row(page, 'Shelf 15')).toBeInViewport()
  await page.getByLabel('Search subcategories').fill('shelf 1999')
  // Place 1999 is under 494, that under 118, then 24, then 1, which is at the top. The match and
  // its four ancestors make five rows, and put it at level 5.
  await expect(page.getByRole('switch')).toHaveCount(5)
  await expect(row(page, 'Shelf 1999')).toContainText('Level 5')
})

test('a deleted subcategory lets its children go, and comes back while its name is free', async ({
  page,
}) => {
  const store = await openStore()
  const shoes = { store_id: store.id, category_id: await categoryId(store, 'Shoes & Footwear') }
  const { data: hiking } = await store.client
    .from('subcategories')
    .insert({ ...shoes, name: 'Hiking' })
    .select('id')
    .single()
  await store.client.from('subcategories').insert({ ...shoes, name: 'Boots', parent_id: hiking?.id })
  await signIn(page, store, '/categories?tab=subcategories')
  const show = (which: string) => page.getByLabel('Show active or deleted records').selectOption(which)
  // Needs the list of active records, since the row has to vanish from it once the deletion is
  // confirmed.
  const remove = async (name: string, warning: string) => {
    await page.getByRole('button', { name: `Delete subcategory ${name}`, exact: true }).click()
    const question = page.getByRole('alertdialog', { name: `Delete "${name}"?` })
    await expect(question).toContainText(warning)
    await question.getByRole('button', { name: 'Delete' }).click()
    await expect(row(page, name)).toBeHidden()
  }

  await remove(
    'Hiking',
    '1 child subcategory will become top-level. You can restore it for the next 90 days, under “Deleted” on this page.',
  )
  await expect(row(page, 'Boots')).toBeVisible()
  // Somebody else takes the name.
  await store.client.from('subcategories').insert({ ...shoes, name: 'hiking' })

  await show('deleted')
  // The exact case keeps this on the first Hiking, even when the deleted `hiking` is in the same
  // list.
  const restore = row(page, 'Hiking').getByRole('button', { name: 'Restore' })
  await restore.click()
  await expect(page.getByText('The category has another subcategory named "Hiking" by now.')).toBeVisible()
  // The row `hiking` was written past the page, so the list is loaded anew before that row is
  // deleted there.
  await page.reload()
  // This one has no children, hence the other warning. Its name blocked the restore although the
  // case differs, and deleting it sets the name free.
  await remove(
    'hiking',
    'It will be removed right away. You can restore it for the next 90 days, under “Deleted” on this page.',
  )
  await show('deleted')
  await restore.click()
  await expect(page.getByText('Subcategory "Hiking" is back.')).toBeVisible()
  await show('active')
  await expect(row(page, 'Hiking')).toBeVisible()
})

test('a new store takes over ready-made subcategories', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/categories?tab=subcategories')
  await page.getByRole('button', { name: 'Templates', exact: true }).click()
  await page.getByLabel('Select a category with available templates').click()
  // The word belongs to a template, `Stout & Porter`, and not to the name of the category that it
  // must lead to.
  await page.getByPlaceholder('Search categories…').fill('stout')
  await page.getByRole('option', { name: /Alcohol & Spirits/ }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  const rows = page.getByRole('dialog', { name: 'Load Templates for Alcohol & Spirits' })
  await rows.getByRole('button', { name: 'Deselect All' }).click()
  await rows.getByRole('checkbox', { name: /^Beer/ }).check()
  const add = rows.getByRole('button', { name: 'Add 1 Subcategory' })
  // Cuts off the saving alone; requests with other methods still go through.
  await page.route('**/rest/v1/subcategories?*', (route) =>
    route.request().method() === 'POST' ? route.abort() : route.continue(),
  )
  await add.click()
  await expect(page.getByText('Failed to load templates. Please try again.')).toBeVisible()
  await page.unrouteAll()
  // The same button is pressed again without a new choice, so a failure has to keep the dialog and
  // its selection.
  await add.click()
  // One ticked template brings five subcategories: Beer comes with others, Lager and Stout &
  // Porter among them.
  await expect(page.getByText('Added 5 subcategories.')).toBeVisible()
  for (const name of ['Beer', 'Lager', 'Stout & Porter']) await expect(row(page, name)).toBeVisible()

  await page.getByRole('button', { name: 'Templates', exact: true }).click()
  // The dialog opens at the same category without asking for it. Beer counts as one added
  // template, not as five, and those that are left are selected again.
  await expect(rows).toContainText('11 of 11 templates selected')
  await expect(rows).toContainText('Already Added (1)')
})

test('a photo from a phone becomes a small image of a subcategory, at once', async ({ page }) => {
  const store = await openStore()
  const category_id = await categoryId(store, 'Bakery')
  await store.client.from('subcategories').insert({ store_id: store.id, category_id, name: 'Rolls' })
  await signIn(page, store, '/categories?tab=subcategories')
  await page.getByRole('button', { name: 'Edit subcategory Rolls' }).click()
  const form = page.getByRole('dialog', { name: 'Edit Subcategory' })
  const photo = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(2400, 240)
    // Four bytes for each pixel. Noise hardly compresses, so the JPEG is large for its dimensions.
    const pixels = Uint8ClampedArray.from({ length: 2400 * 240 * 4 }, () => Math.random() * 255)
    canvas.getContext('2d')?.putImageData(new ImageData(pixels, 2400), 0, 0)
    const image = await canvas.convertToBlob({ type: 'image/jpeg', quality: 1 })
    // What `evaluate` returns is serialized on its way out of the page, so the bytes travel as a
    // plain array of numbers.
    return [...new Uint8Array(await image.arrayBuffer())]
  })
  // The wait starts before the click and is awaited after it; otherwise the event could pass
  // unseen.
  const chooser = page.waitForEvent('filechooser')
  await form.getByRole('button', { name: 'Upload Image' }).click()
  await (await chooser).setFiles({ name: 'IMG_01.JPG', mimeType: 'image/jpeg', buffer: Buffer.from(photo) })
  const image = form.getByRole('img', { name: 'Subcategory' })
  await expect(image).toHaveAttribute('src', /IMG_01\.webp$/)
  // Scaled down from 2400. The width reads 0 until the image has loaded, hence the poll.
  await expect.poll(() => image.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBe(2048)
  // Cancel closes the form without Update, and the row has the image all the same: the upload is
  // saved by itself.
  await form.getByRole('button', { name: 'Cancel' }).click()
  await expect(row(page, 'Rolls').locator('img')).toHaveAttribute('src', /IMG_01\.webp$/)
})

test('whoever narrows down what the store sells reads what shoppers will miss', async ({ page }) => {
  const store = await openStore()
  const category_id = await categoryId(store, 'Bakery')
  // `shelve` returns a function that finds goods by name, hence the second call.
  const { product } = (await shelve(store, [{ name: 'Rye Loaf', price: 5 }]))('Rye Loaf')
  // The question further down counts this product, so it has to be both in the category that is
  // dropped and online.
  await store.client
    .from('products')
    .update({ category_id, is_online_enabled: true })
    .eq('id', product)
    .throwOnError()
  await signIn(page, store, '/categories')
  await page.getByRole('button', { name: 'Choose what you sell' }).click()
  const picker = page.getByRole('dialog', { name: 'What do you actually sell?' })
  await picker.getByLabel('Search categories').fill('Bakery')
  await picker.getByRole('checkbox', { name: 'Bakery' }).click()
  await picker.getByRole('button', { name: 'Save selection' }).click()
  // Save selection doesn't finish the job yet: the change is reported, and the picker closes,
  // after this question is answered.
  const question = page.getByRole('alertdialog', { name: 'Take 1 product offline?' })
  await page.waitForTimeout(500)
  await question.getByRole('button', { name: 'Turn off' }).click()
  await expect(page.getByText('Categories updated')).toBeVisible()
  await expect(picker).toBeHidden()
})
