import { formatShortTimeAgo } from '@/foundation/locale/dates'
import { DAY_MS } from '@/foundation/locale/durations'
import { serverNow } from '@/foundation/runtime/server-clock'

export interface ActivityEntry {
  status: string
  error?: string | null
  attempts: number
  channel?: string
  updated_at: string
}

export function activityDetail({ status, error, attempts, channel }: ActivityEntry, sent: string): string {
  if (status === 'sent') return sent
  if (status === 'skipped') return error ? `Skipped — ${error}` : 'Skipped'
  if (status === 'waiting')
    return channel === 'sms' ? 'Waits until Twilio is connected again' : 'Waits for the next hour'
  if (status !== 'failed') return ''
  return `Failed${error ? ` — ${error.slice(0, 80)}` : ''}${attempts > 1 ? ` · ${attempts} attempts` : ''}`
}

export function formatActivityAge(time: string): string {
  const days = Math.floor((serverNow() - Date.parse(time)) / DAY_MS)
  return days < 1 ? formatShortTimeAgo(time) : `${days}d ago`
}
