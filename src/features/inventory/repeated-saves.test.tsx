// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { answerConflicts } from '@/shared/forms/merged-edits'
import { render } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'
import { actAs, dropNextResponse, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'
import { type BulkAction, bulkReducer, openBulkState } from './bulk/bulk-state.ts'
import { blankVariant } from './editor/variants/variants-form.ts'
import {
  detailsDraftOf,
  type ProductFormSubmission,
  type VariantDraft,
  variantDraftOf,
} from './editor-submissions.ts'
import type { CountAnswers, CountQuestion } from './recount/recount.ts'
import { mugCosting } from './testing/mug.ts'

vi.mock('@/foundation/money/use-currency', async (original) => ({
  ...(await original<object>()),
  // Prices are shown as plain numbers, without a currency.
  useCurrency: () => ({ formatPrice: String }),
}))
const backend = await openTestApp()
// The mocks have to be in place before the dynamic imports below, as vi.doMock affects only
// modules that are loaded after it.
vi.doMock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: shop.id }) }))
/** The keeper stands by the count. */
const askCounts = async (questions: CountQuestion[]): Promise<CountAnswers> =>
  new Map(
    questions.map(({ variant_id, typed, stock, raises }) => [
      variant_id,
      { stock: typed ?? 0, stock_shown: stock, raises_shown: raises },
    ]),
  )
// Counts are answered in code, so no dialog has to be rendered or clicked.
vi.doMock('./recount/use-recount', () => ({ useRecount: () => ({ askCounts }) }))
const { backendClient } = await import('@/foundation/backend/backend-client')
const { setBulkRefreshSuppressed } = await import('@/services/products/product-catalog')
const { getProductById } = await import('@/services/products/product-service')
const { createBulkSaves } = await import('./bulk/bulk-saves.ts')
const { useProductSaves } = await import('./use-product-saves.tsx')

let shop: Shop
let saves: ReturnType<typeof useProductSaves>

/**
 * Exists to run the hook inside React and hand its result to the tests. It renders nothing.
 */
function Editor() {
  const customFields = { validate: async () => ({}), flush: async () => ({}) }
  saves = useProductSaves({ customFields, refreshAfterSave: () => {} })
  return null
}

setBulkRefreshSuppressed(true)
afterAll(() => backend.close())
// The nested beforeEach further down runs after this one, so its tests have a shop and a rendered
// editor as well.
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  actAs(backend, shop.token)
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Editor />
    </QueryClientProvider>,
  )
})

const MUG = mugCosting(1)
const DETAILS = { ...MUG, has_variants: true }
/**
 * Later spreads win, so `rest` can override any of the defaults. The draft has no id unless `rest`
 * gives one, which makes it a new variant.
 */
const draft = (sku: string, rest: Partial<VariantDraft> = {}): VariantDraft => ({
  ...{ ...blankVariant(false), image: '' },
  ...{ sku, price: 9, cost_price: 1, stock: 3, threshold: 0 },
  ...rest,
})

/**
 * Sorted by SKU, which the expected lists below rely on.
 */
async function items() {
  const { data } = await backendClient.from('inventory_view').select('*').eq('store_id', shop.id).order('sku')
  return data ?? []
}
/** The pieces on the inventory account, as each costs 1. */
async function booked() {
  const [row] = await backend.database.query(
    `select balance::int as pieces from chart_of_accounts where store_id = $1 and account_code = '1201'`,
    [shop.id],
  )
  return row?.pieces
}
/**
 * Lowers the stock of every variant in the shop by one, straight in the database. The inventory
 * account isn't touched, so booked() doesn't go down with it.
 */
const sellOne = () =>
  backend.database.query('update inventory_tracking set stock = stock - 1 where store_id = $1', [shop.id])
/**
 * Passes only if the save rejects; one that succeeds fails the test.
 */
const fails = (save: () => Promise<void>) => act(() => expect(save()).rejects.toBeDefined())

