import { readdirSync } from 'node:fs'
import { join } from 'node:path'

export type Act = 'select' | 'insert' | 'update' | 'delete'

/** Who may access a store's row in one table. By default its owner reads it, and no outsider or cashier does. */
export interface Access {
  /** Visitors and other stores' people may read it: always, or when they name the store as its shoppers do. */
  strangers?: 'anywhere' | 'in-store'
  cashier?: Act[]
  /** The platform's own list, which every agency reads. */
  agencies?: true
  /** Open to some clients, such as operators, but not to the store's owner. */
  hiddenFromOwner?: true
  /** What an owner may do without naming a store (`x-store-context: *`), because the row is their own. */
  own?: Act[]
  /** Columns that are named like a secret and that clients may read all the same. */
  readableSecrets?: string[]
}

/** The default export of `backend/schema/access/DOMAIN.ts`: one line a table, in alphabetical order. */
export type TableAccess = Record<string, Access>

const FOLDER = join(import.meta.dirname, '../schema/access')

/** The expected access of all domains, sorted by table. */
export async function loadTableAccess(): Promise<[table: string, access: Access][]> {
  const domains: { default: TableAccess }[] = await Promise.all(
    readdirSync(FOLDER).map((file) => import(join(FOLDER, file))),
  )
  return domains.flatMap((domain) => Object.entries(domain.default)).sort(([a], [b]) => (a < b ? -1 : 1))
}
