// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { click, find, render, type } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import { openShop, type Shop } from '../../../../backend/testing/shops.ts'
import { type BulkAction, bulkReducer, openBulkState } from '../bulk/bulk-state.ts'
import { detailsDraftOf, variantDraftOf } from '../editor-submissions.ts'
import { mugCosting } from '../testing/mug.ts'

vi.mock('@/foundation/money/use-currency', async (original) => ({
  ...(await original<object>()),
  // Prices come out as bare numbers, so no currency setting has to be loaded.
  useCurrency: () => ({ formatPrice: String }),
}))
/**
 * The order from here on matters. vi.doMock isn't hoisted and affects only later imports, so the
 * modules that use the store are imported dynamically after it. The mock reads `shop` when it is
 * called, by which time beforeEach has set it.
 */
const backend = await openTestApp()
vi.doMock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: shop.id }) }))
const { backendClient } = await import('@/foundation/backend/backend-client')
const { setBulkRefreshSuppressed } = await import('@/services/products/product-catalog')
const { addUnitBarcode } = await import('@/services/products/barcode-units')
const { createProduct, getProductById, updateInventoryTracking } = await import(
  '@/services/products/product-service'
)
const { useSaveAllChanges } = await import('../bulk/use-save-all-changes.ts')
const { useProductSaves } = await import('../use-product-saves.tsx')

/**
 * These are shared by all tests: beforeEach replaces the shop, each render of Editors the two hook
 * results, and dispatch the grid.
 */
let shop: Shop
let saves: ReturnType<typeof useProductSaves>
let bulk: ReturnType<typeof useSaveAllChanges>
let grid: ReturnType<typeof openBulkState>
/**
 * The grid lives outside React, so a dispatch is visible to the next line without waiting for a
 * render.
 */
const dispatch = (action: BulkAction) => {
  grid = bulkReducer(grid, action)
}

/**
 * Runs the real saving hooks and renders the dialogs they return, so that a test can answer them
 * by clicking. The custom fields are stubs that neither object nor save anything.
 */
function Editors() {
  const customFields = { validate: async () => ({}), flush: async () => ({}) }
  saves = useProductSaves({ customFields, refreshAfterSave: () => {} })
  bulk = useSaveAllChanges(shop.id, dispatch, () => {})
  return [saves.questions, bulk.recountDialog]
}

setBulkRefreshSuppressed(true)
afterAll(() => backend.close())
// A new shop for each test keeps its rows apart from those of earlier tests in the same database.
// The toasts are emptied last, so that nothing left over counts towards the test.
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Editors />
    </QueryClientProvider>,
  )
  takeToasts()
})

const MUG = mugCosting(1)

/**
 * single() fails unless the shop has exactly one row, so this can't be used once a test has made a
 * second variant.
 */
async function mug() {
  const { data } = await backendClient
    .from('inventory_view')
    .select('*')
    .eq('store_id', shop.id)
    .single()
    .throwOnError()
  return data
}

/** Each opens a product and returns the save of a count typed there. */
const EDITORS = {
  // `_loaded` records the stock at opening, so a later save still tells what the page showed,
  // whatever was sold in between.
  async 'the product editor'() {
    const opened = await mug()
    const _loaded = { ...MUG, stock: opened.stock }
    return (stock: number) =>
      saves.handleUpdateProduct(opened, { ...MUG, _loaded, stock, _changes: [`Stock updated to ${stock}`] })
  },
  // Gives the same count to each variant, which suits these tests because the product has one.
  async 'the variants editor'() {
    const opened = await getProductById((await mug()).product_id, shop.id)
    if (!opened) throw new Error('the product is gone')
    return (stock: number) =>
      saves.handleUpdateVariantProduct(
        opened,
        detailsDraftOf(opened),
        opened.variants.map((one) => ({ ...variantDraftOf(one), stock })),
      )
  },
  // This editor keeps stock as text. The count goes through the reducer first, and the grid is
  // read after that, so the save gets the typed number.
  async 'the bulk editor'() {
    const opened = await mug()
    grid = openBulkState([opened])
    return (stock: number) => {
      dispatch({
        type: 'change',
        productId: opened.product_id,
        change: (now) => ({
          ...now,
          variants: now.variants.map((one) => ({ ...one, stock: String(stock), counts: one.counts + 1 })),
        }),
      })
      return bulk.saveAllChanges(grid)
    }
  },
}

