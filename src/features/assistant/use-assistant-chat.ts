import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { type AssistantMessage, askAssistant, failedReply } from './ask-service'

const CONTEXT_TURNS = 6

let counter = 0
const newAssistantMessageId = () => `m${++counter}_${Date.now()}`

interface Chat {
  messages: AssistantMessage[]
  conversationId: string | null
  isLoading: boolean
}

export function useAssistantChat() {
  const { storeId } = useCurrentStore()
  const queryClient = useQueryClient()
  const [chat, setChat] = useState<Chat>({ messages: [], conversationId: null, isLoading: false })
  /** The question that the shown chat waits for. */
  const awaitedMessage = useRef<AssistantMessage | null>(null)

  async function send(text: string): Promise<void> {
    const question = text.trim()
    if (!question || awaitedMessage.current) return
    const userMessage = { id: newAssistantMessageId(), role: 'user', content: question }
    const messages = [...chat.messages, userMessage]
    awaitedMessage.current = userMessage
    setChat({ ...chat, messages, isLoading: true })

    const reply = storeId
      ? await askAssistant({
          question,
          store_id: storeId,
          recentTurns: chat.messages
            .filter(({ error }) => !error)
            .slice(-CONTEXT_TURNS)
            .map(({ role, content }) => ({ role, content })),
          conversation_id: chat.conversationId,
        })
      : failedReply('Pick a store first, then ask me again.')
    // Drafts and workflows show up on the page behind the panel.
    void queryClient.invalidateQueries({
      queryKey: reply.hasActed ? [storeId] : [storeId, 'assistant-chats'],
    })

    // The merchant has moved to another chat: the answer stays with its own, among the past chats.
    if (awaitedMessage.current !== userMessage) return
    awaitedMessage.current = null
    setChat({
      messages: [...messages, { ...reply.message, id: newAssistantMessageId(), role: 'assistant' }],
      conversationId: reply.conversationId ?? chat.conversationId,
      isLoading: false,
    })
  }

  function loadConversation(conversationId: string | null, messages: AssistantMessage[]): void {
    awaitedMessage.current = null
    setChat({ messages, conversationId, isLoading: false })
  }

  return { ...chat, send, loadConversation, reset: () => loadConversation(null, []) }
}
