/*
 * Creates the two stores of the demo, each under its own owner. A store is one row with its
 * currency, after which a database function provisions the rest. The ids go back to the caller in
 * a fixed order, the demo store first and its rival second.
 */
import type { Queries } from '../server/database/database.ts'
import { DEMO_STORE, RIVAL_STORE } from './known.ts'
import type { People } from './people.ts'

/**
 * The owner is a key into People and not an id. The const assertion keeps it a literal type, so
 * that looking up people[first.owner] passes the type check.
 */
const STORES = [
  {
    ...DEMO_STORE,
    owner: 'owner',
    description:
      'Coffee roasted on Tuesdays and Fridays, single-estate teas, and the things that make both taste right.',
    email: 'hello@kettleandcrane.test',
    phone: '+254 20 555 0142',
    website: 'https://kettleandcrane.test',
    address: '14 Ngong Lane',
    city: 'Nairobi',
    latitude: -1.2998,
    longitude: 36.7765,
  },
  {
    ...RIVAL_STORE,
    owner: 'rival',
    description: 'Rattan, linen and clay for verandas and living rooms, made along the coast.',
    email: 'karibu@coralandcane.test',
    phone: '+254 41 555 0187',
    website: 'https://coralandcane.test',
    address: '3 Baobab Road, Nyali',
    city: 'Mombasa',
    latitude: -4.0341,
    longitude: 39.7067,
  },
] as const

type StoreDetails = Record<
  'name' | 'code' | 'description' | 'email' | 'phone' | 'website' | 'address' | 'city',
  string
> &
  Record<'latitude' | 'longitude', number>

/** Opens a store with everything that a new one starts with; returns its id. */
export async function openStore(
  inside: Queries,
  ownerId: string,
  { name, code, address, city, ...store }: StoreDetails,
): Promise<string> {
  // The address is stored whole and in parts: "14 Ngong Lane" and "Nairobi" also become "14 Ngong
  // Lane, Nairobi, Kenya". The creation date lies three years back, well before the first day of
  // trading.
  const [newStore] = await inside.query<{ id: string }>(
    `insert into stores (store_name, store_code, owner_id, business_type, description, email, phone, website, full_address,
         address, city, country, currency, timezone, latitude, longitude, location_source, created_at)
       values ($1, $2, $3, 'retail', $4, $5, $6, $7, $8, $9, $10, 'Kenya', 'KES', 'Africa/Nairobi', $11, $12, 'manual',
         now() - interval '3 years') returning id`,
    [
      name,
      code,
      ownerId,
      store.description,
      store.email,
      store.phone,
      store.website,
      `${address}, ${city}, Kenya`,
      address,
      city,
      store.latitude,
      store.longitude,
    ],
  )
  // Stops here when no row came back, since everything below needs the id.
  if (!newStore) throw new Error(`${name} was not opened`)
  await inside.query(
    `insert into store_currencies (store_id, currency_code, currency_name, currency_symbol, is_default) values ($1, 'KES', 'Kenyan Shilling', 'KSh', true)`,
    [newStore.id],
  )
  // Takes the id of the store, so the row must have been inserted before.
  await inside.query(`select app.provision_store($1, 'retail')`, [newStore.id])
  return newStore.id
}

/**
 * The stores are opened one after the other, since each await finishes before the next call
 * begins. Callers rely on the position in the pair to tell them apart.
 */
export async function openStores(inside: Queries, people: People): Promise<[string, string]> {
  const [first, second] = STORES
  return [
    await openStore(inside, people[first.owner], first),
    await openStore(inside, people[second.owner], second),
  ]
}
