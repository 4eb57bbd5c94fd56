/** Whether one of the texts contains what was typed, in any case; nothing typed is in every text. */
export function mentions(texts: readonly (string | null)[], search: string): boolean {
  const sought = search.trim().toLowerCase()
  return sought === '' || texts.some((text) => text?.toLowerCase().includes(sought))
}
