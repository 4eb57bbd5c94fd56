// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { useAssistantChat } from './use-assistant-chat'

vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: 'store' }) }))
vi.mock('@/foundation/backend/backend-client', () => {
  const holding = (access_token: string) => async () => ({ data: { session: { access_token } } })
  return { backendClient: { auth: { getSession: holding('old'), refreshSession: holding('new') } } }
})

const result: { current?: ReturnType<typeof useAssistantChat> } = {}
function Probe() {
  result.current = useAssistantChat()
  return null
}

async function openChat(...responses: (Response | Promise<Response>)[]) {
  const sent: { token: string | null; body: unknown }[] = []
  vi.stubGlobal('fetch', async (_: string, { headers, body }: RequestInit) => {
    sent.push({ token: new Headers(headers).get('x-auth-token'), body: JSON.parse(String(body)) })
    return responses.shift() ?? Promise.reject(new TypeError('Failed to fetch'))
  })
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Probe />
    </QueryClientProvider>,
  )
  return { sent, send: (text: string) => act(async () => result.current?.send(text)) }
}

const answer = (text: string) => Response.json({ answer: text, conversation_id: 'talk' })
const status = (code: number) => new Response('no', { status: code })

test('a refused token is renewed once, and failures are shown but never sent back', async () => {
  const { sent, send } = await openChat(status(401), answer('Well.'), status(401), status(401), status(500))
  for (const question of ['One', '  ', 'Two', 'Three', 'Four']) await send(question)
  expect(sent.map(({ token }) => token)).toEqual(['old', 'new', 'old', 'new', 'old', 'old'])
  expect(result.current?.messages.filter(({ error }) => error).map(({ content }) => content)).toEqual([
    'Your session has expired. Please refresh the page or sign in again, then ask me.',
    "I couldn't answer that just now. Please try again.",
    'Something went wrong reaching the assistant. Please try again.',
  ])
  expect(sent.at(-1)?.body).toMatchObject({
    conversation_id: 'talk',
    recentTurns: ['One', 'Well.', 'Two', 'Three'].map((content) => ({ content })),
  })
})

test('an answer that arrives after a new chat was started stays out of it', async () => {
  let arrive = (_: Response) => {}
  await openChat(
    new Promise((resolve) => {
      arrive = resolve
    }),
  )
  await act(async () => {
    const asking = result.current?.send('One')
    result.current?.reset()
    arrive(answer('Late.'))
    await asking
  })
  expect(result.current).toMatchObject({ messages: [], conversationId: null, isLoading: false })
})
