/**
 * Whether a typed number is that of a customer, or a part of it: "0712 345 678" is also stored as "+254 712 345678", or
 * as "712345678" by a spreadsheet.
 */
export function matchesPhone(phone: string | null | undefined, search: string): boolean {
  if (!/^[\d\s+()./-]+$/.test(search)) return false
  const typed = search.replace(/\D/g, '')
  const number = typed.replace(/^0+/, '')
  const stored = (phone ?? '').replace(/\D/g, '')
  if (number.length < 3) return false
  if (!typed.startsWith('0') || number.length >= 9) return stored.includes(number.slice(-9))
  // The zero is where a number begins: "0712" is not a part of "0771 234 567".
  return new RegExp(`^(00?|(00)?(?=\\d{10})[1-9]\\d{0,2}0?)?${number}`).test(stored)
}
