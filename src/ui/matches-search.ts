/** Text without case and accents, as searches compare it. */
export const plainText = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** The words of a search, each to be sought by itself. */
export const searchWords = (search: string) => plainText(search).split(/\s+/).filter(Boolean)

/** Whether every word that was typed stands somewhere in the texts, in any order, case and accent. */
export function matchesSearch(texts: readonly (string | null | undefined)[], search: string): boolean {
  const words = searchWords(search)
  if (words.length === 0) return true
  const all = plainText(texts.filter(Boolean).join('\n'))
  return words.every((word) => all.includes(word))
}
