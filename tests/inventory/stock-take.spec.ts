/*
 * Drives the bulk-edit grid in a browser while sales and deliveries reach the same store through
 * the database client. The long test books 300 products at 40 each, lets some shelves hold more or
 * less than that, and types the real counts shelf by shelf. It then answers the dialog about
 * doubtful counts until the page has saved. Its yardstick is look, which takes what was found at
 * first, less what was sold, plus what was delivered. The shorter tests cover a count equal to an
 * old number, a mouse drawn across a box, and a pasted column.
 */
import { expect, expectAccessible, type FreshStore, signIn, test } from '../support/fixtures.ts'
import { expectStock, openTill, sellForCash, shelve } from '../support/shop.ts'

const PRODUCTS = 300
const SHELF = 30
const BOOKED = 40
const COST = 40
/** What the system is wrong by, where it is; more than the tills sell of one product. */
const CARTON = 15
const DELIVERED = 60

interface Goods {
  variant: string
  name: string
  /** On the shelf before the first sale. */
  found: number
}

/**
 * Writes 12 batches of 25 and joins the answer to the names by index, so the rows must come back
 * in the order sent. In a batch, indexes 0, 7, 14 and 21 have 55 on the shelf and 3, 10, 17 and 24
 * have 25, against 40 booked, so the differences cancel out.
 */
async function fillShelves({ client, id }: FreshStore): Promise<Goods[]> {
  const goods: Goods[] = []
  for (let from = 0; from < PRODUCTS; from += 25) {
    const names = Array.from({ length: 25 }, (_, at) => `Jar ${String(from + at + 1).padStart(3, '0')}`)
    const { data } = await client
      .rpc('write_product_rows', {
        p_store_id: id,
        p_rows: names.map((name) => ({
          product: { name },
          variants: [{ sku: name, price: 100, cost_price: COST, stock: BOOKED }],
        })),
      })
      .throwOnError()
    for (const [at, name] of names.entries()) {
      const variant = data[at]?.error ? '' : (data[at]?.variant_ids[0] ?? '')
      // A carton is missing here, and one too many there.
      goods.push({ variant, name, found: BOOKED + (at % 7 === 0 ? CARTON : at % 7 === 3 ? -CARTON : 0) })
    }
  }
  return goods
}

