/** Text without case and accents, as searches compare it. */
export const plainText = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** Splits a search into its words. */
export const searchWords = (search: string) => plainText(search).split(/\s+/).filter(Boolean)

/** Whether the texts contain every typed word, in any order and regardless of case and accents. */
export function matchesSearch(texts: readonly (string | null | undefined)[], search: string): boolean {
  const words = searchWords(search)
  if (words.length === 0) return true
  const all = plainText(texts.filter(Boolean).join('\n'))
  return words.every((word) => all.includes(word))
}

/**
 * Puts first what has more of the typed words whole. Enter takes the first, and the L of "lena l red" is a part of "Lena" in
 * every size.
 */
export function wholeWordsFirst<T>(found: readonly T[], nameOf: (one: T) => string, search: string): T[] {
  const words = searchWords(search)
  return found
    .map((one) => {
      const nameWords = plainText(nameOf(one)).split(/[^\p{L}\p{N}]+/u)
      return { one, whole: words.filter((word) => nameWords.includes(word)).length }
    })
    .sort((a, b) => b.whole - a.whole)
    .map(({ one }) => one)
}
