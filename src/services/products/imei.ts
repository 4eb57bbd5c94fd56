/** Begins with the number of an office that gives them out. */
const IMEI = /^(01|10|3[035]|4[459]|5[0-4]|86|9[189])\d{13}$/

/** The number that a phone shares with no other. */
export function isImei(code: string): boolean {
  const sum = [...code].reduce((total, digit, index) => {
    const value = Number(digit) * (index % 2 ? 2 : 1)
    return total + (value > 9 ? value - 9 : value)
  }, 0)
  return IMEI.test(code) && sum % 10 === 0
}

/** The IMEI that a list's cell holds: phones show theirs as "35 693803 564380 9" or "356938/03/564380/9". */
export function imeiIn(cell: string): string | undefined {
  const code = cell.replace(/^\s*'|\.0*\s*$/g, '').replace(/[\s/-]/g, '')
  return isImei(code) ? code : undefined
}
