import type { MessageParam, ToolResultBlockParam, ToolUseBlock } from '@anthropic-ai/sdk/resources/messages'
import { HttpError } from '../edge-function.ts'
import { httpErrorOf } from '../http-error-of.ts'
import { logFailure } from '../log.ts'
import { callModel, textOf, toolCallsOf } from './language-model.ts'
import type { Inquiry, Tool } from './tool.ts'

const MOST_ROUNDS = 8
const MOST_CALLS_A_ROUND = 12
const MOST_WRITES = 12

/** A refusal goes back to the model, which can correct itself or tell the merchant. */
async function resultOf(
  { id, name, input }: ToolUseBlock,
  tool: Tool | undefined,
  inquiry: Inquiry,
  position: number,
): Promise<ToolResultBlockParam> {
  const result = { type: 'tool_result', tool_use_id: id } as const
  try {
    if (!tool) throw new HttpError('not_allowed', 'This tool is not available to this person.')
    if (position >= MOST_CALLS_A_ROUND || (tool.writes && inquiry.actions.length >= MOST_WRITES))
      throw new HttpError('too_many', 'This is too much for one question.')
    return { ...result, content: JSON.stringify(await tool.call(input, inquiry)) }
  } catch (error) {
    const refusal = httpErrorOf(error)
    if (!refusal) logFailure(`assistant tool ${name}`, error)
    return { ...result, is_error: true, content: refusal?.message ?? 'The tool failed.' }
  }
}

/** Lets the model call tools until it answers in words. */
export async function runToolLoop(
  inquiry: Inquiry,
  tools: Tool[],
  system: string,
  conversation: MessageParam[],
): Promise<string> {
  const messages = [...conversation]
  const toolOf = ({ name }: ToolUseBlock) => tools.find(({ definition }) => definition.name === name)
  for (let round = 1; round <= MOST_ROUNDS; round++) {
    const answer = await callModel(inquiry.backend, inquiry.storeId, {
      system,
      messages,
      tools: tools.map(({ definition }) => definition),
      tool_choice: { type: round < MOST_ROUNDS ? 'auto' : 'none' },
    })
    const calls = toolCallsOf(answer)
    // A call in an answer that was cut off may be incomplete.
    if (!calls.length || answer.stop_reason !== 'tool_use' || round === MOST_ROUNDS) {
      const text = textOf(answer)
      if (text) return text
      break
    }
    const results: ToolResultBlockParam[] = []
    for (const [position, call] of calls.entries())
      results.push(await resultOf(call, toolOf(call), inquiry, position))
    // Only now: the calls of this round were made before the model saw any of its results.
    inquiry.sawStoreText ||= calls.some((call) => toolOf(call)?.returnsStoreText)
    messages.push({ role: 'assistant', content: answer.content }, { role: 'user', content: results })
  }
  throw new HttpError('no_answer', "I couldn't answer that just now. Please try again.", 502)
}
