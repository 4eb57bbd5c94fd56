/** Cuts the part before the at sign to five characters. With `keepShort`, one that is no longer stays unmasked. */
export function maskEmail(address: string, { keepShort = false } = {}): string {
  const at = address.indexOf('@')
  if (at < 0 || (keepShort && at <= 5)) return address
  return `${address.slice(0, Math.min(at, 5))}****${address.slice(at)}`
}
