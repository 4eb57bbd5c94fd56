/*
 * Lists, reads and deletes a store's assistant conversations, and writes one out as a Markdown
 * transcript. The three backend calls follow one order: await setStoreContext, build a query
 * limited to the store, narrow it with filterProduction, and pass the response through unwrap. The
 * transcript builder queries nothing; it works on a conversation and messages that its caller has
 * loaded.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { formatCount } from '@/foundation/text/plural'

export type AssistantConversation = Pick<
  Row<'assistant_conversations'>,
  'id' | 'store_id' | 'title' | 'message_count' | 'last_message_at' | 'created_at'
>
export type StoredAssistantMessage = Pick<
  Row<'assistant_messages'>,
  'id' | 'role' | 'content' | 'citations' | 'charts' | 'actions' | 'seq' | 'created_at'
>
export type AssistantChartSpec = NonNullable<StoredAssistantMessage['charts']>[number]

export async function listAssistantConversations(
  storeId: string,
  limit = 50,
): Promise<AssistantConversation[]> {
  await setStoreContext(storeId)
  const conversations = backendClient
    .from('assistant_conversations')
    .select('id, store_id, title, message_count, last_message_at, created_at')
    .eq('store_id', storeId)
  // The sort comes with the limit, so the conversations cut off are those whose last message is
  // oldest.
  return unwrap(
    await filterProduction(conversations).order('last_message_at', { ascending: false }).limit(limit),
  )
}

export async function getAssistantMessages(
  storeId: string,
  conversationId: string,
): Promise<StoredAssistantMessage[]> {
  await setStoreContext(storeId)
  const messages = backendClient
    .from('assistant_messages')
    .select('id, role, content, citations, charts, actions, seq, created_at')
    .eq('store_id', storeId)
    .eq('conversation_id', conversationId)
  // Sorted by ascending seq, so in a conversation longer than the cap it is the latest messages
  // that are left out.
  return unwrap(await filterProduction(messages).order('seq').limit(DEFAULT_QUERY_CAP))
}

export async function deleteAssistantConversation(storeId: string, conversationId: string): Promise<void> {
  await setStoreContext(storeId)
  const conversation = backendClient
    .from('assistant_conversations')
    .delete()
    .eq('id', conversationId)
    .eq('store_id', storeId)
  // An id that matches no production conversation of this store deletes nothing.
  unwrap(await filterProduction(conversation))
}

const tableRow = (cells: string[]) => `| ${cells.join(' | ')} |`

/** The lines of one chart in a transcript: its title over a table of its figures. */
export function chartMarkdownTable({ title, subtitle, xKey, series, rows }: AssistantChartSpec): string[] {
  // Header, divider and rows all take xKey first and then the series in order, which keeps the
  // columns aligned. A value missing from a row becomes an empty cell: May with revenue 12 and no
  // orders gives "| May | 12 |  |".
  return [
    '',
    subtitle ? `${title} — ${subtitle}` : title,
    tableRow([xKey, ...series.map(({ label }) => label)]),
    tableRow(['---', ...series.map(() => '---')]),
    ...rows.map((row) =>
      tableRow([xKey, ...series.map(({ key }) => key)].map((key) => String(row[key] ?? ''))),
    ),
  ]
}

export function buildTranscriptMarkdown(
  conversation: Pick<AssistantConversation, 'title' | 'created_at'>,
  messages: Pick<StoredAssistantMessage, 'role' | 'content' | 'charts'>[],
  assistantName: string,
  timeZone?: string,
): string {
  const startTime = formatStoreDateTime(conversation.created_at, timeZone)
  const count = formatCount(messages.length, 'message')
  // Any role other than 'user' goes under the assistant's name. Null charts add no lines. Each
  // message ends in an empty entry, which separates it from the next heading and ends the whole
  // text with a newline.
  const lines = messages.flatMap(({ role, content, charts }) => [
    `## ${role === 'user' ? 'You' : assistantName}`,
    '',
    content,
    '',
    ...(charts ?? []).flatMap((chart) => [...chartMarkdownTable(chart), '']),
  ])
  return [
    `# ${conversation.title ?? ''}`,
    '',
    `Started ${startTime} · ${count}`,
    '',
    '---',
    '',
    ...lines,
  ].join('\n')
}
