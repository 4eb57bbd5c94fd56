import { formatStoreDate } from '@/foundation/locale/dates'
import { serverNow } from '@/foundation/runtime/server-clock'

/** The three lines that head a report's PDF and CSV. */
export const headingLines = (title: string, period: string, timeZone: string) =>
  [title, `Period: ${period}`, `Generated: ${formatStoreDate(serverNow(), timeZone)}`] as const

/** Blocks of lines, each followed by an empty line. Free text must come through `quotedLine` or `toCsv`. */
export const toSectionedCsv = (blocks: readonly (readonly string[])[]) =>
  blocks.map((lines) => `${lines.join('\n')}\n\n`).join('')
