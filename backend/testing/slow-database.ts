import type { Database } from '../server/database/database.ts'

/** While the work lasts, transactions are ended, as on a slow server, if a statement has such values or such an answer. */
export async function onSlowDatabase<T>(
  database: Database,
  isTooMuch: (values: unknown[], rows: unknown[]) => boolean,
  work: () => Promise<T>,
): Promise<T> {
  const { transaction } = database
  database.transaction = (steps) =>
    transaction((inside) =>
      steps({
        ...inside,
        async query<Row>(sql: string, values: unknown[] = []) {
          const rows = await inside.query<Row>(sql, values)
          if (isTooMuch(values, rows)) throw Object.assign(new Error('Too long'), { code: '57014' })
          return rows
        },
      }),
    )
  try {
    return await work()
  } finally {
    database.transaction = transaction
  }
}
