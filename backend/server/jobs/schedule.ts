import type { Queries } from '../database/database.ts'
import { Job, type JobContext, type JobOptions } from './job.ts'

interface Timing {
  every: 'minute' | 'hour' | 'day'
  /** "HH:MM" of a daily schedule; midnight by default. */
  at?: string
  /** Set for a schedule that runs for each store: an SQL condition on the store's row `s`. */
  stores?: string
}

const NEXT = `app.next_occurrence($2, $3::text::time,
  case when store_id is null then 'UTC' else app.store_time_zone(store_id) end)`

/** A job that enqueues itself. Occurrences that were missed while no process ran are made up for by one run. */
export class Schedule extends Job<Record<string, never>> {
  constructor(
    private readonly timing: JobOptions & Timing,
    run: (context: JobContext) => Promise<unknown>,
  ) {
    super({ attempts: timing.every === 'minute' ? 1 : undefined, ...timing }, (_, context) => run(context))
  }

  private get values() {
    return [this.name, this.timing.every, this.timing.at ?? '00:00']
  }

  /** Notes the first occurrence, for the schedule or for each store that is new to it. */
  async register(database: Queries): Promise<void> {
    const storesWithoutRun = this.timing.stores
      ? `select s.id from stores s
         where not exists (select from app.schedules known where known.name = $1 and known.store_id = s.id)`
      : 'select null::uuid'
    await database.query(
      `insert into app.schedules (name, store_id, next_at)
       select $1::text, store_id, ${NEXT} from (${storesWithoutRun}) t (store_id) order by store_id
       on conflict do nothing`,
      this.values,
    )
  }

  /** Of several processes that call this at once, one enqueues each occurrence. */
  async enqueueIfDue(database: Queries): Promise<void> {
    await database.query(
      `with fired as (
         update app.schedules set next_at = ${NEXT}
         where ctid = any (array(
           select ctid from app.schedules where name = $1 and (next_at <= app.now()
             -- Once the clock was put back, it would stand still until the old time comes round.
             or next_at > app.now() + ('2 ' || $2)::interval) for update skip locked))
         returning store_id)
       select app.enqueue($1, key => coalesce(store_id::text, 'all'), store => store_id) from fired
       where ${
         this.timing.stores
           ? `exists (select from stores s where s.id = fired.store_id and s.is_active and (${this.timing.stores}))`
           : 'store_id is null'
       }`,
      this.values,
    )
  }
}

/** Runs once for the whole deployment: each minute, each hour, or daily at a time in UTC. */
export function defineSchedule(
  definition: JobOptions & Omit<Timing, 'stores'> & { run(context: JobContext): Promise<unknown> },
): Schedule {
  return new Schedule(definition, definition.run)
}

/** Runs daily for each active store, at a time of the store's own zone. */
export function defineStoreSchedule(
  definition: JobOptions &
    Omit<Timing, 'every'> & { run(storeId: string, context: JobContext): Promise<unknown> },
): Schedule {
  return new Schedule({ stores: 'true', ...definition, every: 'day' }, async (context) => {
    if (!context.storeId) throw new Error(`${definition.name} was enqueued without a store`)
    return definition.run(context.storeId, context)
  })
}