describe('a save whose answer was lost', () => {
  // The product is read once, and each save made from it compares with the same `_loaded` values.
  // That is how a page behaves that stays open after a failed save: it still believes in a stock
  // of 3.
  async function editedMug() {
    await act(() => saves.handleAddProduct(MUG))
    const [item] = await items()
    if (!item) throw new Error('the product is gone')
    return (changes: Partial<ProductFormSubmission>) => () =>
      saves.handleUpdateProduct(item, { ...MUG, _loaded: MUG, ...changes })
  }

  // The lost save raises stock and account from 3 to 8, then a sale leaves 7 in stock. Repeating 8
  // changes neither. Typing 10 adds 3 to the 7, which books 11; going back to 3 takes 4 off, which
  // books 4. Counting from the 3 of the page would give other sums.
  test.each([
    ['repeated', { stock: 8, price: 12 }, { stock: 7, price: 12 }, 8],
    ['edited further', { stock: 10, price: 12, brand: 'Kiln' }, { stock: 10, price: 12, brand: 'Kiln' }, 11],
    ['typed back', {}, { stock: 3, price: 9 }, 4],
  ])('counts once when it is %s', async (_, second, stored, pieces) => {
    const save = await editedMug()
    // The write reaches the database and its answer is lost, so the editor can't know that it was
    // stored.
    dropNextResponse('update_product_with_variants')
    await fails(save({ stock: 8, price: 12 }))
    await sellOne()
    await act(save(second))
    expect(await items()).toMatchObject([stored])
    expect(await booked()).toBe(pieces)
  })

  // Four tries in a row: 8 is stored but not answered, the next fails while settling that, 500
  // doesn't arrive, and 9 gets through. Delivering the first request again succeeds without
  // effect, and the late 500 is refused, so stock and account both stay at 9.
  test('counts once however long the line stays bad, and what arrives twice or late changes nothing', async () => {
    const save = await editedMug()
    const deliverAgain = dropNextResponse('update_product_with_variants')
    await fails(save({ stock: 8 }))
    dropNextResponse('settle_product_save')
    await fails(save({ stock: 8 }))
    const deliverLate = dropNextResponse('update_product_with_variants', { arrives: false })
    await fails(save({ stock: 500 }))
    await act(save({ stock: 9 }))
    expect([(await deliverAgain()).ok, (await deliverLate()).ok]).toEqual([true, false])
    expect(await items()).toMatchObject([{ stock: 9 }])
    expect(await booked()).toBe(9)
  })

  // The first try stored A and B under MUG, and the second turns that product into CUP with B, C
  // and D. A is free again, as is the SKU, so the product added next can use both.
  test('makes one product, with the SKU and the units of the last try', async () => {
    const coded = { ...MUG, tracking_mode: 'barcode' as const }
    dropNextResponse('create_product_with_variants')
    await fails(() => saves.handleAddProduct({ ...coded, _scannedBarcodes: ['A', 'B'] }))
    await act(() => saves.handleAddProduct({ ...coded, sku: 'CUP', _scannedBarcodes: ['B', 'C', 'D'] }))
    expect(await items()).toMatchObject([{ sku: 'CUP', stock: 3 }])
    // The next one is another product, and may have the code that was taken out.
    await act(() => saves.handleAddProduct({ ...coded, _scannedBarcodes: ['A'] }))
    expect(await items()).toMatchObject([{ sku: 'CUP' }, { sku: 'MUG', stock: 1 }])
  })

  // The retry renames A, keeps B, leaves out C and adds D. The result must have these three and no
  // C, all under one product id.
  test('makes each variant once, of a new product and of one that there is', async () => {
    const [a, b, c] = [draft('A'), draft('B', { is_default: true }), draft('C')]
    dropNextResponse('create_product_with_variants')
    await fails(() => saves.handleAddVariantProduct(DETAILS, [a, b, c]))
    await act(() => saves.handleAddVariantProduct(DETAILS, [{ ...a, sku: 'A2', stock: 4 }, b, draft('D')]))
    const made = await items()
    expect(made).toMatchObject([
      { sku: 'A2', stock: 4 },
      { sku: 'B', stock: 3, is_default: true },
      { sku: 'D' },
    ])
    expect(new Set(made.map(({ product_id }) => product_id)).size).toBe(1)

    const opened = await getProductById(made[0]?.product_id ?? '', shop.id)
    if (!opened) throw new Error('the product is gone')
    // Four variants at 5 pieces each make the 20 that are booked at the end. If the repeated save
    // added E a second time, both the list and the account would show it.
    const rows = [
      ...opened.variants.map((one) => ({ ...variantDraftOf(one), stock: 5 })),
      draft('E', { stock: 5 }),
    ]
    // Both calls send the same rows, as a second press on Save would.
    const save = () => saves.handleUpdateVariantProduct(opened, detailsDraftOf(opened), rows)
    dropNextResponse('update_product_with_variants')
    await fails(save)
    await act(save)
    // SKU and stock are joined, so 'A25' is variant A2 with 5 pieces.
    expect((await items()).map(({ sku, stock }) => sku + stock)).toEqual(['A25', 'B5', 'D5', 'E5'])
    expect(await booked()).toBe(20)
  })

  // All three start at 3, the lost save makes them 8 and the sale 7. A keeps the 8 typed before
  // and so stays at 7; B and C are counted anew and get their 10 and 3.
  test('of the bulk editor counts once, whatever was typed since', async () => {
    for (const sku of ['A', 'B', 'C']) await act(() => saves.handleAddProduct({ ...MUG, name: sku, sku }))
    let state = openBulkState(await items())
    const dispatch = (action: BulkAction) => {
      state = bulkReducer(state, action)
    }
    const typeStocks = (...stocks: string[]) => {
      for (const [at, { product_id, variants }] of state.groups.entries()) {
        const stock = stocks[at] ?? ''
        // A row whose text doesn't change keeps its `counts`, so typing 8 again for A isn't a new
        // count.
        const typed = variants.map((one) =>
          one.stock === stock ? one : { ...one, stock, counts: one.counts + 1 },
        )
        dispatch({ type: 'change', productId: product_id, change: (now) => ({ ...now, variants: typed }) })
      }
    }
    const saveAll = createBulkSaves(askCounts)
    const save = () => saveAll(state, shop.id, dispatch, () => {})

    typeStocks('8', '8', '8')
    dropNextResponse('write_product_rows')
    // The answer was lost, so the editor reports all three as failed but marks the result as
    // doubtful.
    expect(await save()).toEqual({ saved: 0, failed: ['A', 'B', 'C'], isDoubtful: true })
    await sellOne()
    typeStocks('8', '10', '3')
    expect(await save()).toMatchObject({ saved: 3, failed: [] })
    expect(await items()).toMatchObject([{ stock: 7 }, { stock: 10 }, { stock: 3 }])
    // After a full success nothing is left over from the doubtful save.
    expect([state.stored.size, state.refusals.size]).toEqual([0, 0])
  })
})

