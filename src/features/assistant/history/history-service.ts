import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import { saveFile } from '@/foundation/files/save-file'
import {
  type AssistantConversation,
  buildTranscriptMarkdown,
  getAssistantMessages,
  listAssistantConversations,
} from '@/services/assistant/assistant-conversations'
import { transcriptFileStem } from './chat-labels'

export const pastChatsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'assistant-chats'],
    staleTime: 0,
    queryFn: () => listAssistantConversations(storeId),
  })

/** 0 where they can't be read. */
async function countRunningWorkflows(storeId: string): Promise<number> {
  await setStoreContext(storeId)
  const workflows = backendClient.from('automation_workflows').select('id', { count: 'exact', head: true })
  const { count } = await filterProduction(workflows.eq('store_id', storeId).eq('enabled', true))
  return count ?? 0
}

export const runningWorkflowsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'workflows', 'running'],
    staleTime: 0,
    queryFn: () => countRunningWorkflows(storeId),
  })

export const lastActiveAt = (conversation: AssistantConversation) =>
  conversation.last_message_at ?? conversation.created_at

export type TranscriptFormat = 'pdf' | 'md'

interface TranscriptRequest {
  conversation: AssistantConversation
  format: TranscriptFormat
  assistantName: string
  timeZone: string
}

export async function downloadTranscript(
  storeId: string,
  { conversation, format, assistantName, timeZone }: TranscriptRequest,
): Promise<void> {
  const messages = await getAssistantMessages(storeId, conversation.id)
  if (format === 'pdf') {
    const { downloadTranscriptPdf } = await import('./download-transcript-pdf')
    const heading = {
      title: conversation.title ?? '',
      createdAt: conversation.created_at,
      assistantName,
      timeZone,
    }
    return downloadTranscriptPdf(heading, messages)
  }
  const text = buildTranscriptMarkdown(conversation, messages, assistantName, timeZone)
  const day = new Date(lastActiveAt(conversation)).toISOString().slice(0, 10)
  saveFile(
    new File([text], `${transcriptFileStem(conversation.title)}-${day}.md`, {
      type: 'text/markdown;charset=utf-8',
    }),
  )
}
