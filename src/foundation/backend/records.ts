import type { Database } from '@/foundation/backend/database'

type Schema = Database['public']

/** A table or view row, as the backend returns it. */
export type Row<Name extends keyof Schema['Tables'] | keyof Schema['Views']> = (Schema['Tables'] &
  Schema['Views'])[Name]['Row']
export type NewRow<Table extends keyof Schema['Tables']> = Schema['Tables'][Table]['Insert']
export type RowChanges<Table extends keyof Schema['Tables']> = Schema['Tables'][Table]['Update']

export type Store = Row<'stores'>
export type Role = Row<'roles'>
