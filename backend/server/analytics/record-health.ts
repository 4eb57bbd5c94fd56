import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { type HealthFacts, scoreHealth } from './health-score.ts'

type Trigger = 'manual' | 'automatic' | 'scheduled'
type StockFacts = Pick<HealthFacts, 'items' | 'itemsInStock'>

/** The earlier score that rules out a new one. An automatic request only ever makes the first. */
const BLOCKED_BY: Record<Trigger, string> = {
  manual: `triggered_by = 'manual' and calculated_at > moment - interval '1 hour'`,
  automatic: 'true',
  // Weekly: the page's history shows the twelve newest scores, which must reach back for months.
  scheduled: `triggered_by = 'scheduled' and calculated_at > moment - interval '156 hours'`,
}

/** Calculates and stores a score: as of now, or of a past time `at`. */
export async function recordHealth(
  { database }: Backend,
  storeId: string,
  trigger: Trigger,
  at: string | null = null,
): Promise<'recorded' | 'too_soon' | 'no_sales'> {
  const momentSql = 'coalesce($2::text::timestamptz, app.now())'
  const isBlocked = async (queries: Queries) => {
    const earlierScores = await queries.query(
      `select 1 from credit_score_calculations, ${momentSql} moment
       where store_id = $1 and ${BLOCKED_BY[trigger]} limit 1`,
      [storeId, at],
    )
    return earlierScores.length > 0
  }
  if (await isBlocked(database)) return 'too_soon'

  const [trading] = await database.query<{ facts: Omit<HealthFacts, keyof StockFacts> | null }>(
    `select app.trading_facts($1, ${momentSql}) as facts`,
    [storeId, at],
  )
  if (!trading?.facts) return 'no_sales'
  const [stock = { items: 0, itemsInStock: 0 }] = await database.query<StockFacts>(
    `select count(*)::integer as items, (count(*) filter (where stock > 0))::integer as "itemsInStock"
     from pos_inventory_view where store_id = $1`,
    [storeId],
  )
  const { score, band, details } = scoreHealth({ ...trading.facts, ...stock })

  return database.transaction(async (inside) => {
    // Of two requests at once, both have passed the first check.
    await inside.query(`select pg_advisory_xact_lock(hashtext('health ' || $1::text))`, [storeId])
    if (await isBlocked(inside)) return 'too_soon'
    await inside.query(
      `insert into credit_score_calculations (store_id, calculated_at, triggered_by, score_value, risk_level,
         baseline_status, component_details)
       values ($1, ${momentSql}, $3, $4, $5, $6, $7::text::jsonb)`,
      [storeId, at, trigger, score, band, details.confidence, JSON.stringify(details)],
    )
    return 'recorded'
  })
}
