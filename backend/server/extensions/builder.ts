import * as z from 'zod'
import { callModel, type ModelRequest, textOf, toolCallsOf } from '../assistant/language-model.ts'
import type { Backend } from '../backend.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import { MANAGES_CONNECTORS } from '../integrations/connector-actions.ts'
import { readCredential } from '../integrations/connector-settings.ts'
import { readJsonBody } from '../json.ts'
import { requireMember } from '../public/member.ts'
import { BUILDER_REFERENCE } from './builder-reference.ts'
import { behaviourSchema, faultOf } from './extension-schema.ts'

const MAX_TURNS = 3

const requestSchema = behaviourSchema
  .pick({ kind: true, tier: true, provides: true })
  .partial()
  .extend({
    description: z
      .string()
      .trim()
      .min(1, 'A description is required.')
      .max(10_000, 'The description is too long.'),
    execution: z.enum(['hosted', 'remote']).optional(),
    previous: behaviourSchema.partial().optional(),
    search: z.boolean().optional(),
  })

const draftSchema = z.object({
  extension: behaviourSchema,
  notes: z.string().describe('What it does, and which secrets to connect under which names.'),
  test_plan: z.object({
    expect: z.string(),
    needs_sandbox_key: z.boolean().default(false),
    payment_returns_checkout_url: z.boolean().default(false),
    sample_input: z.record(z.string(), z.unknown()).default({}).describe("The event's data."),
  }),
  references: z.array(z.string()).default([]).describe('The headings of the reference that it relies on.'),
})

const SYSTEM = `You write extensions for a merchant's store. Call write_extension with one, relying only on the reference below; prefer a recipe where one does the job. Never put a credential into it: name it as a secret. If the request is nothing to build, or can't be built, answer in a few plain sentences instead.

${Object.entries(BUILDER_REFERENCE)
  .map(([heading, text]) => `# ${heading}\n${text}`)
  .join('\n\n')}`

const WRITE_TOOL = {
  name: 'write_extension',
  description: 'Hands the merchant a draft to review.',
  input_schema: { ...z.toJSONSchema(draftSchema, { io: 'input' }), type: 'object' as const },
}
const SEARCH_TOOL = { type: 'web_search_20250305', name: 'web_search', max_uses: 3 } as const

type Draft = Omit<z.output<typeof draftSchema>, 'references'> & {
  grounding_used: { doc: string; heading: string }[]
}

/** A draft, or words where the description is nothing to build. Nothing is saved. */
export async function draftExtension(
  backend: Backend,
  storeId: string,
  {
    description,
    previous,
    search,
    ...wishes
  }: Omit<z.output<typeof requestSchema>, 'previous'> & {
    previous?: object
  },
): Promise<Draft | { reply: string }> {
  const ownKey = await readCredential(backend, storeId, 'anthropic_api_key')
  const content = [
    previous && `Change this draft: ${JSON.stringify(previous)}`,
    Object.keys(wishes).length > 0 && `Use these values: ${JSON.stringify(wishes)}`,
    search && "Look up an outside provider's official documentation before you call its API.",
    description,
  ]
  const messages: ModelRequest['messages'] = [{ role: 'user', content: content.filter(Boolean).join('\n\n') }]
  const tools = search ? [WRITE_TOOL, SEARCH_TOOL] : [WRITE_TOOL]

  for (let turn = 0; turn < MAX_TURNS; turn++) {
    const answer = await callModel(backend, storeId, { system: SYSTEM, messages, tools }, ownKey)
    messages.push({ role: 'assistant', content: answer.content })
    if (answer.stop_reason === 'pause_turn') continue
    const calls = toolCallsOf(answer)
    if (!calls[0]) return { reply: textOf(answer) }
    const { data, error } = draftSchema.safeParse(calls[0].input)
    const fault = data ? faultOf(data.extension) : z.prettifyError(error)
    if (data && !fault) {
      const { references, ...draft } = data
      const headings = Object.keys(BUILDER_REFERENCE).filter((heading) => references.includes(heading))
      return {
        ...draft,
        grounding_used: headings.map((heading) => ({ doc: 'Extension reference', heading })),
      }
    }
    messages.push({
      role: 'user',
      content: calls.map(({ id }) => ({
        type: 'tool_result',
        tool_use_id: id,
        is_error: true,
        content: fault,
      })),
    })
  }
  throw new HttpError(
    'build_failed',
    'The builder could not write a working draft. Try describing it differently.',
    502,
  )
}

export async function buildExtension(backend: Backend, request: Request): Promise<Response> {
  const body = await readJsonBody(request)
  await requireMember(backend, request, body.store_id, ...MANAGES_CONNECTORS)
  const built = await draftExtension(
    backend,
    String(body.store_id).toLowerCase(),
    parseBody({ body }, requestSchema),
  )
  return Response.json('reply' in built ? { not_a_build: true, reply: built.reply } : built)
}
