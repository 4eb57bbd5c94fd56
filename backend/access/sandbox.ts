/*
 * Runs requests against the real app inside a transaction that is then rolled back. Triggers log
 * each write, the app's own transactions become savepoints of the outer one, and mails are counted
 * instead of sent. `outer`, `turn` and `mails` are shared by all sends, so await one `send` before
 * starting the next.
 */
import { createApp } from '../server/app.ts'
import type { Database, Transaction } from '../server/database/database.ts'
import type { TestBackend } from '../testing/backend.ts'

export interface Outcome {
  status: number
  text: string
  /** Each row that the request wrote, as it was before and after. */
  writes: { table: string; before: string; after: string }[]
  mails: number
}

/**
 * The trigger function is `security definer` because a request may run in a role that cannot write
 * to `watch`. `concat` turns a null into empty text, so an insert has an empty `before` and a
 * delete an empty `after`.
 */
const LOG_WRITES = `
create schema watch;
create table watch.writes ("table" text, before text, after text);
create function watch.log() returns trigger language plpgsql security definer as $$
begin
  insert into watch.writes values (tg_table_schema || '.' || tg_table_name, concat(to_jsonb(old)), concat(to_jsonb(new)));
  return null;
end $$;
do $$
declare
  target regclass;
begin
  for target in select oid from pg_class where relkind = 'r' and relnamespace::regnamespace::text in ('public', 'app', 'auth')
    -- Rate limits count refused requests too.
    and oid not in ('app.request_counts'::regclass, 'auth.attempts'::regclass) loop
    execute format('create trigger watch after insert or update or delete on %s for each row execute function watch.log()', target);
  end loop;
end $$`

/**
 * The settings are local to the transaction, which here outlives the request's part of it, so they
 * have to be cleared by hand.
 */
const LEAVE_ROLE = `select set_config('role', 'none', true), set_config('request.jwt.claims', '', true), set_config('request.headers', '', true)`

class Undo extends Error {}

/** Sends requests to the whole backend, reports what each one wrote, and rolls it back. */
export async function openSandbox(backend: TestBackend) {
  const real = backend.database
  await real.script(LOG_WRITES)
  let outer: Transaction | null = null
  let turn: Promise<unknown> = Promise.resolve()
  let mails = 0

  // The backend's transactions become savepoints, one after the other.
  function transaction<T>(work: (inside: Transaction) => Promise<T>): Promise<T> {
    const inside = outer
    // Outside a `send` there is no outer transaction, so the work gets a real one.
    if (!inside) return real.transaction(work)
    // Savepoints on one connection must not interleave, so each piece of work waits for the one
    // before.
    const done = turn.then(async () => {
      await inside.query('savepoint request')
      try {
        const result = await work(inside)
        await inside.query(LEAVE_ROLE)
        return result
      } catch (error) {
        // This also restores the role and claims, so the failing path needs no `LEAVE_ROLE`.
        await inside.query('rollback to request')
        throw error
      }
    })
    // A failure reaches its own caller through `done`; the queue swallows it and goes on.
    turn = done.catch(() => {})
    return done
  }
  const database: Database = {
    ...real,
    transaction,
    query: (sql, values) => transaction((inside) => inside.query(sql, values)),
  }
  const app = createApp({ ...backend, database, sendMail: async () => void mails++ })

  async function send(request: Request): Promise<Outcome> {
    const outcome: Outcome = { status: 0, text: '', writes: [], mails: 0 }
    mails = 0
    await real
      .transaction(async (inside) => {
        outer = inside
        const response = await app.fetch(request)
        outcome.status = response.status
        outcome.text = await response.text()
        // Work may still be queued after the response; its writes must be in the log before it is
        // read.
        await turn
        outer = null
        outcome.writes = await inside.query('select * from watch.writes')
        // Even a successful request ends in a throw, as that is what rolls back. `outcome` lives
        // outside the transaction and survives.
        throw new Undo()
      })
      .catch((error) => {
        if (!(error instanceof Undo)) throw error
      })
    return { ...outcome, mails }
  }
  return { send, routes: app.routes }
}
