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

/** Onions are called "onion", and buttermilk isn't called "butter". */
const isCalled = (part: string, word: string) => part.startsWith(word) && part.length < word.length + 3

/**
 * Puts first what is named most like the search, whole words before beginnings. Enter takes the first, and the L of "lena l red" is
 * a part of "Lena" in every size. Of equals, what is called so and nothing else but for a size comes first: "Latte" before
 * "Decaf Latte".
 */
export function wholeWordsFirst<T>(found: readonly T[], nameOf: (one: T) => string, search: string): T[] {
  const words = searchWords(search)
  return found
    .map((one) => {
      const parts = plainText(nameOf(one)).split(/[^\p{L}\p{N}]+/u)
      const likenessTo = (word: string) => {
        if (words[1] && parts.includes(word)) return 2
        if (parts.some((part) => isCalled(part, word))) return 1.2
        return Number(parts.some((part) => part.startsWith(word)))
      }
      const isWholeName = parts.every(
        (part) => /\d|^.{0,2}$/.test(part) || words.some((word) => isCalled(part, word)),
      )
      return { one, likeness: words.reduce((sum, word) => sum + likenessTo(word), isWholeName ? 0.5 : 0) }
    })
    .sort((a, b) => b.likeness - a.likeness)
    .map(({ one }) => one)
}
