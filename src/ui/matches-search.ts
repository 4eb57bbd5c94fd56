const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** Whether every word that was typed stands somewhere in the texts, in any order, case and accent. */
export function matchesSearch(texts: readonly (string | null | undefined)[], search: string): boolean {
  const words = plain(search).split(/\s+/).filter(Boolean)
  if (words.length === 0) return true
  const all = plain(texts.filter(Boolean).join('\n'))
  return words.every((word) => all.includes(word))
}
