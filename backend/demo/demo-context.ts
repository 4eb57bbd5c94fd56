import type { Backend } from '../server/backend.ts'
import { asCaller, type Queries } from '../server/database/database.ts'
import type { People } from './people.ts'

/** What each module of `backend/demo/areas` is given, once both stores have their products, customers and sales. */
export interface Demo {
  backend: Backend
  /** The ids of `DEMO_STORE` and `RIVAL_STORE`. */
  stores: { first: string; second: string }
  /** The user ids of `DEMO_PEOPLE`. */
  people: People
}

/** Runs the work in one transaction as this user, so that demo rows are made by the same procedures as real ones. */
export function asUser<T>(
  { backend }: Demo,
  userId: string,
  storeId: string | null,
  work: (inside: Queries) => Promise<T>,
): Promise<T> {
  const role = 'authenticated'
  return asCaller(
    backend.database,
    { role, userId, sessionId: null, claims: { sub: userId, role } },
    storeId,
    work,
  )
}
