/** What stands for a person without a picture: the first letters of their first and last name. */
export function avatarInitials(name: string | null | undefined, email: string | null | undefined): string {
  const text = name?.trim() || (email?.split('@')[0] ?? '')
  const words = text.split(/[\s._-]+/).filter(Boolean)
  const first = words.at(0)
  if (!first) return '?'
  const last = words.length > 1 ? words.at(-1) : undefined
  return [first, last]
    .map((word) => (word ? [...word][0] : ''))
    .join('')
    .toUpperCase()
}
