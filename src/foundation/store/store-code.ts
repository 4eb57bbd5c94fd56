/** A short code that reminds of the store's name; whether it is free is for the backend to say. */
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
