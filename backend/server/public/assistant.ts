import { limit } from '../auth/limits.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { readJsonBody } from '../json.ts'
import { askProvider } from '../providers/ask-provider.ts'
import { withoutReason } from '../providers/provider-error.ts'
import { requireMember } from './member.ts'

const MODELS = ['claude-haiku-4-5']
const MAX_ANSWER_TOKENS = 8192
const TIMEOUT_MS = 120_000
/** The platform pays for every question. Enough for the texts of 12,000 products in an hour. */
const QUESTIONS_AN_HOUR = 1500
const LONGEST_QUESTION = 200_000
/** A character takes up to six bytes in JSON. */
const MAX_BODY_BYTES = 6 * LONGEST_QUESTION + 1000

/** Passes one prompt of a store's person to the language model service and gives back its answer. */
export async function generate(backend: Backend, request: Request): Promise<Response> {
  const { prompt, systemPrompt, model, store_id } = await readJsonBody(request, MAX_BODY_BYTES)
  await requireMember(backend, request, store_id)
  if (typeof prompt !== 'string' || !prompt.trim())
    throw new HttpError('invalid_request', 'The request needs a prompt.')
  const system = typeof systemPrompt === 'string' ? systemPrompt : ''
  if (prompt.length + system.length > LONGEST_QUESTION)
    throw new HttpError('too_long', 'This is too much text for the assistant.', 413)
  if (typeof model !== 'string' || !MODELS.includes(model))
    throw new HttpError('unknown_model', 'This model is not available.')
  const { assistantKey } = backend.settings
  if (!assistantKey) {
    throw new HttpError(
      'not_configured',
      'The assistant is not connected: the setting ASSISTANT_KEY is missing.',
      503,
    )
  }
  await limit(backend, `assistant:${String(store_id).toLowerCase()}`, QUESTIONS_AN_HOUR, 60)
  const answer = await askProvider<{ content?: unknown } | null>(backend, 'assistant', '/v1/messages', {
    headers: { 'x-api-key': assistantKey, 'anthropic-version': '2023-06-01' },
    json: {
      model,
      max_tokens: MAX_ANSWER_TOKENS,
      system: system || undefined,
      messages: [{ role: 'user', content: prompt }],
    },
    timeoutMs: TIMEOUT_MS,
  }).catch(withoutReason('The assistant could not answer. Please try again later.'))
  const content = answer?.content
  return Response.json({ content: Array.isArray(content) ? content : [] })
}
