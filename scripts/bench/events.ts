/*
 * Compares the time of a sale in three separate databases: one without event triggers, one with
 * triggers but no consumer for its store, and one whose events are consumed. Each till keeps its
 * own times, and the reported slowdowns are relative to the median of the first. The stores must
 * exist before the triggers are dropped and the consumer is registered, and both must happen
 * before the first sale.
 */
import { openTestBackend, type TestBackend } from '../../backend/testing/backend.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openShop } from '../../backend/testing/shops.ts'
import { figure } from '../figures.ts'

/**
 * The first sales of each till are made but left out of its median, so that start-up costs don't
 * count.
 */
const WARM_UP = 20
const SALES = 300
const LINES = 3

/**
 * One statement makes a product, a variant and its stock for each line, every step fed by the ids
 * the last one returned. The stock of 10,000 covers the 320 sales of a till, which take one piece
 * each.
 */
const GOODS = `
with p as (insert into products (store_id, name) select $1, 'Product ' || n from generate_series(1, ${LINES}) n returning id),
  v as (insert into product_variants (store_id, product_id, sku, price) select $1, id, id, 3 from p returning id)
insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 10000 from v returning variant_id`

/**
 * Trigger names can't be passed as parameters to a drop, so each statement is composed from the
 * catalogue and executed.
 */
const DROP_EVENT_TRIGGERS = `
do $$
declare
  statement text;
begin
  for statement in
    select format('drop trigger %I on %s', tgname, tgrelid::regclass) from pg_trigger where tgname like 'emit%'
  loop
    execute statement;
  end loop;
end $$`

/** A store, and a function that commits one sale in it and notes how long that took. */
async function openTill(backend: TestBackend, name: string) {
  const shop = await openShop(backend, name)
  const goods = await backend.database.query<{ variant_id: string }>(GOODS, [shop.id])
  const client = backend.client(shop.token)
  const times: number[] = []
  async function sell(): Promise<void> {
    const sale = {
      checkout_key: crypto.randomUUID(),
      items: goods.map(({ variant_id }) => ({ variant_id, quantity: 1, price: 3 })),
      total: 3 * LINES,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    const began = performance.now()
    await client.rpc('create_pos_sale', { p_store_id: shop.id, p_payload: sale }).throwOnError()
    times.push(performance.now() - began)
  }
  // The warm-up is cut off before sorting, while the times are still in order of sale. Of the 300
  // left, index 150 is the upper of the two middle values. With 150 or fewer left, the result is
  // NaN.
  return { sell, median: () => times.slice(WARM_UP).sort((a, b) => a - b)[SALES / 2] ?? Number.NaN }
}

/** What events add to a sale. The three tills take turns, so that the machine's load falls on all alike. */
export async function benchEvents(): Promise<string[]> {
  await prepare()
  const backends = await Promise.all([openTestBackend(), openTestBackend(), openTestBackend()])
  const [plain, quiet, withConsumer] = backends
  try {
    const without = await openTill(plain, 'Plain')
    const unheard = await openTill(quiet, 'Quiet')
    const heard = await openTill(withConsumer, 'Subscribed')
    await plain.database.script(DROP_EVENT_TRIGGERS)
    // Both databases get the same consumer, but its query finds a store only where one is called
    // "Subscribed".
    for (const { database } of [quiet, withConsumer])
      await database.query(
        `select app.consumes('bench', $$select id, '*' from stores where store_name = 'Subscribed'$$)`,
      )
    for (let sale = 0; sale < WARM_UP + SALES; sale++)
      for (const till of [without, unheard, heard]) await till.sell()

    // Each sale must have left exactly one job, 320 in all; otherwise the third figure would not
    // measure a consumer of every sale.
    const events = await withConsumer.database.query(`select from app.jobs where name = 'bench'`)
    if (events.length !== WARM_UP + SALES)
      throw new Error(`${WARM_UP + SALES} sales left ${events.length} events`)
    const compareTime = (time: number) =>
      `${time.toFixed(2)} ms, slower by ${figure(100 * (time / without.median() - 1), 10, '%', 1)}`
    return [
      `a sale of ${LINES} lines without events, the median of ${SALES}: ${without.median().toFixed(2)} ms`,
      `with events, in a store without a consumer: ${compareTime(unheard.median())}`,
      `with a consumer of every event: ${compareTime(heard.median())}`,
    ]
  } finally {
    await Promise.all(backends.map((backend) => backend.close()))
  }
}
