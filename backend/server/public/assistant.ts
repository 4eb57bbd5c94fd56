import { callModel, MODELS } from '../assistant/language-model.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { readJsonBody } from '../json.ts'
import { requireMember } from './member.ts'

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
  if (model !== MODELS.quick) throw new HttpError('unknown_model', 'This model is not available.')
  const { content } = await callModel(backend, String(store_id), {
    model,
    system: system || undefined,
    messages: [{ role: 'user', content: prompt }],
  })
  return Response.json({ content })
}