test('a stock take while the shop sells ends with what is on the shelves, also in the books', async ({
  page,
}) => {
  test.slow()
  const store = await openTill()
  const { client, id } = store
  const goods = await fillShelves(store)
  const delivered = new Set<string>()

  /** What somebody who looks at the shelves sees. */
  async function look(): Promise<Map<string, number>> {
    const { data } = await client
      .from('sale_items')
      .select('inventory_id, quantity')
      .eq('store_id', id)
      .throwOnError()
    // Keyed by variant because the sale lines carry that id. The result is keyed by name because
    // that is what the page shows.
    const shelf = new Map(goods.map(({ variant, name, found }) => [variant, { name, left: found }]))
    for (const { inventory_id, quantity } of data) {
      const row = shelf.get(inventory_id ?? '')
      if (row) row.left -= quantity
    }
    // Jar 001 is found with 55, so one sale and the delivery make it 55 - 1 + 60 = 114.
    return new Map(
      Array.from(shelf, ([variant, { name, left }]) => [
        name,
        left + (delivered.has(variant) ? DELIVERED : 0),
      ]),
    )
  }

  let customers = 0
  /** Four tills at work while something else goes on. */
  const whileTheShopSells = (work: Promise<unknown>) =>
    Promise.all([
      work,
      ...[0, 1, 2, 3].map(async () => {
        for (let sales = 0; sales < 5; sales++) {
          // 37 and 300 share no factor, so the picks 0, 37, 74, 111 and so on don't repeat within
          // 300 sales. The 11 rounds of 20 make 220. The counter goes up before the await, so two
          // tills can't draw the same number.
          const sold = goods[(customers++ * 37) % PRODUCTS]
          if (sold) await sellForCash(store, { product: '', ...sold }, 100, { total: 100 })
        }
      }),
    ])

  /** Down the column, with what the keeper saw on these shelves. */
  async function typeCounts(from: number, shelves: ReadonlyMap<string, number>) {
    for (const { name } of goods.slice(from, from + SHELF)) {
      // Enter in the box above must have brought the focus here, with the old number marked.
      // Otherwise the inserted text would join the old digits instead of replacing them.
      await expect(page.getByLabel(`Stock of ${name}`)).toBeFocused()
      await page.keyboard.insertText(String(shelves.get(name)))
      await page.keyboard.press('Enter')
    }
  }

  async function receiveDelivery() {
    for (const { variant } of goods.filter((_, at) => at % 11 === 0)) {
      const change = { p_variant_id: variant, p_changes: { stock_change: DELIVERED } }
      await client.rpc('change_variant_stock', { p_store_id: id, ...change }).throwOnError()
      delivered.add(variant)
    }
  }

  await signIn(page, store, '/inventory/bulk-edit')
  await page.getByLabel('Stock of Jar 001').selectText()
  for (let from = 0; from < PRODUCTS; from += SHELF) {
    // The look is finished before the typing and the sales of this round begin, so a typed count
    // can be older than a sale that the system already knows of.
    await whileTheShopSells(typeCounts(from, await look()))
    // Happens once, after the shelf that starts at 150, when 180 products have been typed and 120
    // haven't. A shelf size that doesn't divide 150 would skip the delivery altogether.
    if (from === PRODUCTS / 2) await receiveDelivery()
  }

  const question = page.getByRole('dialog', { name: 'What is on the shelf?' })
  const allSaved = page.getByRole('button', { name: 'Save all', exact: true })
  async function lookAgain() {
    const shelves = await look()
    for (const row of await question.locator('tbody tr').all()) {
      const name = await row.getByRole('cell').first().innerText()
      await row.getByRole('textbox').fill(String(shelves.get(name)))
    }
  }
  await page.getByRole('button', { name: /^Save all/ }).click()
  await expect(question).toBeVisible()
  // The tills sell on while the answers are typed, so saving them may raise the question again.
  // The loop below then looks anew, with the tills at rest.
  await whileTheShopSells(lookAgain())
  while (await question.isVisible()) {
    // Held as an element, because a following question matches the same locator and could be taken
    // for this one still being open.
    const answered = await question.elementHandle()
    await question.getByRole('button', { name: 'Save' }).click()
    await answered?.waitForElementState('hidden')
    await expect(question.or(allSaved)).toBeVisible()
    if (await question.isVisible()) await lookAgain()
  }
  await expect(page.getByText('Changes saved')).toBeVisible()

  const { data } = await client.from('inventory_view').select('name, stock').eq('store_id', id).throwOnError()
  expect(new Map(data.map(({ name, stock }) => [name, stock]))).toEqual(await look())

  // 300 × 40 booked, plus 28 × 60 delivered, less 220 sold, is 13,460 pieces, or 538,400 at cost.
  const worth = COST * data.reduce((units, { stock }) => units + stock, 0)
  /** As if all sales, of one piece each, were posted: the open page does ten at a time. */
  const inBooks = async () => {
    const [account, waiting] = await Promise.all([
      client
        .from('account_balances')
        .select('current_balance')
        .match({ store_id: id, account_code: '1201' })
        .single(),
      client.from('sales').select('id').eq('store_id', id).neq('accounting_status', 'complete'),
    ])
    // A waiting sale hasn't lowered the account yet, so its cost comes off here: with ten waiting,
    // 538,800 - 400 = 538,400. The two reads aren't one snapshot, so a posting between them can
    // upset a single result. The poll tries again.
    return (account.data?.current_balance ?? 0) - COST * (waiting.data?.length ?? 0)
  }
  await expect.poll(inBooks, { timeout: 60_000 }).toBe(worth)
})

