import { hashPassword } from '../server/auth/passwords.ts'
import type { Backend } from '../server/backend.ts'
import { addPeople, employ } from './people.ts'
import { openStores } from './stores.ts'

/** Fills an empty database with the demo shop. */
export async function seedDemo(backend: Backend): Promise<void> {
  const passwordHash = await hashPassword(backend.settings.demoPassword)
  await backend.database.transaction(async (inside) => {
    const people = await addPeople(inside, passwordHash)
    const [store] = await openStores(inside, people)
    await employ(inside, store, people)
  })
}
