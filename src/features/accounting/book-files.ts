import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { csvFile, quotedLine, type ReportContext } from '@/shared/reports/report-files'
import { useReportContext } from '@/shared/reports/use-report-context'
import { queueCountsQuery } from './accounting-queries'

/** Whoever gets a file of the books doesn't see the page's notice of what they lack. */
export function useBookContext(): ReportContext {
  const context = useReportContext()
  const { failed = 0, pending = 0, processing = 0 } = useQuery(queueCountsQuery(useStoreId())).data ?? {}
  const missing = failed + pending + processing
  return missing
    ? { ...context, note: `Not in these figures yet: ${formatCount(missing, 'transaction')}` }
    : context
}

/** The first two lines are title and period. */
export function bookCsv(report: string, [title = '', period = '', ...lines]: string[], note?: string): File {
  return csvFile(report, [title, period, ...(note ? [quotedLine(note)] : []), ...lines].join('\n'))
}
