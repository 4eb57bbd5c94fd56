/** Whether the code has the length and the check digit of those that makers print on all pieces. */
export function isMakersCode(code: string): boolean {
  const digits = [...code].reverse().map(Number)
  const sum = digits.reduce((total, digit, at) => total + digit * (at % 2 ? 3 : 1), 0)
  return /^(\d{8}|\d{12,13})$/.test(code) && sum % 10 === 0
}

/** "5,012,340,001,079.00", as a spreadsheet shows the codes of a column that it takes for amounts. */
export function withoutNumberFormat(text: string): string {
  const [, number] = /^'?\s*(\d{1,3}(?:([.,'’\s])\d{3})(?:\2\d{3})+|\d{8,})(?:[.,]0+)?$/.exec(text) ?? []
  const code = number?.replace(/\D/g, '') ?? ''
  // An American one may have lost a zero at its beginning.
  return isMakersCode(code.length > 8 ? code.padStart(12, '0') : code) ? code : text
}