test('the grid shows what is sold meanwhile, and asks about a count that is the number from before', async ({
  page,
}) => {
  const store = await openTill()
  const goods = await shelve(store, [
    { name: 'Jar', price: 100, stock: 8 },
    { name: 'Mug', price: 100, stock: 8 },
  ])
  await signIn(page, store, '/inventory/bulk-edit')
  const stockOf = (name: string) => page.getByLabel(`Stock of ${name}`)
  // Clicked before the sales, so that the number changes from 8 to 7 under the mark. If the update
  // dropped the mark, the typed 8 would stand beside the 7.
  await stockOf('Jar').click()
  for (const name of ['Jar', 'Mug']) await sellForCash(store, goods(name), 100, { total: 100 })
  for (const name of ['Jar', 'Mug']) await expect(stockOf(name)).toHaveValue('7')
  await expect(page.getByRole('button', { name: 'Save all', exact: true })).toBeDisabled()
  // The click has marked the number, so that this takes its place.
  await page.keyboard.insertText('8')
  await page.getByRole('button', { name: 'Save all (1)' }).click()
  const question = page.getByRole('dialog', { name: 'What is on the shelf?' })
  // 8 is what the grid showed before the sale, so it may be a count from before it or a true one.
  // Saving the answer unchanged keeps 8.
  await expect(question).toBeVisible()
  await expectAccessible(page)
  await question.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Changes saved')).toBeVisible()
  await expectStock(store, goods('Jar'), 8)
  await expectStock(store, goods('Mug'), 7)
  await expect(stockOf('Mug')).toHaveValue('7')

  // A count that is the number on the screen is one too.
  await stockOf('Mug').selectText()
  await page.keyboard.insertText('7')
  await expect(page.getByRole('button', { name: 'Save all (1)' })).toBeEnabled()
})

test('a number that the mouse is drawn over stays in its box', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Jar', price: 100 }])
  await signIn(page, store, '/inventory/bulk-edit')
  const price = page.getByLabel('Price of Jar')
  const cost = page.getByLabel('Cost of Jar')
  // At first it isn't marked, then the click has marked it.
  for (const typed of ['120', '130']) {
    if (typed === '130') await price.click()
    // Waits until the page stands still.
    await price.hover({ position: { x: 4, y: 12 } })
    const to = await cost.boundingBox()
    if (!to) throw new Error('The cost is not on the page')
    await page.mouse.down()
    // Ends in the middle of the cost box, yet the typing must go to the price and leave the cost
    // at 1.
    await page.mouse.move(to.x + to.width / 2, to.y + to.height / 2, { steps: 8 })
    await page.mouse.up()
    await page.keyboard.insertText(typed)
    await expect(price).toHaveValue(typed)
    await expect(cost).toHaveValue('1')
    await cost.focus()
  }

  // A click whose mouse slips over a part of a digit still means the whole number.
  const box = await price.boundingBox()
  if (!box) throw new Error('The price is not on the page')
  // Eight starting points, 8 to 36 pixels into the box, each drawn 3 pixels on. If just the 4 of
  // 140 were marked, typing would make 11400.
  for (let x = box.x + 8; x < box.x + 40; x += 4) {
    await page.mouse.move(x, box.y + box.height / 2)
    await page.mouse.down()
    await page.mouse.move(x + 3, box.y + box.height / 2)
    await page.mouse.up()
    await page.keyboard.insertText('140')
    await expect(price).toHaveValue('140')
    await cost.focus()
  }
})

test('a column that is pasted into one box is no number of millions', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Jar', price: 100 }])
  await signIn(page, store, '/inventory/bulk-edit')
  const price = page.getByLabel('Price of Jar')
  await price.click()
  // A paste event made by a script inserts nothing by itself, so the value comes from the page's
  // own handler. A one-line input that merely drops the line breaks would hold 205215225.
  await price.evaluate((field) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', '205\r\n215\r\n225\r\n')
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await expect(price).toHaveValue('205; 215; 225')
  await expect(price).toHaveAttribute('aria-invalid', 'true')
})
