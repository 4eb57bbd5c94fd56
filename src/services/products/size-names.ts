const wordsIn = (text: string) => [...text.matchAll(/[\p{L}\p{N}]+/gu)]
const plain = (word: RegExpExecArray | undefined) => word?.[0].toLowerCase()

/** "Polo" for "Polo - M" or "Polo (M)", as lists name the size M. Other names stay as they are. */
export function nameWithoutSize(name: string, size: string | null | undefined): string {
  const [words, ending] = [wordsIn(name), wordsIn(size ?? '')]
  const sizeAt = words.length - ending.length
  const [last, first] = [words[sizeAt - 1], words[sizeAt]]
  if (!last || !first || !ending.every((word, at) => plain(word) === plain(words[sizeAt + at]))) return name
  const end = last.index + last[0].length
  const closing = /^[)\]"”'’!?.%]+/.exec(name.slice(end, first.index))?.[0] ?? ''
  return name.slice(0, end) + closing
}

/** "Polo M" for the size M of a "Polo", and of a "Polo - M". */
export const nameWithSize = (name = '', size?: string | null): string =>
  name && size && size !== 'Default' ? `${nameWithoutSize(name, size)} ${size}` : name

/** The name of a product whose sizes are listed under names of their own; undefined where it isn't clear. */
export function nameOfSizes(sizes: readonly { name: string; size?: string | null }[]): string | undefined {
  const [name, ...otherNames] = new Set(sizes.map((one) => nameWithoutSize(one.name, one.size)))
  return new Set(sizes.map((one) => one.name)).size > 1 && otherNames.length === 0 ? name : undefined
}
