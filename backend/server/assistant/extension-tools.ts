/*
 * Shows the model what a store has connected and has extensions written or rewritten for it. Both
 * tools first ask the database whether the caller may manage connectors. A write then runs from
 * the builder's draft to a saved extension to an action on the inquiry. Where the builder answers
 * with a reply instead of an extension, that text is returned and nothing is saved.
 */
import * as z from 'zod'
import type { ExtensionDraft } from '../../../src/services/integrations/extension-catalogue.ts'
import { HttpError } from '../edge-function.ts'
import { draftExtension } from '../extensions/builder.ts'
import { ownExtension, writes } from '../extensions/manage.ts'
import { MANAGES_CONNECTORS } from '../integrations/connector-actions.ts'
import { defineTool, type Inquiry, queryAsCaller } from './tool.ts'

/**
 * The rows are ignored, so a refusal has to arrive as an error from the query. The list of
 * permissions is joined with commas inside the braces, as in '{a,b}', which Postgres reads as an
 * array. That suits constant names only; never build it from input.
 */
const requireManager = (inquiry: Inquiry) =>
  queryAsCaller(inquiry, `select app.require($1, variadic '{${MANAGES_CONNECTORS}}'::text[])`)

const readIntegrations = defineTool({
  name: 'read_integrations',
  description:
    'Which outside services, sales channels, product sources and advertising accounts are connected, and which extensions the store has.',
  permissions: MANAGES_CONNECTORS,
  returnsStoreText: true,
  input: z.object({}),
  async run(_, inquiry) {
    await requireManager(inquiry)
    // Queries the database directly and not through `queryAsCaller`, so the check above has to
    // stay in front of it.
    const [storeIntegrations] = await inquiry.backend.database.query<{ integrations: object }>(
      'select app.assistant_integrations($1) as integrations',
      [inquiry.storeId],
    )
    inquiry.citations.push({ source: 'integrations' })
    return storeIntegrations?.integrations ?? {}
  },
})

const writeExtension = defineTool({
  name: 'write_extension',
  description:
    'Has the AI Builder write an extension: an automation on a store event, or the store’s own provider of payments, shipping rates, tax, email or text messages. Ask first which service and events are meant and what the service needs. It is saved switched off, for the merchant to review, test and turn on.',
  permissions: MANAGES_CONNECTORS,
  writes: true,
  input: z.object({
    description: z.string().trim().min(1).max(8000).describe('All that was agreed, for the builder to go by'),
    extension_id: z.guid().optional().describe('To change one that is switched off'),
    look_up_docs: z.boolean().default(false).describe('Reads the outside service’s current documentation'),
  }),
  async run({ description, extension_id: id, look_up_docs: search }, inquiry) {
    await requireManager(inquiry)
    const { backend, storeId, caller } = inquiry
    // Loaded before the build because the builder gets the earlier extension to work from. Without
    // an id it is undefined and a new one is written.
    const earlierExtension = id ? await ownExtension(inquiry, storeId, id) : undefined
    // Refused before the builder is called, so no request is spent on a change that could not be
    // saved.
    if (earlierExtension?.enabled)
      throw new HttpError(
        'conflict',
        'This extension is in use. It can be changed after it was turned off.',
        409,
      )
    const built = await draftExtension(backend, storeId, { description, search, previous: earlierExtension })
    if ('reply' in built) return { not_built: built.reply }
    const { notes, test_plan } = built
    const draft: ExtensionDraft = built.extension
    // An id means patching the extension that exists; without one, the next statement creates it
    // and takes the new id from the result.
    if (id) await writes.update({ backend, caller, body: { id, patch: draft } }, storeId)
    const savedId =
      id ?? (await writes.create({ backend, caller, body: { extension: draft } }, storeId)).extension.id
    const action = {
      type: 'draft_extension',
      id: savedId,
      summary: `The extension “${draft.name}” is written and switched off. Review, test and turn it on under Integrations, Extensions.`,
    }
    inquiry.actions.push(action)
    // The notes and the expected test result go to the model only, which can pass them on in its
    // answer. The recorded action holds just the summary.
    return { ...action, notes, how_to_test: test_plan.expect }
  },
})

export const EXTENSION_TOOLS = [readIntegrations, writeExtension]
