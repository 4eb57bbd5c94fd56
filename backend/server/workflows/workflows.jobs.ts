/*
 * Ties workflows to the clock: a check each minute queues a job for every enabled workflow that is
 * due in an active store, and that job runs it by id. Two daily store schedules delete old runs
 * and let autonomy curate the workflows.
 */
import * as z from 'zod'
import { defineJob } from '../jobs/job.ts'
import { defineSchedule, defineStoreSchedule } from '../jobs/schedule.ts'
import { curateWorkflows } from './curate-workflows.ts'
import { runWorkflow } from './run-workflow.ts'

export const runWorkflowJob = defineJob({
  name: 'workflows.run',
  payload: z.object({ id: z.string() }),
  run: ({ id }, { backend, now }) => runWorkflow(backend, id, now),
})

export const startDueWorkflows = defineSchedule({
  name: 'workflows.start-due',
  every: 'minute',
  // Selecting and queueing happen in one statement, so no rows pass through here. The job's name
  // comes from its definition, which keeps the two in step.
  run: ({ backend }) =>
    backend.database.query(
      `select app.enqueue($1, jsonb_build_object('id', w.id), null, w.id::text, w.store_id)
       from automation_workflows w join stores s on s.id = w.store_id and s.is_active
       where w.enabled and app.workflow_is_due(w)`,
      [runWorkflowJob.name],
    ),
})

export const clearOldRuns = defineStoreSchedule({
  name: 'workflows.clear-old-runs',
  at: '03:30',
  stores: 'exists (select from automation_workflows w where w.store_id = s.id)',
  // The fallback of 90 days covers both a missing settings row and an empty value in it.
  run: (storeId, { backend }) =>
    backend.database.query(
      `delete from automation_workflow_runs where store_id = $1 and created_at < app.now() - make_interval(days => coalesce(
         (select run_retention_days from store_workflow_settings where store_id = $1 and environment = 'production'), 90))`,
      [storeId],
    ),
})

export const autonomousPass = defineStoreSchedule({
  name: 'workflows.curate',
  at: '04:00',
  stores: 'exists (select from store_autonomy_config c where c.store_id = s.id and c.enabled)',
  run: (storeId, { backend, now }) => curateWorkflows(backend, storeId, now),
})
