/*
 * Takes one workflow from due to recorded: it reads the row, lets the template plan, then opens a
 * transaction that applies the plan, mails a finding if there is one, and records the outcome. If
 * planning or applying throws, the reason is recorded as an error in a transaction of its own.
 */
import { ZodError } from 'zod'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { httpErrorOf } from '../http-error-of.ts'
import { logFailure } from '../log.ts'
import { templateOf } from './catalogue.ts'
import type { Plan } from './template.ts'

interface Workflow {
  id: string
  store_id: string
  name: string
  template_key: string
  condition: unknown
  action: unknown
}

/**
 * Starts at `from` so that the first read and the locking check below share one test of what is
 * due.
 */
const DUE = 'from automation_workflows w where id = $1 and app.workflow_is_due(w)'

/**
 * Gives the merchant a readable reason. A failure that `httpErrorOf` does not recognise is logged,
 * and its details stay out of the text.
 */
function failureText(failure: unknown): string {
  if (failure instanceof ZodError)
    return 'The settings of this workflow are incomplete. Ask the assistant to correct them.'
  const refusal = httpErrorOf(failure)
  if (!refusal) logFailure('workflow', failure)
  return refusal?.message ?? 'Something went wrong while it ran.'
}

/** Mails a finding, unless the same one went out within a week. */
async function notifyStaff(inside: Queries, workflow: Workflow, plan: Plan): Promise<Plan> {
  // Compares the summary's wording, so a finding whose figures changed counts as new. A repeat is
  // recorded under the other summary below, which keeps the week counting from the mailed one.
  const [notice] = await inside.query(
    `select from automation_workflow_runs where workflow_id = $1 and summary = $2
       and created_at > app.now() - interval '7 days' limit 1`,
    [workflow.id, plan.summary],
  )
  if (notice)
    return { outcome: 'evaluated', summary: 'Nothing new since you were last told.', basis: plan.basis }
  await inside.query('select app.tell_of_workflow($1, $2, $3, $4)', [
    workflow.store_id,
    workflow.name,
    plan.summary,
    plan.tellAt,
  ])
  return plan
}

/** Runs a workflow if it is due. Its change and its record are one transaction, so a repeated job does nothing. */
export async function runWorkflow(backend: Backend, workflowId: string, now: Date): Promise<void> {
  const [workflow] = await backend.database.query<Workflow>(`select * ${DUE}`, [workflowId])
  if (!workflow) return
  const whileDue = (work: (inside: Queries) => Promise<unknown>) =>
    backend.database.transaction(async (inside) => {
      // The row lock makes a second job for the same workflow wait here until the first has
      // committed, and then test again.
      const [due] = await inside.query(`select ${DUE} for update`, [workflowId])
      if (due) await work(inside)
    })

  try {
    const context = { backend, storeId: workflow.store_id, workflowId, now }
    // Planning may wait for a language model, so it happens before the transaction and holds no
    // lock.
    const plan = await templateOf(workflow.template_key).plan(context, workflow.condition, workflow.action)
    await whileDue(async (inside) => {
      await plan.apply?.(inside)
      // A proposal also has an `apply`, but changes nothing the merchant must hear of as done, so
      // it gets no notification or audit entry.
      if (plan.apply && plan.outcome === 'acted') {
        await inside.query(`select app.notify($1, 'workflow_action_taken', $2)`, [
          workflow.store_id,
          workflowId,
        ])
        // The triggers that write the activity log skip changes that no signed-in user makes.
        await inside.query(
          `insert into audit_log (store_id, actor_type, source, action, entity_type, entity_id, entity_label, summary)
           values ($1, 'system', 'worker', 'automation_workflows.ran', 'automation_workflows', $2, $3, $4)`,
          [workflow.store_id, workflowId, workflow.name, plan.summary],
        )
      }
      const { outcome, summary, basis } = plan.tellAt ? await notifyStaff(inside, workflow, plan) : plan
      await inside.query('select app.record_workflow_run($1, $2, $3, $4::text::json, null)', [
        workflowId,
        outcome,
        summary,
        JSON.stringify(basis ?? {}),
      ])
    })
  } catch (failure) {
    const reason = failureText(failure)
    // The failed transaction has rolled back, so the error needs a new one. It tests again whether
    // the workflow is due, so as not to record an error over a run that another job finished
    // meanwhile.
    await whileDue((inside) =>
      inside.query(`select app.record_workflow_run($1, 'error', null, null, $2)`, [workflowId, reason]),
    )
  }
}
