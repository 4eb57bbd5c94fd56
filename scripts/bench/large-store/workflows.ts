import { insertInBulk } from '../../insert-in-bulk.ts'

/** 25 paused workflows with 90 days of hourly runs each. */
export default insertInBulk([
  `insert into automation_workflows (store_id, name, template_key, interval_hours, enabled)
   select $1, 'Workflow ' || n, 'tag_top_sellers', 1, false from generate_series(1, 25) n`,
  `insert into automation_workflow_runs (store_id, workflow_id, outcome, summary, basis, created_at)
   select $1, w.id, 'evaluated', 'Nothing to do.', '{"window_days": 30}', now() - make_interval(hours => n)
   from automation_workflows w, generate_series(1, 2160) n where w.store_id = $1`,
])
