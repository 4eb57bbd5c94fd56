import type {
  Message,
  MessageCreateParamsNonStreaming,
  Model,
  ToolUseBlock,
} from '@anthropic-ai/sdk/resources/messages'
import { limit } from '../auth/limits.ts'
import type { Backend } from '../backend.ts'
import { MissingSetting } from '../missing-setting.ts'
import { callProvider } from '../providers/call-provider.ts'
import { withoutReason } from '../providers/provider-error.ts'

/** Without the type's "any other text": a retired model leaves this list with the SDK's next update. */
type ListedModel<Name = Model> = Name extends string ? (string extends Name ? never : Name) : never

export const MODELS = {
  quick: 'claude-haiku-4-5',
  capable: 'claude-sonnet-4-6',
} as const satisfies Record<string, ListedModel>

const MAX_ANSWER_TOKENS = 8192
const TIMEOUT_MS = 120_000
/** The platform pays for every request. Enough for the texts of 12,000 products in an hour. */
const REQUESTS_AN_HOUR = 1500

export type ModelRequest = Pick<
  MessageCreateParamsNonStreaming,
  'system' | 'messages' | 'tools' | 'tool_choice'
> &
  Partial<Pick<MessageCreateParamsNonStreaming, 'model' | 'max_tokens'>>

export type ModelAnswer = Pick<Message, 'content' | 'stop_reason'>

/** Refuses without a key. Call it first where other work would be wasted. */
export function requireModelKey({ settings }: Pick<Backend, 'settings'>): string {
  if (settings.assistantKey) return settings.assistantKey
  throw new MissingSetting('not_configured', 'The assistant is not connected.', ['ASSISTANT_KEY'], 503)
}

/** One request to the language model, counted against the hourly limit of `payerId`: a store or an agency. */
export async function callModel(
  backend: Backend,
  payerId: string,
  request: ModelRequest,
  ownKey?: string | null,
): Promise<ModelAnswer> {
  const key = ownKey ?? requireModelKey(backend)
  await limit(backend, `assistant:${payerId.toLowerCase()}`, REQUESTS_AN_HOUR, 60)
  const answer = await callProvider<Partial<Message> | null>(backend, 'assistant', '/v1/messages', {
    headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
    json: {
      model: MODELS.capable,
      max_tokens: MAX_ANSWER_TOKENS,
      ...request,
    } satisfies MessageCreateParamsNonStreaming,
    timeoutMs: TIMEOUT_MS,
  }).catch((error: unknown) => {
    // Why a merchant's own key is refused is theirs to know.
    if (ownKey) throw error
    return withoutReason('The assistant could not answer. Please try again later.')(error)
  })
  return {
    content: Array.isArray(answer?.content) ? answer.content : [],
    stop_reason: answer?.stop_reason ?? null,
  }
}

export const textOf = ({ content }: ModelAnswer): string =>
  content
    .flatMap((block) => (block.type === 'text' ? [block.text] : []))
    .join('\n')
    .trim()

export const toolCallsOf = ({ content }: ModelAnswer): ToolUseBlock[] =>
  content.filter((block) => block.type === 'tool_use')
