/*
 * Creates stores, their owners and employees directly in the database and signs session tokens for
 * them. `openShop` comes first, since `addEmployee` needs its store; both finish in
 * `sessionToken`, which stores the session before it signs.
 */
import { randomUUID } from 'node:crypto'
import { SignJWT } from 'jose'
import type { TestBackend } from './backend.ts'

type Stored = Pick<TestBackend, 'database' | 'keys'>

/** A session token as signing in gives one, good for an hour unless told otherwise. */
export async function sessionToken(
  backend: Stored,
  userId: string,
  seconds = 3600,
  sessionId: string = randomUUID(),
): Promise<string> {
  // Adds the account if it is missing, and the session. Existing rows stay as they are, so a
  // second token can be made for the same `sessionId`.
  await backend.database.query(
    `with account as (insert into auth.accounts (id, confirmed_at) values ($1, now()) on conflict do nothing)
     insert into auth.sessions (id, user_id, method) values ($2, $1, 'password') on conflict do nothing`,
    [userId, sessionId],
  )
  // The expiry is in seconds, hence the division by 1000. A negative `seconds` gives a token that
  // has already expired.
  return new SignJWT({ sub: userId, role: 'authenticated', session_id: sessionId })
    .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
    .setExpirationTime(Math.floor(Date.now() / 1000) + seconds)
    .sign(Buffer.from(backend.keys.secret, 'base64url'))
}

export interface Shop {
  id: string
  ownerId: string
  /** The owner's session token. */
  token: string
}

/** A store with its owner. */
export async function openShop(backend: Stored, name: string): Promise<Shop> {
  const [owner] = await backend.database.query<{ id: string }>(
    `insert into users (email, name) values ($1, $2) returning id`,
    [`${name.toLowerCase()}-${randomUUID()}@example.test`, name],
  )
  // The code is the first six characters of a UUID in capitals, such as `3F9A1C`. A missing owner
  // is reported only after this insert, by the check for both rows.
  const [store] = await backend.database.query<{ id: string }>(
    `insert into stores (store_name, store_code, owner_id) values ($1, $2, $3) returning id`,
    [name, randomUUID().slice(0, 6).toUpperCase(), owner?.id],
  )
  if (!owner || !store) throw new Error('the store was not stored')
  return { id: store.id, ownerId: owner.id, token: await sessionToken(backend, owner.id) }
}

/** Someone who works in the store, by the session token. */
export async function addEmployee(backend: Stored, shop: Shop, role: string): Promise<string> {
  // The role also serves as the name and the start of the email, whose UUID lets several people
  // share a role.
  const [person] = await backend.database.query<{ id: string }>(
    `insert into users (email, name) values ($1, $2) returning id`,
    [`${role}-${randomUUID()}@example.test`, role],
  )
  if (!person) throw new Error('the person was not stored')
  await backend.database.query('insert into user_stores (user_id, store_id, role) values ($1, $2, $3)', [
    person.id,
    shop.id,
    role,
  ])
  return sessionToken(backend, person.id)
}
