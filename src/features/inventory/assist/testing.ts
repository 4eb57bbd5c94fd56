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
  const asked: Asked[] = []
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, init) => {
    const question: Asked = JSON.parse(String(init?.body))
    asked.push(question)
    const said = await reply(question)
    return said instanceof Response ? said : Response.json({ content: [{ type: 'text', text: said }] })
  })
  return { asked, fetched }
}

export const notConnected = () =>
  Response.json(
    { error: { code: 'not_configured', message: 'The assistant is not connected.' } },
    { status: 503 },
  )
