/*
 * Checks the sales history and the sold items by calling their functions against a test backend
 * whose database is filled with plain SQL. One backend serves all the tests: beforeAll opens it,
 * fills two shops and only then imports the modules under test. Rows added by a test stay, so
 * tests that need more sales put them in the rival shop or in a shop of their own, and the main
 * shop keeps its five. What can be read depends on the token last given to actAs.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let rival: Shop
/**
 * Only the types are imported up here. The module itself is loaded at the end of beforeAll, once
 * the backend is open.
 */
let history: typeof import('./sales-history-service.ts')
let sold: typeof import('./sold-items.ts')

const JANE = '00000000-0000-4000-8000-00000000000a'
const BEN = '00000000-0000-4000-8000-00000000000b'

interface PastSale {
  /**
   * The totals are powers of two, so a sum tells which sales went into it: 17 can only be 1 and
   * 16, and 10 only 2 and 8.
   */
  total: number
  created_at: string
  customer?: string
  created_by?: string
  processed_by_name?: string
  user_store_role?: string
  /**
   * A string here is written as a JSON string and not as an array, which gives the offers kept as
   * a text.
   */
  applied_promotions?: { id: string }[] | string
  applied_campaigns?: string
  used_gift_cards?: { id: string }[]
}

/** Sales from the newest to the oldest, by their totals. */
const SALES: PastSale[] = [
  {
    total: 1,
    created_at: '2026-05-10T20:30:40Z',
    created_by: JANE,
    processed_by_name: 'Jane Doe',
    user_store_role: 'manager',
  },
  {
    total: 2,
    created_at: '2026-05-10T06:00:00Z',
    customer: 'Ada Byron',
    applied_promotions: [{ id: 'p' }, { id: 'q' }],
  },
  {
    total: 4,
    created_at: '2026-05-09T09:00:00Z',
    created_by: BEN,
    processed_by_name: 'Ben',
    used_gift_cards: [{ id: 'g' }],
  },
  {
    total: 8,
    created_at: '2026-05-08T09:00:00Z',
    customer: 'Gone',
    applied_promotions: '[{"id": "p"}]',
    applied_campaigns: '[',
  },
  {
    total: 16,
    created_at: '2026-05-07T09:00:00Z',
    created_by: JANE,
    processed_by_name: 'Jane',
    user_store_role: 'cashier',
  },
]

/**
 * Inserts the sales one after another, giving each sale that names a customer a new customer row.
 */
