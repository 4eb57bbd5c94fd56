/*
 * Checks that products a shopper goes on to are counted from past sales and from carts alike. One
 * customer's dated purchases and two cart sessions are written to a test database, and recommend
 * is then asked what follows the kettle.
 */
import { afterAll, expect, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { addPastSale, addProduct } from '../../testing/past-sales.ts'
import { openShop } from '../../testing/shops.ts'
import { recommend } from './recommendations.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())

test('what shoppers go on to is counted from their purchases and their carts', async () => {
  const { id } = await openShop(backend, 'Corner')
  // The store's id is put in front, so the values of a caller start at $2.
  const sql = (text: string, ...values: unknown[]) =>
    backend.database.query<{ id: string }>(text, [id, ...values])
  const add = async (name: string) => {
    const [variant] = await addProduct(backend, id, { name, variants: [{ name, price: 5, cost: 1 }] })
    if (!variant) throw new Error('no variant')
    return variant
  }
  const [kettle, cup, tray] = [await add('Kettle'), await add('Cup'), await add('Tray')]
  const [ada] = await sql(`insert into customers (store_id, name) values ($1, 'Ada') returning id`)
  const sell = (variant: typeof kettle, day: number) =>
    addPastSale(backend, id, { variant, customerId: ada?.id, at: new Date(2026, 0, day).toISOString() })
  await sell(tray, 1)
  await sell(kettle, 2)
  await sell(cup, 3)
  // Products stand in the order of adding, and their index becomes an offset in minutes: in
  // session one the kettle is added at now and the cup a minute later.
  for (const [session, ...products] of [
    ['one', kettle, cup],
    ['two', tray, kettle],
  ] as const)
    for (const [place, { productId }] of products.entries())
      await sql(
        `insert into shopping_carts (store_id, session_id, product_id, quantity, unit_price, total_price, created_at)
         values ($1, $2, $3, 1, 5, 5, now() + $4::int * interval '1 minute')`,
        session,
        productId,
        place,
      )
  // Ada and session one had the cup after the kettle, two of the three who had a kettle. The tray
  // came before it both times, so it isn't listed.
  expect(await recommend(backend, id, { type: 'next', productId: kettle.productId, limit: 5 })).toEqual({
    recommendations: [
      { productId: cup.productId, score: 0.6667, reason: 'Bought or added next by 2 shoppers' },
    ],
    fallbackUsed: null,
  })
})
