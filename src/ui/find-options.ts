import {
  hasNumbersInOrder,
  hasTypedAccents,
  isAsTyped,
  isPack,
  matchesSearch,
  plainText,
  searchWords,
  writtenTogether,
} from '@/ui/matches-search'

interface Findable {
  value: string
  label: string
  description?: string
  keywords?: readonly string[]
}

/** Nobody searches for a record by its id, while "12" or "bed" occur in many. */
const RECORD_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/**
 * Lower is better: the whole label or keyword, the label's beginning, whole words of it, words that begin with those typed, anything else.
 */
function rank(option: Findable, typed: string): number {
  const label = asTyped(option.label)
  if (label === typed || option.keywords?.some((keyword) => asTyped(keyword) === typed)) return 0
  if (label.startsWith(typed)) return 1
  const areIn = (text: string) => searchWords(typed).every((word) => ` ${text}`.includes(` ${word}`))
  // "Ream" is a ream of paper before it is a box of reams.
  if (searchWords(typed).every((word) => ` ${label} `.includes(` ${word} `))) return 1.9
  if (areIn(label)) return 2
  // The L of a "box of 100 — L" is no litre, but that of a "Backpack 50 L" comes after the size of another one.
  return areIn(`${label} ${plainText(option.label)}`) ? 2.4 : 3
}

/** The M of "t-shirt m" is a size, and not the one that "Men's T-Shirt — S" or an email address begins with. That of "5ml" is the unit of "5 ml". */
function isOtherSize(label: string, search: string): boolean {
  const text = plainText(label)
    .replace(/\S+@\S+/g, '')
    .replace(/(\d)(?=[ml](?![\p{L}\p{N}]))/gu, '$1 ')
  const words: readonly string[] = text.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
  return searchWords(search).some((word) => /^(\dx|x*)[sml]$/.test(word) && !words.includes(word))
}

/** "Emulsion White — 2.5 L / Matt" is typed with other marks, or without, and its size as "2.5l". */
const asTyped = (text: string) =>
  writtenTogether(
    plainText(text)
      .replace(/ [—–/-] /g, ' ')
      .replace(/(\d)["″”]/g, '$1'),
  )

/** Options that a search has found, the likeliest first: Enter takes it, and "India" must not give an ocean territory. */
export function likeliestFirst<T extends Findable>(found: readonly T[], search: string): readonly T[] {
  const typedText = asTyped(search.trim())
  return found
    .map((option) => {
      const place = rank(option, typedText)
      // Of equals, a single piece comes before its packs.
      const isLater = Number(isPack(option.label)) - Number(hasNumbersInOrder(option.label, search))
      const isOther = Number(isOtherSize(option.label, search)) + 2 * Number(!isAsTyped(option.label, search))
      const accents = 2 * Number(hasTypedAccents(option.label, search))
      return { option, place: place + isLater / 3 + 4 * isOther - accents }
    })
    .sort((a, b) => a.place - b.place)
    .map(({ option }) => option)
}

/** `isAlso` finds what the words don't, such as a phone number that is written in another way. */
export function findOptions<T extends Findable>(
  options: readonly T[],
  search: string,
  isAlso?: (option: T, search: string) => boolean,
): readonly T[] {
  if (!search.trim()) return options
  const found = options.filter((option) => {
    const { label, description, keywords = [], value } = option
    const texts = [label, description, ...keywords, value.replace(RECORD_ID, '')]
    return matchesSearch(texts, search) || isAlso?.(option, search)
  })
  return likeliestFirst(found, search)
}
