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
  const detectedMark = decimalMarkOf(
    file.rows.flatMap((cells) => columns.map((column) => cells[column] ?? '')),
  )
  return 'mark' in detectedMark
    ? { decimalMark: detectedMark.mark }
    : { decimalMark: file.decimalMark ?? '.', unclear: detectedMark.unclear }
}
