/*
 * Answers a merchant's question by letting a language model call tools on the store's data. The
 * request is checked, one query reads the caller's setting, and the tools open to the caller go
 * into the loop together with the recent turns. The tools write their charts, citations and
 * actions to one shared inquiry, from which the reply is built and stored once the loop has ended.
 */
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import { readJsonBody } from '../json.ts'
import { requireMember } from '../public/member.ts'
import { advertisingTool } from './advertising-tool.ts'
import { bannerTool } from './banner-tool.ts'
import { DRAFT_TOOLS } from './draft-tools.ts'
import { EXTENSION_TOOLS } from './extension-tools.ts'
import { requireModelKey } from './language-model.ts'
import { READ_TOOLS } from './read-tools.ts'
import { systemPrompt } from './system-prompt.ts'
import { type Inquiry, queryAsCaller } from './tool.ts'
import { runToolLoop } from './tool-loop.ts'
import { WORKFLOW_TOOLS } from './workflow-tools.ts'

const TOOLS = [
  ...READ_TOOLS,
  ...DRAFT_TOOLS,
  ...WORKFLOW_TOOLS,
  ...EXTENSION_TOOLS,
  advertisingTool,
  bannerTool,
]
/**
 * Each permission that a tool names, once. They go to the database as one comma-separated text,
 * which SETTING splits again.
 */
const PERMISSIONS = [...new Set(TOOLS.flatMap((tool) => tool.permissions))]

const MAX_BODY_BYTES = 1_000_000
const LONGEST_TEXT = 8000

const askSchema = z.object({
  question: z.string().trim().min(1).max(LONGEST_TEXT, 'This question is too long.'),
  store_id: z.guid(),
  recentTurns: z
    .array(z.object({ role: z.enum(['user', 'assistant']).catch('assistant'), content: z.string() }))
    .max(6)
    .default([]),
  conversation_id: z.guid().nullish(),
})

interface Setting {
  today: string
  /** The first and last day of the periods that people name. */
  periods: string
  currency: string
  /**
   * Those of PERMISSIONS that the caller has in this store.
   */
  held: string[]
  /**
   * Null if no conversation with the given id was found in this store.
   */
  sawStoreText: boolean | null
}

/**
 * Weeks begin on Monday: on Wednesday the 15th this week began on the 13th, so last week runs from
 * the 6th to the 12th. A currency that isn't three capital letters falls back to USD.
 */
const SETTING = `
  select to_char(today, 'FMDay, YYYY-MM-DD') as today,
    format('Yesterday was %s; last week %s to %s; last month %s to %s.', today - 1,
      date_trunc('week', today)::date - 7, date_trunc('week', today)::date - 1,
      (date_trunc('month', today) - interval '1 month')::date, date_trunc('month', today)::date - 1) as periods,
    coalesce((select substring(currency from '^[A-Z]{3}$') from stores where id = $1), 'USD') as currency,
    to_jsonb(array(select one from unnest(string_to_array($2, ',')) one where app.may($1, one))) as held,
    (select saw_store_text from assistant_conversations where store_id = $1 and id = $3) as "sawStoreText"
  from (select (now() at time zone app.store_time_zone($1))::date as today) clock`

/** What was done before the model failed stays done, so it is reported: asking again would do it twice. */
function reportActions({ actions }: Inquiry, failure: unknown): string {
  if (!actions.length || !(failure instanceof HttpError)) throw failure
  return [
    "I couldn't finish my answer, but this is done:",
    ...actions.map(({ summary }) => `- ${summary}`),
  ].join('\n')
}

/** Answers one question with the caller's own permissions, and stores the exchange. */
export async function ask(backend: Backend, request: Request): Promise<Response> {
  const body = await readJsonBody(request, MAX_BODY_BYTES)
  // Comes before the schema, so an outsider is refused as such, whatever else the body contains.
  const caller = await requireMember(backend, request, body.store_id)
  const { question, store_id: storeId, recentTurns, conversation_id = null } = parseBody({ body }, askSchema)
  requireModelKey(backend)

  const scope = { backend, caller, storeId }
  const [setting] = await queryAsCaller<Setting>(scope, SETTING, PERMISSIONS.join(), conversation_id)
  if (!setting) throw new Error('The store’s settings were not read')
  const inquiry: Inquiry = {
    ...scope,
    currency: setting.currency,
    // Earlier answers of unknown origin may quote the store's data too.
    sawStoreText: setting.sawStoreText ?? recentTurns.some(({ role }) => role === 'assistant'),
    datasets: new Map(),
    citations: [],
    charts: [],
    actions: [],
  }
  // One of a tool's permissions is enough to be offered it, and a tool that lists none is open to
  // every member.
  const tools = TOOLS.filter(
    ({ permissions }) => !permissions.length || permissions.some((one) => setting.held.includes(one)),
  )
  // Long turns are cut, not refused as a long question is, and turns with nothing but white space
  // are dropped.
  const turns = recentTurns
    .map(({ role, content }) => ({ role, content: content.trim().slice(0, LONGEST_TEXT) }))
    .filter(({ content }) => content)

  const answer = await runToolLoop(inquiry, tools, systemPrompt(setting), [
    ...turns,
    { role: 'user', content: question },
  ]).catch((failure: unknown) => reportActions(inquiry, failure))

  // Read only after the loop, since a tool may have set sawStoreText meanwhile; a copy taken
  // earlier would store the old value.
  const { citations, charts, actions, sawStoreText } = inquiry
  const reply = { answer, citations, charts, actions }
  const [storedExchange] = await backend.database.query<{ id: string }>(
    'select app.record_exchange($1, $2, $3, $4, $5::text::jsonb, $6) as id',
    [storeId, caller.userId, conversation_id, question, JSON.stringify(reply), sawStoreText],
  )
  return Response.json({ ...reply, conversation_id: storedExchange?.id })
}
