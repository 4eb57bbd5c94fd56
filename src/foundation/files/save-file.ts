import { isCommaDecimal } from '@/ui/money-text'
import { toast } from '@/ui/toast'

/** Without it, spreadsheets read "Crème" in a CSV file as "CrÃ¨me", and write that back. */
const BYTE_ORDER_MARK = '\uFEFF'

/** Programs read these files too, so they have the same form everywhere. */
const SPREADSHEET_HINT = {
  title: 'To open the file in a spreadsheet, import it as English text',
  description:
    'Its columns are separated by commas, and its numbers have a decimal point: after a double click, 8.99 may be August 1999.',
}

/** Downloads a file. One `asGiven` is written as the person's own spreadsheet has written theirs. */
export function saveFile(file: File, { asGiven = false } = {}): void {
  const isCsv = file.type.startsWith('text/csv')
  const address = URL.createObjectURL(isCsv ? new Blob([BYTE_ORDER_MARK, file], { type: file.type }) : file)
  const link = document.createElement('a')
  link.href = address
  link.download = file.name
  link.click()
  URL.revokeObjectURL(address)
  if (isCsv && isCommaDecimal && !asGiven) toast(SPREADSHEET_HINT)
}
