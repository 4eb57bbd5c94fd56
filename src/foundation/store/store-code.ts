/** A short code derived from the store's name; the backend checks that it is unique. */
export function deriveStoreCode(storeName: string): string {
  const words = storeName
    .toUpperCase()
    .replace(/[^A-Z0-9 ]/g, ' ')
    .split(/\s+/)
    .filter(Boolean)
  const joined = words.join('')
  if (!joined) return 'STO001'
  if (joined.length >= 6) return joined.slice(0, 6)

  const [first = '', second = ''] = words.map((word) => word.replace(/[^A-Z]/g, ''))
  const consonants = first.replace(/[AEIOU]/g, '')
  const vowels = first.replace(/[^AEIOU]/g, '')
  return `${(consonants + vowels + second).slice(0, 3).padEnd(3, 'X')}001`
}