describe('a price that a colleague has changed since the page showed it', () => {
  // Stands in for the question to the keeper. It resolves to null unless a test says otherwise,
  // and null makes the editor's save reject without writing.
  const asked = vi.fn<Parameters<typeof answerConflicts>[0]>()
  beforeEach(() => answerConflicts(asked.mockReset().mockResolvedValue(null)))
  const reprice = (price: number) =>
    backend.database.query('update product_variants set price = $2 where store_id = $1', [shop.id, price])

  // The page shows 9 and the colleague made it 15. Saving other fields doesn't ask; typing 12
  // does. 'theirs' keeps 15 and 'mine' stores 12.
  test('is asked about by the editor of a product', async () => {
    await act(() => saves.handleAddProduct(MUG))
    const [item] = await items()
    if (!item) throw new Error('the product is gone')
    const save = (changes: Partial<ProductFormSubmission>) =>
      saves.handleUpdateProduct(item, { ...MUG, _loaded: MUG, ...changes })
    await reprice(15)
    await act(() => save({ brand: 'Kiln', stock: 5 }))
    expect(asked).not.toHaveBeenCalled()

    await fails(() => save({ price: 12 }))
    expect(await items()).toMatchObject([{ price: 15 }])
    asked.mockResolvedValue('theirs')
    takeToasts()
    await act(() => save({ price: 12, cost_price: 2, _changes: ['Price updated to 12'] }))
    // The change list named the price of 12, which wasn't stored, so the toast falls back to the
    // general message.
    expect(takeToasts()).toMatchObject([{ description: 'Mug has been updated' }])
    // Only the price in conflict is given up: the new cost price from the same save is stored.
    expect(await items()).toMatchObject([{ price: 15, cost_price: 2 }])
    asked.mockResolvedValue('mine')
    await act(() => save({ price: 12 }))
    expect(await items()).toMatchObject([{ price: 12 }])
    expect(asked.mock.calls).toEqual([[['price']], [['price']], [['price']]])

    // 8.9996 is 9 when rounded to cents, the price that the page showed, so this doesn't count as
    // a colleague's change and the number of questions stays at 3.
    await reprice(8.9996)
    await act(() => save({ price: 8 }))
    expect(await items()).toMatchObject([{ price: 8 }])
    expect(asked).toHaveBeenCalledTimes(3)
  })

  test('is asked about like a description that they have rewritten', async () => {
    await act(() => saves.handleAddProduct({ ...MUG, description: '<p>Blue</p>' }))
    const [item] = await items()
    if (!item) throw new Error('the product is gone')
    const write = (text: string) => {
      // The brand carries the same text, which shows later that the rest of a save goes through
      // when the description gives way.
      const edited = { description: `<p>${text}</p>`, description_shown: '<p>Blue</p>' }
      return saves.handleUpdateProduct(item, { ...MUG, brand: text, _loaded: MUG, ...edited })
    }
    const stored = () =>
      backend.database.query('select brand, description from products where id = $1', [item.product_id])
    // The stored text is still the one that was shown, so there is nothing to ask. After this the
    // page's Blue is out of date, and writing Red runs into Green.
    await act(() => write('Green'))
    expect(asked).not.toHaveBeenCalled()
    await fails(() => write('Red'))
    asked.mockResolvedValue('theirs')
    await act(() => write('Red'))
    expect(asked.mock.calls).toEqual([[['description']], [['description']]])
    expect(await stored()).toEqual([{ brand: 'Red', description: '<p>Green</p>' }])
  })

  test('is asked about like the category that they have chosen', async () => {
    const categories = await backend.database.query<{ id: string }>(
      `insert into categories (store_id, name) select $1, name from unnest(array['Cups', 'Gifts', 'Sale']) name returning id`,
      [shop.id],
    )
    const [cups = '', gifts = '', sale = ''] = categories.map(({ id }) => id)
    await act(() => saves.handleAddProduct({ ...MUG, category: cups }))
    const [item] = await items()
    if (!item) throw new Error('the product is gone')
    const file = (category: string) =>
      saves.handleUpdateProduct(item, {
        ...MUG,
        brand: 'Kiln',
        _loaded: { ...MUG, category: cups },
        category,
      })
    await act(() => file(gifts))
    // The stored category is no longer the loaded one, but it is the one being saved, so there is
    // no conflict.
    await act(() => file(gifts))
    expect(asked).not.toHaveBeenCalled()
    await fails(() => file(sale))
    asked.mockResolvedValue('theirs')
    await act(() => file(sale))
    expect(await items()).toMatchObject([{ category_id: gifts, brand: 'Kiln' }])
    asked.mockResolvedValue('mine')
    await act(() => file(sale))
    expect(await items()).toMatchObject([{ category_id: sale }])
    expect(asked.mock.calls).toEqual([[['category_id']], [['category_id']], [['category_id']]])
  })

  // Both products get 12 typed, while a colleague sets B to 15. Without an answer neither is
  // saved, not even A, which has no conflict.
  test('is asked about by the bulk editor, which then shows it', async () => {
    for (const sku of ['A', 'B']) await act(() => saves.handleAddProduct({ ...MUG, name: sku, sku }))
    let state = openBulkState(await items())
    const dispatch = (action: BulkAction) => {
      state = bulkReducer(state, action)
    }
    for (const { product_id, variants } of state.groups) {
      const typed = variants.map((one) => ({ ...one, price: '12' }))
      dispatch({ type: 'change', productId: product_id, change: (now) => ({ ...now, variants: typed }) })
    }
    await backend.database.query(`update product_variants set price = 15 where store_id = $1 and sku = 'B'`, [
      shop.id,
    ])
    // Reads `state` at each call, so the second save starts from what the first one left there.
    const save = () => createBulkSaves(askCounts)(state, shop.id, dispatch, () => {})
    expect(await save()).toMatchObject({ saved: 0, failed: [] })
    // Both products still wait to be saved, and the unanswered question isn't recorded as a
    // refusal.
    expect([state.stored.size, state.refusals.size]).toEqual([2, 0])
    asked.mockResolvedValue('theirs')
    await save()
    expect(asked).toHaveBeenLastCalledWith(['price of B'])
    expect(await items()).toMatchObject([{ price: 12 }, { price: 15 }])
    // The grid takes over B's 15, so the page no longer shows the 12 that was given up.
    expect(state.groups.map(({ variants }) => variants[0]?.price)).toEqual(['12', '15'])
    expect(state.stored.size).toBe(0)
  })
})
