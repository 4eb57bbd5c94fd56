import type { Random } from '../../demo/random.ts'
import type { Backend } from '../../server/backend.ts'

/** All without daylight saving time, under which a day that passes would not have 24 hours. */
const ZONES = ['Pacific/Honolulu', 'Africa/Nairobi', 'Asia/Tokyo']

/** One of three zones around the world, though never one whose day would end during the run. */
export function pickZone(random: Random): string {
  const lasts = (timeZone: string) => {
    const [now, later] = [0, 15].map((minutes) =>
      new Date(Date.now() + minutes * 60_000).toLocaleDateString('en', { timeZone }),
    )
    return now === later
  }
  return random.pick(ZONES.filter(lasts))
}

/**
 * Lets days pass. A database server's clock can't be set, so every stored date and time moves back instead, those of
 * jobs and rate limits included. The detour keeps a row from landing on its neighbour's day in a unique key.
 */
export async function passDays({ database }: Backend, days: number): Promise<void> {
  await database.query(`do $$
    declare
      dated record;
    begin
      set local session_replication_role = replica;
      for dated in
        select c.oid::regclass as name, exists (select from pg_index i
            where i.indrelid = c.oid and i.indisunique and i.indkey::int2[] && array_agg(a.attnum)) as is_unique,
          string_agg(format('%1$I = %1$I - $1 * interval ''24 hours''', a.attname), ', ') as moves
        from pg_class c join pg_attribute a on a.attrelid = c.oid
        where c.relkind = 'r' and a.atttypid in ('date'::regtype, 'timestamptz'::regtype) and a.attgenerated = ''
          and (c.relnamespace in ('public'::regnamespace, 'app'::regnamespace) or c.oid = 'auth.attempts'::regclass)
          and pg_relation_size(c.oid) > 0
        group by c.oid
      loop
        if dated.is_unique then execute format('update %s set %s', dated.name, dated.moves) using 1000; end if;
        execute format('update %s set %s', dated.name, dated.moves) using case when dated.is_unique then ${days - 1000} else ${days} end;
      end loop;
    end $$`)
}
