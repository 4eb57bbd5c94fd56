/**
 * Whether a typed number is that of a customer, or a part of it: "0712 345 678" is also stored as "+254 712 345678", or
 * as "712345678" by a spreadsheet.
 */
export function matchesPhone(phone: string | null | undefined, search: string): boolean {
  if (!/^[\d\s+().-]+$/.test(search)) return false
  const digits = search.replace(/\D/g, '').replace(/^0+/, '').slice(-9)
  return digits.length > 2 && (phone ?? '').replace(/\D/g, '').includes(digits)
}
