export type BarcodeType = (typeof BARCODE_TYPES)[number]['value']

export const BARCODE_TYPES = [
  { value: 'CODE128', label: 'CODE128 (Default)' },
  { value: 'EAN13', label: 'EAN-13 (13 digits)' },
  { value: 'EAN8', label: 'EAN-8 (8 digits)' },
  { value: 'UPC_A', label: 'UPC-A (12 digits)' },
  { value: 'UPC_E', label: 'UPC-E (8 digits)' },
  { value: 'CODE39', label: 'CODE39' },
  { value: 'CODE93', label: 'CODE93' },
  { value: 'ITF', label: 'ITF' },
  { value: 'CODABAR', label: 'CODABAR' },
] as const

const TYPE_BY_DIGITS = new Map<number, BarcodeType>([
  [8, 'EAN8'],
  [12, 'UPC_A'],
  [13, 'EAN13'],
  [14, 'ITF'],
])

/** The likely symbology of a typed or scanned code; check digits are not looked at. */
export function guessBarcodeType(value: unknown): BarcodeType {
  if (typeof value !== 'string') return 'CODE128'
  const code = value.trim()
  if (/^\d+$/.test(code)) return TYPE_BY_DIGITS.get(code.length) ?? 'CODE128'
  if (/^[A-Z0-9\-.$/+%\s]+$/.test(code)) return 'CODE39'
  return /^[A-D][\d\-$:/.+]+[A-D]$/i.test(code) ? 'CODABAR' : 'CODE128'
}

/** As the digits stand below the bars of an EAN and a UPC. */
const PRINTED = /^\d( \d{6}){2}$|^\d( \d{5}){2} \d$/

/** The last character of the number that older lists have for a book. */
function oldCheckCharacter(digits: string): string {
  const sum = [...digits].reduce((total, digit, index) => total + (10 - index) * Number(digit), 0)
  return '0123456789X'.charAt((11 - (sum % 11)) % 11)
}

/** The first nine digits of a book's old number, also where a spreadsheet has dropped its zeros. */
function oldBookDigits(code: string): string | undefined {
  const number = code.toUpperCase().padStart(10, '0')
  const digits = number.slice(0, 9)
  return /^\d{7,9}[\dX]$/i.test(code) && oldCheckCharacter(digits) === number[9] ? digits : undefined
}

/** The barcode of a book that a list has under its old number, such as "0141182717". */
export function barcodeOfOldNumber(code: string): string | undefined {
  const digits = oldBookDigits(code)
  if (!digits) return undefined
  const sum = [...`978${digits}`].reduce(
    (total, digit, index) => total + (index % 2 ? 3 : 1) * Number(digit),
    0,
  )
  return `978${digits}${(10 - (sum % 10)) % 10}`
}

/** An old number, whole or in its four parts. */
const OLD_BOOK_NUMBER = /^\d+(([- ])\d+\2\d+\2)?[\dX]$/i

/**
 * Lists write codes as "978-0-14-118688-7" and "4 006381 333931", of which a scanner reads the digits. A book's old
 * number is kept without hyphens too.
 */
export const asScanned = (code: string): string => {
  const digits = code.replace(/[\s-]/g, '')
  if (/^97[89]\d{10}$/.test(digits) || PRINTED.test(code)) return digits
  const isOldNumber = digits.length === 10 && OLD_BOOK_NUMBER.test(code) && oldBookDigits(digits)
  return isOldNumber ? digits.toUpperCase() : code
}

/**
 * The same code in other lengths: a scanner reads 12 digits where a list has a zero before them, and a spreadsheet drops
 * the zeros that are there. Older lists have a book under a number of ten characters.
 */
export function otherForms(code: string): string[] {
  const digits = code.replace(/^0+/, '')
  if (!/^\d{12,14}$/.test(code) || digits.length < 8) return []
  const [, bookDigits] = /^978(\d{9})\d$/.exec(code) ?? []
  const bookNumber = bookDigits && bookDigits + oldCheckCharacter(bookDigits)
  const forms = new Set([
    digits,
    ...[12, 13, 14].map((length) => digits.padStart(length, '0')),
    ...(bookNumber ? [bookNumber, bookNumber.replace(/^0+/, '')] : []),
  ])
  forms.delete(code)
  return [...forms]
}

/** An ISBN. Sheet music has numbers of its own, which begin with 9790. */
export const isBookNumber = (code: string): boolean => /^(978\d|979[1-9])\d{9}$/.test(asScanned(code))

/** What is printed on goods, also where a spreadsheet has dropped its first zeros. Shorter codes are a store's own. */
export const SCANNED = /^\d{8,14}$/

/** Whether a spreadsheet has saved the code as "4.00638E+12", and after that as 4006380000000. */
export const isRoundedCode = (code: string): boolean => /^[1-9]\d{5}0{6,8}$/.test(code)

/**
 * Whether a search is one of these codes, in whatever length a list has it, or its end: a short number is part of too many.
 */
export const namesCode = (search: string, codes: readonly (string | null | undefined)[]): boolean => {
  const code = search.trim().toLowerCase()
  if (code.length < 6) return false
  const forms = otherForms(code)
  return codes.some((one) => one && (one.toLowerCase().endsWith(code) || forms.includes(one)))
}