/**
 * The empty act lets pending React updates finish before each look. The text of table cells joins
 * without spaces: 'Mug2825' is the product, 28 before and 25 now.
 */
const shows = (text: string) =>
  vi.waitFor(async () => {
    await act(async () => {})
    expect(document.body.textContent).toContain(text)
  })

/**
 * `type` is given no target, so the field has to be focused first; it is found through the id that
 * its label points to.
 */
async function lookAgain(found: string) {
  const { htmlFor } = find('label', 'On the shelf: Mug') as HTMLLabelElement
  document.getElementById(htmlFor)?.focus()
  await type(found)
}

// The stock goes from 28 to 25 before the first save and to 24 while the dialog is open. The first
// answer, 22, was given beside 25, so it is asked about again beside 24 before it is stored.
test.each(Object.entries(EDITORS))(
  '%s stores what was counted, whatever was sold since it opened',
  async (_, open) => {
    await createProduct({ name: 'Mug' }, { sku: 'MUG', price: 9, cost_price: 1, stock: 28 }, shop.id)
    const sell = async (units: number) =>
      updateInventoryTracking((await mug()).variant_id, { stock_change: -units }, shop.id)
    // Must come before the sale: the editor has to hold the 28 that was in stock when it opened.
    const save = await open()
    await sell(3)
    takeToasts()
    // The save stays pending until the dialog is answered. Awaiting it inside act would hang, so
    // the promise is kept and awaited after the last click.
    let saving = Promise.resolve()
    await act(async () => {
      // As many as are stored now: they were counted before the sale or after it.
      saving = save(25)
    })
    await shows('Mug2825')
    // One more is sold while the keeper looks again.
    await sell(1)
    await lookAgain('22')
    await click('button', 'Save')
    // The new stock gives the dialog a new key and so a new form, which starts from the 22 of the
    // first answer. Nothing has to be typed again.
    await shows('Mug2524')
    expect(await mug()).toMatchObject({ stock: 24 })
    await click('button', 'Save')
    await act(() => saving)
    expect(await mug()).toMatchObject({ stock: 22 })
    // There is one toast for the whole save, and it must not name 25, the count that was given up.
    expect(takeToasts()).toEqual([
      expect.not.objectContaining({ description: expect.stringContaining('25') }),
    ])
  },
)

// 8 less 2 plus 2 is 8 again, so comparing stock alone would find no change. The count of 6 still
// has to be confirmed.
test.each(Object.entries(EDITORS))(
  '%s asks about a count if goods were sold and others came in since, which leaves the same number',
  async (_, open) => {
    await createProduct({ name: 'Mug' }, { sku: 'MUG', price: 9, cost_price: 1, stock: 8 }, shop.id)
    const save = await open()
    for (const stock_change of [-2, 2])
      await updateInventoryTracking((await mug()).variant_id, { stock_change }, shop.id)
    let saving = Promise.resolve()
    await act(async () => {
      saving = save(6)
    })
    await shows('Mug88')
    await click('button', 'Save')
    await act(() => saving)
    expect(await mug()).toMatchObject({ stock: 6 })
    // Nothing has happened since.
    const saveAgain = await open()
    // Awaited in full without a click: had the save asked anything, it would not finish.
    await act(() => saveAgain(9))
    expect(await mug()).toMatchObject({ stock: 9 })
  },
)

