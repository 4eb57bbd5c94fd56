import type {
  ContentBlock,
  Message,
  MessageCreateParamsNonStreaming,
  ToolResultBlockParam,
} from '@anthropic-ai/sdk/resources/messages'
import { openStandIn, type StandIn } from './stand-in.ts'

type Asked = MessageCreateParamsNonStreaming

/** A text to answer, or tools to call: `{ read_sales: { days: 7 } }`. */
type Reply = string | Record<string, object>
export type Turn = Reply | ((asked: Asked) => Reply)

export interface ScriptedModel extends StandIn {
  /** Replaces the script: one turn for each request. A request beyond its end is refused. */
  script(...turns: Turn[]): void
  /** The requests since the script was set. */
  asked: Asked[]
}

/** What the tools gave the model in a request's last message. */
export function toolResultsOf(request: Asked | undefined): ToolResultBlockParam[] {
  const content = request?.messages.at(-1)?.content
  if (!Array.isArray(content)) return []
  return content.flatMap((block) => (block.type === 'tool_result' ? [block] : []))
}

function contentOf(reply: Reply): ContentBlock[] {
  if (typeof reply === 'string') return [{ type: 'text', text: reply, citations: null }]
  return Object.entries(reply).map(([name, input]) => ({
    type: 'tool_use',
    id: `toolu_${crypto.randomUUID().replaceAll('-', '')}`,
    caller: { type: 'direct' },
    name,
    input,
  }))
}

/** What the real service refuses too. */
function faultOf(request: Asked): string | undefined {
  const { model, max_tokens, messages } = request
  if (!model || !max_tokens || !messages?.length) return 'model, max_tokens and messages are required'
  if (messages.some(({ content }) => !content.length)) return 'messages must have non-empty content'
  const before = messages.at(-2)?.content
  const answeredIds = toolResultsOf(request).map((result) => result.tool_use_id)
  if (
    Array.isArray(before) &&
    before.some((block) => block.type === 'tool_use' && !answeredIds.includes(block.id))
  )
    return 'tool_use ids were found without tool_result blocks immediately after'
  return undefined
}

/** Stands in for the language model. Given a backend, it also sets that backend's key and address. */
export async function openScriptedModel(backend?: {
  settings: { assistantKey: string | null; providerUrls: { assistant?: string } }
}): Promise<ScriptedModel> {
  const requests: Asked[] = []
  let turns: Turn[] = []
  const refusal = (message: string) =>
    Response.json({ type: 'error', error: { type: 'invalid_request_error', message } }, { status: 400 })
  const standIn = await openStandIn({
    'POST /v1/messages': ({ json, headers }) => {
      const request = json as Asked
      requests.push(request)
      const fault = headers['x-api-key'] ? faultOf(request) : 'x-api-key header is required'
      const turn = turns.shift()
      if (fault || turn === undefined) return refusal(fault ?? 'The script has no turn left')
      const reply = typeof turn === 'function' ? turn(request) : turn
      return {
        id: `msg_${requests.length}`,
        type: 'message',
        role: 'assistant',
        model: request.model,
        content: contentOf(reply),
        stop_reason: typeof reply === 'string' ? 'end_turn' : 'tool_use',
      } satisfies Partial<Message>
    },
  })
  if (backend) {
    backend.settings.assistantKey = 'test-key'
    backend.settings.providerUrls.assistant = standIn.url
  }
  return {
    ...standIn,
    asked: requests,
    script(...next) {
      turns = next
      requests.length = 0
    },
  }
}
