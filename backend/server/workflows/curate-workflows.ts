/*
 * Keeps a store's self-made workflows in step with its figures: idle ones are retired or slowed
 * first, then candidate templates the store has not had are tried through `plan`, and those with
 * something to apply or to tell get a row. The plan's change is not carried out here; its `basis`
 * is stored in the run record as the reason. `added_templates` in `store_autonomy_config` carries
 * over from pass to pass what was added before.
 */
import {
  WORKFLOW_TEMPLATES,
  type WorkflowTemplateKey,
} from '../../../src/services/assistant/workflow-templates.ts'
import type { Backend } from '../backend.ts'
import { templateOf } from './catalogue.ts'

/** The kinds that need no choice of the merchant's and no language model to be tried out. */
const CANDIDATES: WorkflowTemplateKey[] = [
  'tag_top_sellers',
  'propose_campaign_for_slow_period',
  'propose_pricing_rule_for_aging_stock',
  'propose_loyalty_gift_cards',
  'draft_quote_for_stale_rfq',
  'chase_overdue_invoice',
  'review_credit_at_threshold',
  'refresh_stale_price_list',
]
const SLOW_DOWN_AFTER_DAYS = 14
const RETIRE_AFTER_DAYS = 60

/** Changes its own workflows that have done nothing for so many days, and records why (`$3`). */
const changeIdle = (
  backend: Backend,
  storeId: string,
  days: number,
  reason: string,
  change: string,
  condition = 'true',
) =>
  backend.database.query(
    `with changed as (
       update automation_workflows set ${change}, updated_at = now()
       where store_id = $1 and environment = 'production' and enabled and authored_by = 'autonomous' and not adopted
         and coalesce(last_action_at, created_at) < app.now() - make_interval(days => $2) and ${condition}
       returning id, runs_total, runs_acted)
     insert into automation_workflow_runs (store_id, workflow_id, outcome, summary, basis, created_at)
     select $1, id, 'acted', $3, json_build_object('idle_days', $2::int, 'runs', runs_total, 'runs_that_acted', runs_acted), app.now()
     from changed`,
    [storeId, days, reason],
  )

/** The autonomous pass: adds what would have something to do today, slows and retires its own idle ones, resumes nothing. */
export async function curateWorkflows(backend: Backend, storeId: string, now: Date): Promise<void> {
  const { database } = backend
  // `taken` joins the templates added earlier with those in use, so one that was added and later
  // deleted is not added again. Disabled workflows count against `room` too.
  const [state] = await database.query<{ taken: string[]; room: number }>(
    `select to_jsonb(added_templates || w.keys) as taken, app.workflow_limit($1) - cardinality(w.keys) as room
     from store_autonomy_config,
       (select array(select template_key from automation_workflows where store_id = $1 and environment = 'production') as keys) w
     where store_id = $1 and environment = 'production' and enabled`,
    [storeId],
  )
  if (!state) return
  // Retiring comes first because it clears `enabled`, which the next call filters on: a workflow
  // idle for 70 days gets one record, not two.
  await changeIdle(
    backend,
    storeId,
    RETIRE_AFTER_DAYS,
    `Retired: it found nothing to do for ${RETIRE_AFTER_DAYS} days.`,
    'enabled = false, paused_reason = $3',
  )
  // The condition passes over workflows already at 168 hours, a week, which would otherwise be
  // recorded as slowed on every pass.
  await changeIdle(
    backend,
    storeId,
    SLOW_DOWN_AFTER_DAYS,
    `Now runs once a week: it found nothing to do for ${SLOW_DOWN_AFTER_DAYS} days.`,
    'interval_hours = 168',
    'interval_hours < 168',
  )

  let { room } = state
  let pausedReason: string | null = null
  for (const key of CANDIDATES.filter((candidate) => !state.taken.includes(candidate))) {
    // Empty settings let the template's defaults apply, the same as for the `'{}'` stored below.
    const plan = await templateOf(key).plan({ backend, storeId, workflowId: null, now }, {}, {})
    if (!plan.apply && !plan.tellAt) continue
    // Checked after the plan, so the pause reason appears only when something useful had to be
    // left out. With a room of 1 the first addition passes and the second stops the loop.
    if (room-- <= 0) {
      pausedReason = 'This store has as many workflows as it can have, so no more are being added.'
      break
    }
    // One statement, so the remembered key, the workflow and its first record are written together
    // or not at all.
    await database.query(
      `with noted as (update store_autonomy_config set added_templates = added_templates || $2::text where store_id = $1),
       added as (
         insert into automation_workflows (store_id, template_key, name, condition, action, authored_by, created_at)
         values ($1, $2, $3, '{}', '{}', 'autonomous', app.now()) returning id)
       insert into automation_workflow_runs (store_id, workflow_id, outcome, summary, basis, created_at)
       select $1, id, 'acted', 'Set up automatically, because these figures give it something to do.', $4::text::json, app.now()
       from added`,
      [storeId, key, WORKFLOW_TEMPLATES[key]?.label, JSON.stringify(plan.basis)],
    )
  }
  // A pass that did not run out of room writes null here and so clears an earlier pause reason.
  await database.query(
    `update store_autonomy_config set last_curated_at = app.now(), paused_reason = $2
     where store_id = $1 and environment = 'production'`,
    [storeId, pausedReason],
  )
}