/** An online order of two of the mugs; returns how to move it on. */
async function orderTwo() {
  // One statement inserts the order and its item, so the item can take the order's id from the
  // first part.
  const [order] = await backend.database.query<{ id: string }>(
    `with placed as (insert into online_orders (store_id, order_number, total_amount) values ($1, $2, 18) returning id),
     items as (insert into online_order_items (store_id, order_id, variant_id, quantity, product_name, unit_price, total_price)
       select $1, id, $3, 2, 'Mug', 9, 18 from placed)
     select id from placed`,
    [shop.id, `O-${shop.id}`, (await mug()).variant_id],
  )
  // Takes the two mugs out of the stock for sale: 12 becomes 10 in the tests below.
  await backend.database.query('select app.set_order_stock($1, true)', [order?.id])
  return (status: string) => backend.database.query('select app.move_order($1, $2)', [order?.id, status])
}

// Ten mugs are divided into 6 and 4, but one was sold since the page opened. Going back leaves the
// product with its 9; the second try divides those into 5 and 4 and is confirmed.
test('what is sold while new sizes take a product’s place is pointed out before it counts again', async () => {
  await createProduct({ name: 'Mug' }, { sku: 'MUG', price: 9, cost_price: 1, stock: 10 }, shop.id)
  const opened = await getProductById((await mug()).product_id, shop.id)
  const [stored] = opened?.variants ?? []
  if (!opened || !stored) throw new Error('the product is gone')
  const divide = (small: number) =>
    saves.handleUpdateVariantProduct(
      opened,
      detailsDraftOf(opened),
      Object.entries({ S: small, L: 4 }).map(([name, stock]) => {
        // Without an id a draft is a new variant, so the two sizes replace the stored one instead
        // of changing it.
        const { id: _, ...draft } = variantDraftOf(stored)
        return { ...draft, key: name, name, sku: `MUG-${name}`, stock }
      }),
    )
  await updateInventoryTracking(stored.id, { stock_change: -1 }, shop.id)
  let saving: Promise<unknown> = Promise.resolve()
  await act(async () => {
    // Going back rejects the save, which is expected here. The second save has no catch, so a
    // failure there fails the test.
    saving = divide(6).catch(() => {})
  })
  await shows('MUG: 10 when you opened this page, 9 now')
  await click('button', 'Back')
  await act(() => saving)
  expect(await mug()).toMatchObject({ stock: 9 })
  await act(async () => {
    saving = divide(5)
  })
  await shows('Save anyway')
  await click('button', 'Save anyway')
  await act(() => saving)
  const { data } = await backendClient
    .from('inventory_view')
    .select('stock')
    .eq('store_id', shop.id)
    .order('stock')
  expect(data).toEqual([{ stock: 4 }, { stock: 5 }])
})

// Of 12 mugs 2 are ordered, which leaves 10 for sale. The 9 counted include those 2, so 7 are
// stored, and cancelling the order brings them back to 9.
test('goods of online orders are on the shelf, but not for sale, whether they are paid for or not', async () => {
  await createProduct({ name: 'Mug' }, { sku: 'MUG', price: 9, cost_price: 1, stock: 12 }, shop.id)
  const moveTo = await orderTwo()
  const threshold = await updateInventoryTracking((await mug()).variant_id, { threshold: 1 }, shop.id)
  expect(threshold).toMatchObject({ stock: 10, to_pack: 2 })
  const save = await EDITORS['the product editor']()
  let saving = Promise.resolve()
  await act(async () => {
    // Three are missing, and those of the order lie among the others.
    saving = save(9)
  })
  // The number is the same before and now; it is the held goods that raise the question.
  await shows('Mug1010')
  await click('button', 'Save')
  await act(() => saving)
  expect(await mug()).toMatchObject({ stock: 7 })
  await moveTo('cancelled')
  expect(await mug()).toMatchObject({ stock: 9 })
})

// The order was still waiting when the page opened and is being packed at the save, so the 12
// counted are too many. The 10 entered then is stored whole: with 2 still held it would have
// become 8.
test('what was packed for an online order between the count and its save is no longer on the shelf', async () => {
  await createProduct({ name: 'Mug' }, { sku: 'MUG', price: 9, cost_price: 1, stock: 12 }, shop.id)
  const moveTo = await orderTwo()
  const save = await EDITORS['the product editor']()
  await moveTo('processing')
  let saving = Promise.resolve()
  await act(async () => {
    saving = save(12)
  })
  await shows('Mug1010')
  await lookAgain('10')
  await click('button', 'Save')
  await act(() => saving)
  expect(await mug()).toMatchObject({ stock: 10 })
})

