/*
 * Builds the demo data in stages that depend on each other. People, stores, goods and trade go
 * into one transaction, so a failure there leaves none of them behind. Pictures and logos follow,
 * then the modules in the areas folder, which work on the finished stores. Clearing the due jobs
 * comes last, so that it also catches those queued by the modules.
 */
import { join } from 'node:path'
import { hashPassword } from '../server/auth/passwords.ts'
import type { Backend } from '../server/backend.ts'
import type { Demo } from './demo-context.ts'
import { fitStoresToMode } from './deployment.ts'
import { DEMO_STORE, RIVAL_STORE } from './known.ts'
import { addEmployee, addPeople } from './people.ts'
import { uploadLogo, uploadPictures } from './pictures.ts'
import { runModules } from './run-modules.ts'
import { runFirstShop, runSecondShop } from './shops.ts'
import { openStores } from './stores.ts'

/** Fills an empty database with the demo shop. */
export async function seedDemo(backend: Backend): Promise<void> {
  // Hashed once, outside the transaction, and shared by all demo accounts.
  const passwordHash = await hashPassword(backend.settings.demoPassword)
  const { people, stores, shelves } = await backend.database.transaction(async (inside) => {
    await inside.query('select app.mute_events()')
    // The ids of the people are needed by everything below, from the stores' owners to their
    // sales.
    const people = await addPeople(inside, passwordHash)
    const [first, second] = await openStores(inside, people)
    await fitStoresToMode(inside, [first, second])
    await addEmployee(inside, first, people)
    const shelves = [
      { store: first, ...(await runFirstShop(inside, first, people)) },
      { store: second, ...(await runSecondShop(inside, second, people)) },
    ]
    return { people, stores: { first, second }, shelves }
  })
  // Uploads go through the backend and not the transaction, so they wait until the products are
  // committed.
  for (const { store, products } of shelves) await uploadPictures(backend, store, products)
  await uploadLogo(backend, stores.first, DEMO_STORE.code)
  await uploadLogo(backend, stores.second, RIVAL_STORE.code)
  // Without figures about them, the embedded database plans its first reads of the large tables badly.
  await backend.database.script(
    'analyze products, product_variants, inventory_tracking, sales, sale_items, online_orders, online_order_items, journal_entries, journal_entry_lines',
  )
  await runModules<Demo>(join(import.meta.dirname, 'areas'), { backend, stores, people })
  // The seeded history must not send mails or notifications.
  await backend.database.query('delete from app.jobs where run_at <= app.now()')
}
