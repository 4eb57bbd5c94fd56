import { type DecimalMark, decimalMarkOf } from '@/services/products/files/loose-number'
import { type ImportDataType, type ImportFile, type ImportTarget, isCustomTarget } from './target-fields'

interface Numbers {
  decimalMark: DecimalMark
  /** A number that the file alone doesn't explain. */
  unclear?: string
}

interface Column {
  sourceField: string
  targetField: ImportTarget
  dataType: ImportDataType
}

/** How the numbers in the mapped columns are written. */
export function numbersOf(file: ImportFile, mappings: readonly Column[]): Numbers {
  const columns = mappings.filter(({ dataType, sourceField }) => dataType === 'number' && sourceField)
  const numbersIn = (some: readonly Column[]) => {
    const places = some.map(({ sourceField }) => file.headers.indexOf(sourceField))
    return file.rows.flatMap((cells) => places.map((column) => cells[column] ?? ''))
  }
  const numbers = numbersIn(columns)
  const detectedMark = decimalMarkOf(numbers)
  if ('mark' in detectedMark) return { decimalMark: detectedMark.mark }
  // Most spreadsheets that write decimals after a comma put semicolons between the columns, so a price of "2,500" is above
  // a thousand. Only weights and other measures have three decimals: "2,500" kg may be either.
  const measures = columns.filter(
    ({ targetField }) => targetField === 'weight_grams' || isCustomTarget(targetField),
  )
  const hasThousands =
    !file.delimiter &&
    !numbers.some((number) => /\d\.\d/.test(number)) &&
    !('unclear' in decimalMarkOf(numbersIn(measures)))
  return hasThousands
    ? { decimalMark: '.' }
    : { decimalMark: file.decimalMark ?? '.', unclear: detectedMark.unclear }
}
