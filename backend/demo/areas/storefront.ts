/*
 * Adds two more sellers, each with an owner, a store, a catalogue, stock and opening hours. One
 * seller's rows are written in a single transaction, which hands the store id and products to the
 * picture and logo uploads that follow it.
 */
import type { Demo } from '../demo-context.ts'
import { fitStoresToMode } from '../deployment.ts'
import { uploadLogo, uploadPictures } from '../pictures.ts'
import { insertCatalogue } from '../shelves.ts'
import { openStore } from '../stores.ts'

const SELLERS = [
  {
    goods: 'dunga-pantry',
    name: 'Dunga Pantry',
    code: 'DUNGA1',
    owner: { name: 'Akinyi Odera', email: 'akinyi@dungapantry.test' },
    description: 'Honey, preserves and grains from the farms around the lake.',
    email: 'hello@dungapantry.test',
    phone: '+254 57 555 0119',
    website: 'https://dungapantry.test',
    address: '8 Dunga Road',
    city: 'Kisumu',
    latitude: -0.1172,
    longitude: 34.7498,
  },
  {
    goods: 'menengai-botanicals',
    name: 'Menengai Botanicals',
    code: 'MENEN1',
    owner: { name: 'Chebet Rono', email: 'chebet@menengaibotanicals.test' },
    description: 'Oils, soaps and balms made in small batches from Rift Valley plants.',
    email: 'hello@menengaibotanicals.test',
    phone: '+254 51 555 0163',
    website: 'https://menengaibotanicals.test',
    address: '21 Crater Road',
    city: 'Nakuru',
    latitude: -0.2741,
    longitude: 36.0712,
  },
]

/** Two small sellers in other towns, with opening stock and no trade yet, so that shoppers have stores to compare. */
export default async function addSellers({ backend }: Demo): Promise<void> {
  // The destructuring splits a seller: goods picks the catalogue, owner becomes the user, and the
  // rest goes to openStore as the store's details.
  for (const { goods, owner, ...seller } of SELLERS) {
    const { store, products } = await backend.database.transaction(async (inside) => {
      await inside.query('select app.mute_events()')
      const [user] = await inside.query<{ id: string }>(
        'insert into users (name, email) values ($1, $2) returning id',
        [owner.name, owner.email],
      )
      if (!user) throw new Error(`${owner.name} was not stored`)
      const store = await openStore(inside, user.id, seller)
      await fitStoresToMode(inside, [store])
      const { products } = await insertCatalogue(inside, store, goods)
      // Calls write_stock for each variant of the store, so it has to follow insertCatalogue. The
      // first change from each call is gathered into one array and posted together.
      await inside.query(
        `select app.post_stock_changes($1, jsonb_agg(changes -> 0))
         from product_variants v, app.write_stock(v, '{"stock": 24, "threshold": 5}') changes where v.store_id = $1`,
        [store],
      )
      await inside.query(
        `insert into store_operating_hours (store_id, day_of_week, open_time, close_time)
         select $1, day, '06:00', '23:00' from generate_series(0, 6) day`,
        [store],
      )
      return { store, products }
    })
    // The uploads run after the transaction, so an upload that fails leaves the seller's rows in
    // place and stops the loop before the next seller.
    await uploadPictures(backend, store, products)
    await uploadLogo(backend, store, seller.code)
  }
}
