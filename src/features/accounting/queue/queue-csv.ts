/*
 * Writes queue items as a CSV file, one line per item under a fixed heading row.
 */
import { toCsv } from '@/foundation/files/csv'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import type { PostingQueueItem } from '@/services/accounting/posting-status'
import { csvFile, quotedLine } from '@/shared/reports/report-files'

const HEADINGS = [
  'Transaction ID',
  'Date',
  'Amount',
  'Payment Method',
  'Status',
  'Retry Count',
  'Error',
  'Completed At',
]

export function queueCsv(items: PostingQueueItem[], timeZone: string): File {
  // An absent time gives an empty field, as for a sale not yet completed.
  const moment = (time: string | null) => (time ? quotedLine(formatStoreDateTime(time, timeZone)) : '')
  // Five entries fill the eight headings, because the toCsv entry already holds four
  // comma-separated fields. Keep their order in step with HEADINGS.
  const lines = items.map((item) => [
    item.id,
    moment(item.created_at),
    toCsv([[item.total, item.payment_method, item.accounting_status, item.accounting_retry_count]]),
    quotedLine(item.last_accounting_error),
    moment(item.accounting_completed_at),
  ])
  return csvFile(
    'transaction-queue',
    [HEADINGS, ...lines].map((fields) => fields.join(',')).join('\n'),
    'text/csv',
  )
}
