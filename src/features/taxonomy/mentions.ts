import { plainText } from '@/ui/matches-search'

/** Whether one of the texts contains what was typed, in any case and without accents; nothing typed is in every text. */
export function mentions(texts: readonly (string | null)[], search: string): boolean {
  const sought = plainText(search.trim())
  return sought === '' || texts.some((text) => plainText(text ?? '').includes(sought))
}
