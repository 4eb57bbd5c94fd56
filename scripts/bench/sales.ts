/*
 * Lets several tills sell the same few products at once and checks that sales and stock agree
 * afterwards. benchSales fills the shop, runs the tills as concurrent loops in one process and
 * then counts sales, checkouts and missing stock in the database itself. The tills share the list
 * of goods and the array of times. Totals that don't match throw, so the result lines appear just
 * for a run that adds up.
 */
import { setImmediate } from 'node:timers/promises'
import { openTestBackend } from '../../backend/testing/backend.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openShop } from '../../backend/testing/shops.ts'

/** Just what the sales take of each product. */
const STOCK = 40
/**
 * One statement makes a product, its variant and its stock row, each step using the ids of the one
 * before. The product's id serves as the sku, and the price of 3 is the one the tills charge.
 */
const GOODS = `
with p as (insert into products (store_id, name) select $1, 'Product ' || n from generate_series(1, 20000) n returning id),
  v as (insert into product_variants (store_id, product_id, sku, price) select $1, id, id, 3 from p returning id)
insert into inventory_tracking (store_id, variant_id, stock) select $1, id, ${STOCK} from v`

const TILLS = 8
/**
 * Together with LINES this decides STOCK: 200 sales of 10 units over 50 products take 40 of each.
 * Changing one of them means changing STOCK too.
 */
const SALES = 200
const LINES = 10

/** 8 tills commit 200 sales of 10 lines on the same 50 of 20,000 products; none may be lost and no unit sold twice. */
export async function benchSales(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  try {
    const { database } = backend
    const shop = await openShop(backend, 'Bench')
    await database.query(GOODS, [shop.id])
    await database.script('analyze')
    const goods = await database.query<{ id: string }>(
      'select id from product_variants order by sku limit 50',
    )

    const times: number[] = []
    async function till(tillIndex: number): Promise<void> {
      const client = backend.client(shop.token)
      // Each till starts at its own number and steps by the count of tills, so no sale is made by
      // two: till 0 makes sales 0, 8, 16 and so on to 192, which is 25 of the 200.
      for (let sale = tillIndex; sale < SALES; sale += TILLS) {
        // The ten lines are ten different products, since line * 3 runs from 0 to 27: sale 1 takes
        // places 7, 10, 13 up to 34. As 7 and 50 share no factor, the 200 sales load all 50
        // products evenly.
        const items = Array.from({ length: LINES }, (_, line) => ({
          variant_id: goods[(sale * 7 + line * 3) % goods.length]?.id ?? '',
          quantity: 1,
          price: 3,
        }))
        const began = performance.now()
        // Every sale has a fresh checkout key, and its total of 30 matches its items. A refused
        // sale throws, which ends the bench.
        await client
          .rpc('create_pos_sale', {
            p_store_id: shop.id,
            p_payload: {
              checkout_key: crypto.randomUUID(),
              items,
              total: 3 * LINES,
              payment_method: 'cash',
              payment_provider: 'cash',
            },
          })
          .throwOnError()
        times.push(performance.now() - began)
        // In one process a till that never pauses would keep the others from being heard.
        await setImmediate()
      }
    }
    const began = performance.now()
    await Promise.all(Array.from({ length: TILLS }, (_, tillIndex) => till(tillIndex)))
    const seconds = (performance.now() - began) / 1000
    // Units sold are worked out from the stock that is left, not from the sale lines. The counts
    // are cast because Postgres counts in bigint, while the check below compares plain numbers
    // strictly.
    const [totals] = await database.query<{ sales: number; checkouts: number; sold: number; lowest: number }>(
      `select (select count(*)::integer from sales) as sales, (select count(distinct checkout_key)::integer from sales) as checkouts,
         sum(${STOCK} - stock)::integer as sold, min(stock) as lowest from inventory_tracking`,
    )
    if (totals?.sales !== SALES || totals.sold !== SALES * LINES) {
      throw new Error(
        `${totals?.sales} sales with ${totals?.sold} units came of ${SALES} with ${SALES * LINES}`,
      )
    }
    // Distinct checkout keys tell lost from doubled sales: 200 sales with 199 keys would read as 1
    // lost and 1 twice.
    return [
      `${SALES} sales of ${LINES} lines by ${TILLS} tills at once: ${seconds.toFixed(1)} s, ${((1000 * seconds) / SALES).toFixed(1)} ms a sale`,
      `${SALES - totals.checkouts} lost, ${totals.sales - totals.checkouts} twice, ${totals.sold} units sold, the lowest stock is ${totals.lowest}`,
      `The slowest was answered after ${Math.max(...times).toFixed(0)} ms.`,
    ]
  } finally {
    await backend.close()
  }
}
