/*
 * Finds an opened font that can draw a given character at a given weight. When the module loads,
 * the packages' character lists are joined to their font files, which makes a list of candidates
 * with code point ranges. A search walks that list in order and fetches a file only when one of
 * its ranges covers the character. Opened fonts stay in a map that all searches share.
 */
import { create, type Font } from 'fontkit'

/** Arimo has the letters of Europe in the shapes of Helvetica; the others bring a script each. */
const urls = import.meta.glob<string>(
  [
    '/node_modules/@fontsource-variable/{arimo,noto-emoji,noto-sans-*}/files/*-wght-normal.woff2',
    '!/node_modules/@fontsource-variable/noto-*/files/*-{latin,latin-ext,cyrillic,vietnamese,math,symbols}-wght-normal.woff2',
  ],
  { query: '?url', import: 'default', eager: true },
)
/** Each package's files with the characters that they are for, as "U+0000-00FF,U+0131". */
const ranges = import.meta.glob<Record<string, string>>(
  '/node_modules/@fontsource-variable/{arimo,noto-emoji,noto-sans-*}/unicode.json',
  { import: 'default', eager: true },
)

interface FontFile {
  url: string
  ranges: [first: number, last: number][]
}

function parseRange(text: string): [number, number] {
  // "U+0000-00FF" gives [0, 255]; a lone "U+0131" has no second part, so it gives [305, 305].
  const [first = '', last = first] = text.trim().replace('U+', '').split('-')
  return [Number.parseInt(first, 16), Number.parseInt(last, 16)]
}

const fontFiles: FontFile[] = Object.entries(ranges).flatMap(([path, subsets]) => {
  const folder = path.slice(0, path.lastIndexOf('/'))
  const family = folder.slice(folder.lastIndexOf('/') + 1)
  return Object.entries(subsets).flatMap(([subset, characters]) => {
    // A subset key such as "[4]" loses its brackets to match the file name. Subsets that the glob
    // left out have no address and are dropped.
    const url = urls[`${folder}/files/${family}-${subset.replace(/[[\]]/g, '')}-wght-normal.woff2`]
    return url ? [{ url, ranges: characters.split(',').map(parseRange) }] : []
  })
})

const openedFonts = new Map<string, Promise<Font | null>>()

async function openFont(url: string, weight: number): Promise<Font | null> {
  try {
    const response = await fetch(url)
    if (!response.ok) throw new Error(`${url} answered ${response.status}`)
    const font = create(new Uint8Array(await response.arrayBuffer()))
    return 'getVariation' in font ? font.getVariation({ wght: weight }) : null
  } catch (error) {
    console.error('A font of a PDF could not be loaded:', error)
    // Forgets the failure, so that the next search fetches the file again.
    openedFonts.delete(`${url} ${weight}`)
    return null
  }
}

/** The font that draws the character, or null where none does. */
export async function findFont(codePoint: number, weight: number): Promise<Font | null> {
  for (const file of fontFiles) {
    if (!file.ranges.some(([first, last]) => first <= codePoint && codePoint <= last)) continue
    const key = `${file.url} ${weight}`
    // The promise is stored before it is awaited, so searches at the same time share one fetch.
    const font = openedFonts.get(key) ?? openFont(file.url, weight)
    openedFonts.set(key, font)
    const openedFont = await font
    if (openedFont?.hasGlyphForCodePoint(codePoint)) return openedFont
  }
  return null
}
