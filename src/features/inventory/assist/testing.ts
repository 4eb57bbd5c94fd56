/*
 * Replaces the session and the network call beneath the assistant, so that tests run the code that
 * makes the request and can inspect what it sends. The spies stay until a test restores them.
 */
import { vi } from 'vitest'
import { backendClient } from '@/foundation/backend/backend-client'

interface Asked {
  prompt: string
  systemPrompt: string
  model: string
  store_id: string
}

/** Mocks the assistant's endpoint. Return the model's reply, or a whole response. */
export function standInForAssistant(reply: (asked: Asked) => unknown) {
  vi.spyOn(backendClient.auth, 'getSession').mockImplementation(
    async () => ({ data: { session: { access_token: 'token' } }, error: null }) as never,
  )
  const questions: Asked[] = []
  const fetchSpy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, init) => {
    const question: Asked = JSON.parse(String(init?.body))
    // Recorded before the reply is awaited, so requests that are still open are counted too.
    questions.push(question)
    const answer = await reply(question)
    return answer instanceof Response ? answer : Response.json({ content: [{ type: 'text', text: answer }] })
  })
  return { asked: questions, fetched: fetchSpy }
}

/**
 * Builds a new response for each call, since a body can be read just once.
 */
export const notConnected = () =>
  Response.json(
    { error: { code: 'not_configured', message: 'The assistant is not connected.' } },
    { status: 503 },
  )
