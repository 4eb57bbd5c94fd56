/*
 * Writes the short labels of past chats: an age and a file name for the transcript.
 */
import { serverNow } from '@/foundation/runtime/server-clock'
import { slugify } from '@/foundation/text/slug'

export function formatChatAge(timestamp: string): string {
  // A timestamp slightly ahead of the clock gives negative minutes and reads `now`. From seven
  // days on a date is shown.
  const minutes = Math.floor((serverNow() - Date.parse(timestamp)) / 60_000)
  const hours = Math.floor(minutes / 60)
  if (minutes < 1) return 'now'
  if (hours < 1) return `${minutes}m`
  if (hours < 24) return `${hours}h`
  if (hours < 7 * 24) return `${Math.floor(hours / 24)}d`
  return new Date(timestamp).toLocaleDateString(undefined, { day: 'numeric', month: 'short' })
}

export const transcriptFileStem = (title: string | null): string =>
  slugify(title ?? '').slice(0, 60) || 'chat'
