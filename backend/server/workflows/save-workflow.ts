/*
 * Turns partial input from the merchant's side into a stored workflow. Settings are laid over the
 * stored ones, checked against the template's schemas, and written by a single insert or update;
 * `describeTemplates` gives out those same schemas, so a model sees the fields that saving will
 * accept. An update marks the workflow as adopted, which takes it out of reach of the autonomous
 * pass that slows and retires idle ones.
 */
import * as z from 'zod'
import { WORKFLOW_TEMPLATES } from '../../../src/services/assistant/workflow-templates.ts'
import type { Queries } from '../database/database.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import { TEMPLATES, templateOf } from './catalogue.ts'

export interface WorkflowInput {
  /** Changes that workflow; what is left out stays, also inside `condition` and `action`. */
  id?: string
  template_key?: string
  name?: string
  description?: string
  condition?: object
  action?: object
  interval_hours?: number
  /** Stores it paused with this reason, for the merchant alone to resume. */
  paused_reason?: string
}

interface Stored {
  template_key: string
  condition: object | null
  action: object | null
}

/** Every template with the JSON schemas of its settings, for the language model. */
export const describeTemplates = () =>
  Object.entries(TEMPLATES).map(([key, { condition, action }]) => ({
    template_key: key,
    does: WORKFLOW_TEMPLATES[key]?.blurb,
    condition: z.toJSONSchema(condition, { io: 'input' }).properties,
    action: z.toJSONSchema(action, { io: 'input' }).properties,
  }))

/** Creates or changes a workflow. The caller has checked `manage_settings`; the table keeps the limit and intervals. */
export async function saveWorkflow(inside: Queries, storeId: string, input: WorkflowInput) {
  // Comparing the id as text makes a malformed one find no row and end in the 404 below, where a
  // cast to uuid would raise a database error.
  const [storedWorkflow] = input.id
    ? await inside.query<Stored>(
        'select template_key, condition, action from automation_workflows where id::text = $1 and store_id = $2',
        [input.id, storeId],
      )
    : []
  if (input.id && !storedWorkflow) throw new HttpError('not_found', 'This workflow no longer exists.', 404)
  // The stored key wins, so an update can't turn a workflow into another template.
  const key = storedWorkflow?.template_key ?? input.template_key ?? ''
  const template = templateOf(key)
  // The merge is one level deep and happens before the check, so the schemas judge the whole
  // result. Stored `{ window_days: 14, drop_percent: 20 }` with input `{ window_days: 7 }` becomes
  // `{ window_days: 7, drop_percent: 20 }`.
  const { condition, action } = parseBody(
    {
      body: {
        condition: { ...storedWorkflow?.condition, ...input.condition },
        action: { ...storedWorkflow?.action, ...input.action },
      },
    },
    z.object({ condition: template.condition, action: template.action }),
  )
  // The schema can check only the form of the id; that the collection exists in this very store
  // has to be asked of the database.
  if (action.collection_id) {
    const [collection] = await inside.query(
      'select from product_collections where id = $1 and store_id = $2 and deleted_at is null',
      [action.collection_id, storeId],
    )
    if (!collection) throw new HttpError('not_found', 'This store has no such collection.', 404)
  }

  // Both statements share one parameter list, in which `$2` is the id for an update and the
  // template key for an insert. In an update null means "leave as it is". A pause reason switches
  // the workflow off, but its absence does not switch it on again, and a reason already there is
  // kept.
  const [workflow] = await inside.query<{ id: string; name: string; cadence: string; enabled: boolean }>(
    `${
      storedWorkflow
        ? `update automation_workflows set name = coalesce($3, name), description = coalesce($4, description),
             condition = $5::text::jsonb, action = $6::text::jsonb, interval_hours = coalesce($7, interval_hours),
             enabled = enabled and $8::text is null, paused_reason = coalesce(paused_reason, $8), adopted = true,
             updated_at = now()
           where store_id = $1 and id = $2`
        : `insert into automation_workflows
             (store_id, template_key, name, description, condition, action, interval_hours, enabled, paused_reason, paused_by)
           values ($1, $2, $3, $4, $5::text::jsonb, $6::text::jsonb, $7, $8::text is null, $8,
             case when $8 is not null then 'merchant' end)`
    } returning id, name, cadence, enabled`,
    [
      storeId,
      input.id ?? key,
      input.name ?? (storedWorkflow ? null : WORKFLOW_TEMPLATES[key]?.label),
      input.description ?? null,
      JSON.stringify(condition),
      JSON.stringify(action),
      input.interval_hours ?? null,
      input.paused_reason ?? null,
    ],
  )
  // Reached when the workflow was deleted between the read above and this update.
  if (!workflow) throw new HttpError('not_found', 'This workflow no longer exists.', 404)
  return { ...workflow, condition, action }
}
