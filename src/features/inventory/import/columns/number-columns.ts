import { type DecimalMark, decimalMarkOf } from '@/services/products/files/loose-number'
import type { ImportDataType, ImportFile } from './target-fields'

interface Numbers {
  decimalMark: DecimalMark
  /** A number that the file alone doesn't explain. */
  unclear?: string
}

interface Column {
  sourceField: string
  dataType: ImportDataType
}

/** How the numbers in the mapped columns are written. */
export function numbersOf(file: ImportFile, mappings: readonly Column[]): Numbers {
  const columns = mappings
    .filter(({ dataType, sourceField }) => dataType === 'number' && sourceField)
    .map(({ sourceField }) => file.headers.indexOf(sourceField))
  const numbers = file.rows.flatMap((cells) => columns.map((column) => cells[column] ?? ''))
  const detectedMark = decimalMarkOf(numbers)
  if ('mark' in detectedMark) return { decimalMark: detectedMark.mark }
  // Spreadsheets that write decimals after a comma put semicolons between the columns, so "2,500" is above a thousand.
  const hasThousands = !file.delimiter && !numbers.some((number) => /\d\.\d/.test(number))
  return hasThousands
    ? { decimalMark: '.' }
    : { decimalMark: file.decimalMark ?? '.', unclear: detectedMark.unclear }
}
