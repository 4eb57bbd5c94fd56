import { matchesSearch, plainText } from '@/ui/matches-search'

interface Findable {
  value: string
  label: string
  description?: string
  keywords?: readonly string[]
}

/** Nobody searches for a record by its id, while "12" or "bed" occur in many. */
const RECORD_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/** Lower is better: the whole label or keyword, the label's beginning, the beginning of one of its words, anything else. */
function rank(label: string, keywords: readonly string[], typed: string): number {
  if (label === typed || keywords.some((keyword) => plainText(keyword) === typed)) return 0
  if (label.startsWith(typed)) return 1
  return label.includes(` ${typed}`) ? 2 : 3
}

/** The options that a search finds, the likeliest first: Enter takes it, and "India" must not give an ocean territory. */
export function findOptions<T extends Findable>(options: readonly T[], search: string): readonly T[] {
  const typedText = plainText(search.trim())
  if (!typedText) return options
  return options
    .filter(({ label, description, keywords = [], value }) =>
      matchesSearch([label, description, ...keywords, value.replace(RECORD_ID, '')], search),
    )
    .map((option) => ({ option, place: rank(plainText(option.label), option.keywords ?? [], typedText) }))
    .sort((a, b) => a.place - b.place)
    .map(({ option }) => option)
}
