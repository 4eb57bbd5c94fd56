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

/** Lists write codes as "978-0-14-118688-7" and "4 006381 333931", of which a scanner reads the digits. */
export const asScanned = (code: string): string => {
  const digits = code.replace(/[\s-]/g, '')
  return /^97[89]\d{10}$/.test(digits) || PRINTED.test(code) ? digits : code
}

/** An ISBN. Sheet music has numbers of its own, which begin with 9790. */
export const isBookNumber = (code: string): boolean => /^(978\d|979[1-9])\d{9}$/.test(asScanned(code))

/** What is printed on goods, also where a spreadsheet has dropped its first zeros. Shorter codes are a store's own. */
export const SCANNED = /^\d{8,14}$/

/** Whether a spreadsheet has saved the code as "4.00638E+12", and after that as 4006380000000. */
export const isRoundedCode = (code: string): boolean => /^[1-9]\d{5}0{6,8}$/.test(code)

/**
 * Whether a search is one of these codes or its end: a scanner leaves out the first zeros of some, and a short number is part of
 * too many.
 */
export const namesCode = (search: string, codes: readonly (string | null | undefined)[]): boolean => {
  const code = search.trim().toLowerCase()
  return code.length > 5 && codes.some((one) => one?.toLowerCase().endsWith(code))
}
