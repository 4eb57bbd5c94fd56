import { DAY_MS } from '@/foundation/locale/durations'
import { serverNow } from '@/foundation/runtime/server-clock'
import { RESTORE_WINDOW_DAYS } from '@/ui/restore-window'

/** The backend's clock may be ahead of this one. */
const wholeDaysSince = (deletedAt: string) =>
  Math.max(0, Math.floor((serverNow() - Date.parse(deletedAt)) / DAY_MS))

export function deletedAgoLabel(deletedAt: string | null | undefined): string {
  if (!deletedAt) return ''
  const days = wholeDaysSince(deletedAt)
  if (days === 0) return 'deleted today'
  return days === 1 ? 'deleted yesterday' : `deleted ${days} days ago`
}

/** For how many days a deleted record can still be brought back. */
export function restoreDaysLeft(deletedAt: string | null | undefined): number | null {
  return deletedAt ? Math.max(0, RESTORE_WINDOW_DAYS - wholeDaysSince(deletedAt)) : null
}
