/*
 * Lets a merchant list, create and change standing workflows in a chat. Creating and changing both
 * end in `save`, which checks the permission, turns a collection's name into its id, stores the
 * workflow and records the action. What they may do depends on `inquiry.sawStoreText`, which the
 * tool loop sets after a round that called a tool returning store text. The order of calls
 * therefore matters: a read in an earlier round makes a new workflow start paused and a change
 * fail.
 */
import * as z from 'zod'
import { HttpError } from '../edge-function.ts'
import { describeTemplates, saveWorkflow, type WorkflowInput } from '../workflows/save-workflow.ts'
import { defineTool, type Inquiry, queryAsCaller } from './tool.ts'

const permissions = ['manage_settings']
const name = z.string().trim().min(1).max(120)

/**
 * Shared by creating and changing, and all optional, so that a change can name just the settings
 * it is about.
 */
const settings = {
  name: name.optional(),
  description: z.string().max(600).optional(),
  condition: z.record(z.string(), z.unknown()).optional(),
  action: z.record(z.string(), z.unknown()).optional(),
  collection: name.optional().describe("The collection's name, in place of `action.collection_id`"),
  interval_hours: z.int().optional(),
}

const AWAITING_REVIEW = 'Waiting for you: check it, then resume it to start.'

/** Names are resolved here, so that the model needn't read any text of the store to act on the merchant's words. */
async function idByName(inquiry: Inquiry, noun: string, rows: string, soughtName: string): Promise<string> {
  // `rows` is put into the SQL as it stands and must end inside a where clause, so pass constants
  // only. Exact matches sort first, and two rows are enough to tell a single match from an
  // ambiguous one.
  const matches = await inquiry.backend.database.query<{ id: string; isExact: boolean }>(
    `select id, lower(name) = lower($2) as "isExact" from ${rows}
       and store_id = $1 and strpos(lower(name), lower($2)) > 0 order by 2 desc limit 2`,
    [inquiry.storeId, soughtName],
  )
  const [bestMatch, next] = matches
  // With "Summer" and "Summer Sale" in the store, "summer" picks the first, as only that one is
  // exact. "sum" fits both in part and is refused, and so are two records with the very same name.
  if (bestMatch && (!next || (bestMatch.isExact && !next.isExact))) return bestMatch.id
  throw new HttpError(
    'not_found',
    `${bestMatch ? 'More than one' : 'No'} ${noun} has this name. Ask for the exact one.`,
  )
}

async function save(inquiry: Inquiry, { collection, ...input }: WorkflowInput & { collection?: string }) {
  // Comes first because the lookup and the save below use the database directly and not through
  // `queryAsCaller`.
  await queryAsCaller(inquiry, `select app.require($1, 'manage_settings')`)
  const collection_id =
    collection &&
    (await idByName(inquiry, 'collection', 'product_collections where deleted_at is null', collection))
  // The id found by name is spread last, so it wins over a `collection_id` that the model put into
  // `action` itself. Without a collection nothing is added.
  const { id, enabled, cadence } = await saveWorkflow(inquiry.backend.database, inquiry.storeId, {
    ...input,
    action: { ...input.action, ...(collection_id && { collection_id }) },
  })
  // Goes by what was saved, not by what was asked for, so the merchant isn't told that a paused
  // workflow is running.
  const state = enabled ? 'is running' : 'stays paused until you resume it'
  const action = {
    type: 'save_workflow',
    id,
    summary: `A workflow is saved and ${state}: see Settings, Workflows.`,
  }
  inquiry.actions.push(action)
  return { ...action, cadence }
}

const listTemplates = defineTool({
  name: 'list_workflow_templates',
  description: 'The kinds of standing workflow that can run on a schedule, each with its settings.',
  permissions: [],
  input: z.object({}),
  run: async () => ({ templates: describeTemplates() }),
})

const listWorkflows = defineTool({
  name: 'list_workflows',
  description: "The store's standing workflows. Don't call it before making or changing one.",
  permissions,
  returnsStoreText: true,
  input: z.object({}),
  // The names in these rows are store text, so listing counts as a read: from the next round on,
  // `change_workflow` refuses.
  run: async (_, inquiry) => ({
    rows: await queryAsCaller(
      inquiry,
      `select name, template_key, condition, action, interval_hours, enabled, paused_reason, last_action_at
       from automation_workflows where store_id = $1 and environment = 'production' order by created_at desc limit 200`,
    ),
  }),
})

// A workflow acts without approval. So once store text may be steering the model, a new one starts paused
// and an existing one is left alone.

const createWorkflow = defineTool({
  name: 'create_workflow',
  description:
    'Sets up a standing workflow from a template. Call it before reading any products, customers or records: after that it is saved paused.',
  permissions,
  writes: true,
  input: z.object({ template_key: z.string(), ...settings }),
  // The flag changes only once a round is over, so a workflow created in the same round as the
  // first read is not paused for it.
  run: (input, inquiry) =>
    save(inquiry, { ...input, paused_reason: inquiry.sawStoreText ? AWAITING_REVIEW : undefined }),
})

const changeWorkflow = defineTool({
  name: 'change_workflow',
  description:
    'Changes the given settings of a workflow. Call it before reading any products, customers, records or workflows.',
  permissions,
  writes: true,
  input: z.object({ workflow: name.describe('Its name, or a part of it'), ...settings }),
  async run({ workflow, ...input }, inquiry) {
    if (inquiry.sawStoreText)
      throw new HttpError(
        'not_allowed',
        'This chat has read store data. The merchant has to ask for this in a new chat.',
      )
    const id = await idByName(
      inquiry,
      'workflow',
      `automation_workflows where environment = 'production'`,
      workflow,
    )
    // `workflow` was the name to search by and is taken out above. A `name` still in `input` is a
    // setting to save, so a workflow can be found by its old name and given a new one.
    return save(inquiry, { ...input, id })
  },
})

export const WORKFLOW_TOOLS = [listTemplates, listWorkflows, createWorkflow, changeWorkflow]
