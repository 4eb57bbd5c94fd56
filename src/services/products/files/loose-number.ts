import { inPlainDigits } from '@/ui/plain-digits'

export type DecimalMark = '.' | ','

/** Without currency, unit and thousands' blanks. Other text stays: "12 (6 pack)" and "10/12" are no single number. */
const withoutUnit = (value: unknown) =>
  inPlainDigits(String(value ?? ''))
    .trim()
    // The dots in "Rs. 500", "L.E.500" and "S/.500" are no decimal points.
    .replace(/^(?:[^\d+\-.]*\p{L}\/?\.)+/u, '')
    .replace(/^[^\d+\-.]+/, '')
    // Whole amounts: "500/-" and "5.-".
    .replace(/(?<=\d)\s?[.,:/][-–]+(?![-–])\D*$/, '')
    // "12 Stk." and "12.50 incl. VAT"
    .replace(/(?<=\d)[^\d+\-.,][^\d+-]*$/, '')
    // "1, 200" and "12 .50". "10, 12" may be two numbers.
    .replace(/(?<=\d)(?:\s[.,]|\.\s|,\s(?=\d{3}(?!\d)))(?=\d)/g, (mark) => mark.trim())
    .replace(/^([+-])[^\d.+-]+/, '$1')
    .replace(/(?<=\d)[\s'’](?=\d{3}(?!\d))/g, '')

/** The decimal mark that a number itself gives away. "1,234" doesn't: it may be above a thousand, or above one. */
function markIn(digits: string): DecimalMark | 'unclear' | undefined {
  const marks: string[] = digits.match(/[.,]/g) ?? []
  const last = marks.at(-1)
  if (last !== '.' && last !== ',') return undefined
  const otherMark = last === '.' ? ',' : '.'
  if (marks.length > 1) return marks.includes(otherMark) ? last : otherMark
  return /^[+-]?[1-9]\d{0,2}[.,]\d{3}$/.test(digits) ? 'unclear' : last
}

/** The decimal mark of a file's numbers, or the first number that can be read in two ways and that nothing explains. */
export function decimalMarkOf(cells: Iterable<string>): { mark: DecimalMark } | { unclear: string } {
  const marks = new Set<DecimalMark>()
  let unclear: string | undefined
  for (const cell of cells) {
    const mark = markIn(withoutUnit(cell))
    if (mark === 'unclear') unclear ??= cell.trim()
    else if (mark) marks.add(mark)
  }
  const [mark = '.', ...otherMarks] = marks
  return unclear !== undefined && (marks.size === 0 || otherMarks.length > 0) ? { unclear } : { mark }
}

/** How months begin in the languages of most spreadsheets, but for "set" and "NIS", which are something else in a list. */
const MONTHS = [
  'jan|feb|m[aä]r|mrz|apr|ma[iy]|jun|jul|aug|sep|o[ck]t|nov|de[czs]',
  'f[eé]v|avr|jui|ao[uû]|d[eé]c|ene|abr|ago|dic|gen|mag|giu|lug|ott|mrt|mei',
  'sty|lut|kwi|maj|cze|lip|sie|wrz|pa[zź]|lis(?!t[ae])|gru|oca|[sş]ub|haz|tem|a[gğ]u|eyl|eki|kas(?!t)|ara',
  '(?:sij|velj|ožu|tra|svi|srp|kol|ruj|stu|pro)(?=\\.\\d)|avg|ian|iun|iul|m[áa]j|már|ápr|j[úu][nl]',
].join('|')
/** "8.99" in a German spreadsheet is August 1999, and saved as "Aug 99" or "Aug. 99". */
const AS_MONTH = new RegExp(`^\\s*(?:${MONTHS})\\p{L}{0,6}[.\\s/-]{1,2}\\d\\d\\s*$`, 'iu')

/** Whether a stock is counted otherwise than in pieces: "2 dozen" is not 2, and "500 g" not 500. */
export const isNoPieceCount = (text: string) =>
  /\d\s*(doz(ens?)?|dzn?|dutzend|dtzd|douzaines?|docenas?|gross|g|gr|grams?|ml)\b/i.test(text)

/** "15k" is no price of 15, nor "1,2 triệu" one of 1.2. A longer number has a currency behind it: "1500K", and "85 K" is one in kwacha. */
export const isInThousands = (text: string) =>
  /(?<![\d.,])\d{1,3}([.,]\d\d?)?(k|tr|\s?(triệu|nghìn|ngàn))\s*$/i.test(text) || /\d k\s*$/.test(text)

/** "35%" is a discount or a margin, and no price of 35. */
export const isPercentage = (text: string) => /\d\s*[%٪]/.test(inPlainDigits(text))

/** Accountants write negative numbers in brackets: "(12.50)". */
const IN_BRACKETS = /^[^\d(]*\([^\d()]*\d[\d.,\s]*[^\d()]*\)[^\d]*$/

/**
 * Parses a money or quantity cell, ignoring any currency or unit; NaN if it can't be parsed. The decimal mark counts only
 * where the number can be read in two ways.
 */
export function parseLooseNumber(value: unknown, decimalMark: DecimalMark = '.'): number {
  if (AS_MONTH.test(String(value)) || isInThousands(String(value))) return Number.NaN
  const digits = withoutUnit(value)
  const ownMark = markIn(digits)
  const mark = ownMark === 'unclear' || !ownMark ? decimalMark : ownMark
  const text =
    mark === '.'
      ? // In India "1,00,000" is a hundred thousand.
        digits.replace(/(?<=\d),(?=(?:\d\d,)*\d{3}(?!\d))/g, '')
      : digits.replace(/(?<=\d)\.(?=\d{3}(?!\d))/g, '').replace(',', '.')
  const number = /^[+-]?(?:\d+(?:\.\d+)?|\.\d+)(?:[eE][+-]?\d+)?$/.test(text) ? Number(text) : Number.NaN
  if (!Number.isFinite(number)) return Number.NaN
  return IN_BRACKETS.test(String(value)) ? -number : number
}