// A, B and C are tracked singly, then by number, and one is sold without saying which. After D is
// added four barcodes are listed, and the three that are ticked make the stock 3, while B is
// removed.
test('units that were sold by number don’t come back when they are tracked singly again', async () => {
  const coded = { ...MUG, tracking_mode: 'barcode' as const }
  await act(() => saves.handleAddProduct({ ...coded, _scannedBarcodes: ['A', 'B', 'C'] }))
  await act(async () => saves.handleUpdateProduct(await mug(), { ...MUG, _loaded: { ...coded, stock: 3 } }))
  await updateInventoryTracking((await mug()).variant_id, { stock_change: -1 }, shop.id)
  const opened = await mug()
  expect(opened).toMatchObject({ tracking_mode: 'quantity', stock: 2 })
  await addUnitBarcode('D', opened.variant_id, shop.id)

  let saving = Promise.resolve()
  await act(async () => {
    saving = saves.handleUpdateProduct(opened, { ...coded, _loaded: { ...MUG, stock: 2 } })
  })
  await shows('Which units of Mug are there?')
  // Only the one that was scanned since is ticked, as any of the others may be the one that was sold.
  await click('label', 'D')
  await click('button', 'Save')
  await shows('Tick those that are there.')
  for (const found of ['A', 'C', 'D']) await click('label', found)
  await click('button', 'Save')
  await act(() => saving)
  expect(await mug()).toMatchObject({ tracking_mode: 'barcode', stock: 3 })
  const units = await backendClient
    .from('barcode_inventory')
    .select('barcode')
    .eq('store_id', shop.id)
    .order('barcode')
  expect(units.data).toEqual([{ barcode: 'A' }, { barcode: 'C' }, { barcode: 'D' }])
})

// The order of the answers matters: going back adds nothing, so the second round starts from one
// product and ends with two.
test('a barcode that another product has is pointed out, and kept only if that is meant', async () => {
  await createProduct({ name: 'Syrup' }, { sku: 'SYR', price: 680, barcode: '4006381333931' }, shop.id)
  const add = () => saves.handleAddProduct({ ...MUG, barcode: '4006381333931' })
  const count = async () =>
    (await backendClient.from('products').select('id').eq('store_id', shop.id)).data?.length
  for (const [answer, products] of [
    ['Back', 1],
    ['Save anyway', 2],
  ] as const) {
    let saving: Promise<unknown> = Promise.resolve()
    await act(async () => {
      saving = add().catch(() => {})
    })
    await shows('4006381333931 of Syrup (SYR)')
    await click('button', answer)
    await act(() => saving)
    expect(await count()).toBe(products)
  }
})

// Both codes are refused, but the advice depends on the unit: a sold one needs a new label, one in
// stock has to be removed from its product first.
test('the code of a single unit can’t be given to another product’s, and the reason says what to do', async () => {
  const coded = { ...MUG, tracking_mode: 'barcode' as const }
  await act(() => saves.handleAddProduct({ ...coded, _scannedBarcodes: ['IMEI-1', 'IMEI-2'] }))
  await backend.database.query(`update barcode_inventory set status = 'sold' where barcode = 'IMEI-1'`)
  takeToasts()
  for (const [code, advice] of [
    ['IMEI-1', 'One that you bought back needs a label with a new code.'],
    ['IMEI-2', 'IMEI-2 is in stock as Mug (MUG). If that is wrong, remove it there first.'],
  ]) {
    // A different SKU makes sure that the barcode is what the save is refused for.
    const used = { ...coded, sku: 'USED', _scannedBarcodes: [code ?? ''] }
    await act(() => expect(saves.handleAddProduct(used)).rejects.toThrow())
    expect(takeToasts()).toMatchObject([{ description: expect.stringContaining(advice ?? '') }])
  }
})