async function sell(store: Shop, sales: PastSale[]) {
  for (const {
    customer,
    applied_promotions = [],
    applied_campaigns = [],
    used_gift_cards = null,
    ...sale
  } of sales) {
    // The name 'Gone' makes a customer who is already deleted. Without a name the list is empty,
    // so buyer is undefined and the sale gets a null customer_id.
    const [buyer] = customer
      ? await backend.database.query<{ id: string }>(
          `insert into customers (store_id, name, deleted_at) values ($1, $2, case when $2 = 'Gone' then now() end) returning id`,
          [store.id, customer],
        )
      : []
    // The promotions total equals the sale's total even where no promotion applied, so the
    // marketing sums show which sales were counted.
    const row = {
      ...sale,
      store_id: store.id,
      customer_id: buyer?.id ?? null,
      payment_method: 'cash',
      applied_promotions,
      applied_campaigns,
      used_gift_cards,
      discount_breakdown: { promotions_total: sale.total, gift_cards_total: used_gift_cards ? 1 : 0 },
    }
    // Keys missing from the JSON become null, so a sale without created_by has no seller. The
    // columns are listed so that the others, such as id, get their defaults instead of those
    // nulls.
    await backend.database.query(
      `insert into sales (store_id, customer_id, created_by, processed_by_name, user_store_role, total, payment_method, created_at,
         applied_promotions, applied_campaigns, used_gift_cards, discount_breakdown)
       select store_id, customer_id, created_by, processed_by_name, user_store_role, total, payment_method, created_at,
         applied_promotions, applied_campaigns, used_gift_cards, discount_breakdown from jsonb_populate_record(null::sales, $1)`,
      [JSON.stringify(row)],
    )
  }
}

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  await backend.database.query(
    `insert into users (id, email, name) values ($1, 'jane@x.test', 'Jane'), ($2, 'ben@x.test', 'Ben')`,
    [JANE, BEN],
  )
  await sell(shop, SALES)
  // The rival has a sale from the start, so an empty answer about it cannot come from an empty
  // shop.
  await sell(rival, SALES.slice(0, 1))
  history = await import('./sales-history-service.ts')
  sold = await import('./sold-items.ts')
})
afterAll(() => backend.close())
// Some tests act as another shop. Setting the token here spares them from switching back.
beforeEach(() => {
  actAs(backend, shop.token)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const totals = async (filter: Parameters<typeof history.getSalesPage>[1], page = 1) =>
  (await history.getSalesPage(shop.id, filter, page)).map((sale) => sale.total)

// The clock case turns on minutes: in Nairobi, three hours ahead of UTC, the sales made at 09:00Z
// fall at 12:00, one minute before the start. The sale of 8 is not among those without a customer,
// as it still has the id of a deleted one.
test.each([
  ['nothing', {}, [1, 2, 4, 8, 16]],
  ['moments, both included', { from: '2026-05-08T09:00:00Z', until: '2026-05-10T06:00:00Z' }, [2, 4, 8]],
  ['a person', { user_id: JANE }, [1, 16]],
  // 20:30:40 in UTC is 23:30:40 there, which still counts as 23:30.
  ['the hour by a clock', { clock_start: '12:01', clock_end: '23:30', time_zone: 'Africa/Nairobi' }, [1]],
  ['hours over midnight', { clock_start: '22:00', clock_end: '06:00', time_zone: 'UTC' }, []],
  ['a part of a seller’s name', { search: 'jane d' }, [1]],
  ['no customer', { search: 'WALK' }, [1, 4, 16]],
  ['a customer', { search: 'byron' }, [2]],
  ['a customer who was deleted', { search: 'gone' }, []],
  ['what would be a pattern', { search: '%' }, []],
  ['any marketing', { marketing: 'all' }, [2, 4, 8]],
  ['two offers of one kind', { marketing: 'multiple' }, [2]],
  ['promotions, also those kept as a text', { marketing: 'promotions' }, [2, 8]],
  ['campaigns, where an unreadable text is none', { marketing: 'campaigns' }, []],
  ['gift cards', { marketing: 'giftcards' }, [4]],
])('sales are found by %s', async (_, filter, found) => {
  // Five sales fit on one page, so the page, the count and the full reading must agree. The lists
  // are compared in order, which also checks that the newest comes first.
  expect(await totals(filter)).toEqual(found)
  expect(await history.countSales(shop.id, filter)).toBe(found.length)
  expect((await history.getAllSales(shop.id, filter)).map((sale) => sale.total)).toEqual(found)
})

test('a sale is found by its id and by that of a customer who was deleted', async () => {
  // The fourth newest is the sale of 8, whose customer is deleted: the name no longer finds it,
  // but the ids do.
  const [, , , sale] = await history.getSalesPage(shop.id, {}, 1)
  expect(await totals({ search: sale?.id.slice(-12).toUpperCase() })).toEqual([8])
  expect(await totals({ search: sale?.customer_id ?? '' })).toEqual([8])
})

test('pages follow each other without gaps', async () => {
  // All thirty share one moment, so the time alone cannot order them and the pages depend on a
  // steady order among equals.
  const many = Array.from({ length: 30 }, (_, at) => ({ total: at, created_at: '2026-01-01T00:00:00Z' }))
  await sell(rival, many)
  actAs(backend, rival.token)
  const pages = [await history.getSalesPage(rival.id, {}, 1), await history.getSalesPage(rival.id, {}, 2)]
  // The rival's first sale and these thirty make 31, which is 25 and 6. The lengths would also fit
  // if one sale came twice and another was missed, hence the count of distinct ids.
  expect(pages.map((page) => page.length)).toEqual([25, 6])
  expect(new Set(pages.flat().map(({ id }) => id)).size).toBe(31)
})

test('a file has each sale once, whatever the device’s clock says and the tills sell meanwhile', async () => {
  const busy = await openShop(backend, 'Busy')
  // The moment is an SQL expression put into the statement, so it can use n, the number of the
  // row.
  const add = (count: number, at: string) =>
    backend.database.query(
      `insert into sales (store_id, total, payment_method, created_at) select $1, n, 'cash', ${at} from generate_series(1, ${count}) n`,
      [busy.id],
    )
  // Ahead of this clock, and more at one moment than a batch holds.
  await add(4100, `now() + interval '1 hour' + least(n, 1500) * interval '1 microsecond'`)
  // From n = 1500 on, 2601 sales share the newest moment. The first batch takes 2000 of them, the
  // second the other 601 and 1399 older ones, and the third the last 100.
  actAs(backend, busy.token)
  const sold: Promise<unknown>[] = []
  // Each batch sets off a newer sale that is not waited for. It lies after the moment the next
  // batch reads up to, so it neither shifts the offset nor gets into the result. The promises are
  // collected to be settled before the test ends.
  const sales = await history.getAllSales(busy.id, {}, () => sold.push(add(1, `now() + interval '2 hours'`)))
  await Promise.all(sold)
  expect([sales.length, new Set(sales.map(({ id }) => id)).size]).toEqual([4100, 4100])
})

// Jane's sales of 1 and 16 carry different names and roles, and those of the newer one win. The
// sales of 2 and 8 have no seller and are added up as System.
test('people are ranked by what they sold, under the name and role of their newest sale', async () => {
  const people = await history.computeUserStats(shop.id, {})
  expect(
    people.map(({ name, role, transactions, totalSales }) => [name, role, transactions, totalSales]),
  ).toEqual([
    ['Jane Doe', 'manager', 2, 17],
    ['System', 'N/A', 2, 10],
    ['Ben', 'N/A', 1, 4],
  ])
  expect(people[0]?.avgTransaction).toBe(8.5)
  // Sales without a seller offer no choice here, and Ben, who has no role, gets no brackets.
  expect(await history.getSellers(shop.id)).toEqual([
    { value: BEN, label: 'Ben' },
    { value: JANE, label: 'Jane (cashier)' },
  ])
})

// The sales of 2, 4 and 8 have marketing, so promotions give 14, and the one gift card adds 1. The
// count of 5 leaves the marketing filter out.
test('marketing is summed over the sales that have it, and set against all', async () => {
  expect(await history.getMarketingSummary(shop.id, { marketing: 'all' })).toMatchObject({
    totalTransactions: 3,
    totalTransactionsCount: 5,
    promotionDiscount: 14,
    giftCardDiscount: 1,
    totalMarketingDiscount: 15,
  })
})

// The token is still that of the main shop. Asking with the rival's id gives empty answers, not an
// error.
test('another store’s sales stay hidden', async () => {
  expect(await history.getSalesPage(rival.id, {}, 1)).toEqual([])
  expect(await history.countSales(rival.id, {})).toBe(0)
  expect(await history.getSellers(rival.id)).toEqual([])
  expect(await sold.loadSoldItems(rival.id, { period: 'custom', customStart: '', customEnd: '' })).toEqual([])
})

describe('sold items', () => {
  const ALL = { period: 'custom', customStart: '', customEnd: '' } as const

  test('are summed by variant, with the names of deleted products and of what has none', async () => {
    const { database } = backend
    const [sale] = await history.getSalesPage(shop.id, {}, 1)
    const variant = async (name: string, sku: string) => {
      const [row] = await database.query<{ id: string }>(
        `with p as (insert into products (store_id, name) values ($1, $2) returning id)
         insert into product_variants (store_id, product_id, name, sku, price, is_default) select $1, id, 'Default', $3, 1, true from p returning id`,
        [shop.id, name, sku],
      )
      return row?.id
    }
    const [tea, gone] = [await variant('Tea', 'TEA'), await variant('Gone', 'GONE')]
    // A line without a variant id is known only by the name in its items.
    const line = (id: string | undefined, quantity: number, subtotal: number, name = '') =>
      database.query(
        `insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal, items, created_at)
         values ($1, $2, $3, $4, 1, $5, jsonb_build_object('name', $6::text), '2026-05-10T12:00:00')`,
        [shop.id, sale?.id, id, quantity, subtotal, name],
      )
    await line(tea, 2, 20)
    await line(tea, 1, 7)
    await line(gone, 0, 5)
    // Negative quantities give Delivery -1 and Fitting -2, so sorting by quantity has one possible
    // order: 3, 0, -1, -2.
    for (const text of ['Fitting', 'Delivery', 'Fitting']) await line(undefined, -1, 1, text)
    // Deleted only after it was sold, so its name and SKU must still be found.
    await database.query('update product_variants set deleted_at = now() where id = $1', [gone])

    const items = await sold.loadSoldItems(shop.id, ALL)
    // Tea adds up to 3 pieces and 27 in revenue, so 9 on average over two lines. Gone has a
    // quantity of 0, for which the average is 0 and not a division by zero.
    expect(sold.shownSoldItems(items, '', 'quantity')).toEqual([
      expect.objectContaining({
        product_name: 'Tea',
        total_quantity_sold: 3,
        total_revenue: 27,
        average_price: 9,
        times_sold: 2,
      }),
      expect.objectContaining({ product_name: 'Gone', product_sku: 'GONE', average_price: 0 }),
      expect.objectContaining({ product_name: 'Delivery', product_sku: 'N/A', times_sold: 1 }),
      expect.objectContaining({ product_name: 'Fitting', category_name: 'Uncategorized', times_sold: 2 }),
    ])
    // No product here has a category, so the search matches the fallback text on all four.
    expect(sold.shownSoldItems(items, 'uncat', 'revenue')).toHaveLength(4)
    expect(sold.shownSoldItems(items, 'tea', 'revenue')).toHaveLength(1)
    const day = (date: string) =>
      sold.loadSoldItems(shop.id, { period: 'custom', customStart: date, customEnd: date })
    expect([(await day('2026-05-10')).length, (await day('2026-05-12')).length]).toEqual([4, 0])
  })
})
