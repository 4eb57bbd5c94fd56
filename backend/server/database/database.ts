export type Row = Record<string, unknown>

export interface Queries {
  /** Runs one statement with the parameters $1, $2 … Numbers are returned as numbers, times as ISO strings. */
  query<T = Row>(sql: string, values?: unknown[]): Promise<T[]>
}

/** What a transaction works with. */
export interface Transaction extends Queries {
  /** Several statements without values. */
  script(sql: string): Promise<void>
}

/** The one interface that the backend knows its database by: embedded in the process, or a server. */
export interface Database extends Queries {
  /** Grows with each script: what was learned of the schema before it may be out of date. */
  readonly schemaVersion: number
  /** A server cancels a statement at its `statement_timeout`; the embedded database can't. */
  readonly hasStatementTimeout?: boolean
  /** Several statements without values, such as a schema file. */
  script(sql: string): Promise<void>
  /** Inside, use only what is handed in: the embedded database has a single connection. */
  transaction<T>(work: (inside: Transaction) => Promise<T>): Promise<T>
  /**
   * Listens for NOTIFY; the returned function unsubscribes. `onGap` is called once it listens again after an outage, whose
   * notifications are lost.
   */
  listen(
    channel: string,
    onNotify: (payload: string) => void,
    onGap?: () => void,
  ): Promise<() => Promise<void>>
  close(): Promise<void>
}

export interface Caller {
  role: 'anon' | 'authenticated' | 'service_role'
  userId: string | null
  sessionId: string | null
  /** The token's claims as they reach the database's row-level security policies. */
  claims: Record<string, unknown>
}

export const SERVICE: Caller = {
  role: 'service_role',
  userId: null,
  sessionId: null,
  claims: { role: 'service_role' },
}

const STATEMENT_TIMEOUTS: Record<Caller['role'], string> = {
  anon: '3s',
  authenticated: '30s',
  service_role: '5min',
}

/** PostgreSQL undoes one of several transactions that wait for each other. */
const DEADLOCK = '40P01'
const ATTEMPTS = 5

const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? error.code : undefined)

/** The scope of a step-up code that the work was about to compare uncounted. */
const uncountedStepUp = (error: unknown) =>
  codeOf(error) === 'COUNT' && error instanceof Error && 'detail' in error ? error.detail : undefined

/**
 * Runs the work in one transaction under the caller's role, so that the row-level security policies hold for every
 * statement. The work may run more than once: one that asks for a step-up code first ends at the code, which is then
 * counted, and one that was undone in a deadlock, as happens during an update, begins anew.
 */
export async function asCaller<T>(
  database: Database,
  caller: Caller,
  storeContext: string | null,
  work: (inside: Queries) => Promise<T>,
  /** The request's network address, for procedures that rate-limit visitors. */
  sender?: string,
  /** The requesting browser, for the operators' audit log. */
  userAgent?: string | null,
): Promise<T> {
  const run = (countedStepUp: unknown, attempt = 1): Promise<T> =>
    database
      .transaction(async (inside) => {
        await inside.query(
          `select set_config('role', $1, true), set_config('request.jwt.claims', $2, true), set_config('request.headers', $3, true),
         set_config('statement_timeout', $4, true), set_config('app.counted_step_up', $5, true)`,
          [
            caller.role,
            JSON.stringify(caller.claims),
            JSON.stringify({
              'x-store-context': storeContext ?? undefined,
              'x-forwarded-for': sender,
              'user-agent': userAgent,
            }),
            database.hasStatementTimeout ? STATEMENT_TIMEOUTS[caller.role] : '0',
            countedStepUp,
          ],
        )
        return work(inside)
      })
      .catch((error: unknown) => {
        if (codeOf(error) !== DEADLOCK || attempt === ATTEMPTS) throw error
        return run(countedStepUp, attempt + 1)
      })

  try {
    return await run('')
  } catch (error) {
    const scope = uncountedStepUp(error)
    if (!scope) throw error
    await database.query('select auth.count_step_up($1, $2)', [scope, caller.userId])
    try {
      return await run(scope)
    } catch (refusal) {
      if (codeOf(refusal) !== 'WRONG')
        await database.query('select auth.forgive_step_up($1, $2)', [scope, caller.userId])
      throw refusal
    }
  }
}
