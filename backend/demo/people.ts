/*
 * Opens the demo accounts and ties them to what they may do. addPeople runs first, because
 * addEmployee needs the ids it returns; between them they make one person the platform's owner and
 * six others staff of one store.
 */
import { addAccount } from '../server/auth/accounts.ts'
import type { Queries } from '../server/database/database.ts'
import { DEMO_PEOPLE, type DemoPerson } from './known.ts'

export type People = Record<DemoPerson, string>

const IN_FIRST_STORE: DemoPerson[] = ['admin', 'manager', 'marketing', 'developer', 'cashier', 'staff']

/** Opens the demo accounts; returns their ids. */
export async function addPeople(inside: Queries, passwordHash: string): Promise<People> {
  const ids: [string, string][] = []
  for (const [who, { email, name }] of Object.entries(DEMO_PEOPLE)) {
    ids.push([who, await addAccount(inside, { email, passwordHash, metadata: { name }, confirmed: true })])
  }
  const people = Object.fromEntries(ids) as People
  await inside.query('update users set is_super_admin = true where id = $1', [people.operator])
  await inside.query(
    `insert into super_admin_roles (user_id, role, capabilities) values ($1, 'platform_owner', '{all}')`,
    [people.operator],
  )
  return people
}

/** Gives the staff of the first store their roles, which have the names of the people here. */
export async function addEmployee(inside: Queries, store: string, people: People): Promise<void> {
  // The two arrays are unnested side by side, so the id at each position gets the role at the same
  // position; both must come from IN_FIRST_STORE in the same order.
  await inside.query(
    `insert into user_stores (user_id, store_id, role, permissions, is_primary)
     select person, $1, role, app.granted($1, role, '[]'), true from unnest($2::uuid[], $3::text[]) staff (person, role)`,
    [store, IN_FIRST_STORE.map((who) => people[who]), IN_FIRST_STORE],
  )
  await inside.query('update auth.accounts set opened_by = $1 where id = any ($2::uuid[])', [
    store,
    IN_FIRST_STORE.map((who) => people[who]),
  ])
}
