import createBidi from 'bidi-js'
import type { Font } from 'fontkit'
import { lettersOf } from '@/shared/pdf/letters'
import { findFont } from '@/shared/pdf/pdf-fonts'

/** A stretch of a line in one font and one direction. */
export interface Piece {
  text: string
  font: Font
  isRightToLeft: boolean
}

const bidi = createBidi()
/** A line whose first letter or digit is Arabic or Hebrew begins at the right. */
const STARTS_RIGHT = /^[^\p{L}\p{N}]*(?=\p{L})[\p{Script=Arabic}\p{Script=Hebrew}]/u

const codeOf = (letter: string) => letter.codePointAt(0) ?? 0

/** The line's pieces from left to right; what no font draws becomes "?". Fails where even that can't be had. */
export async function findPieces(line: string, weight: number): Promise<Piece[]> {
  let text = ''
  /** Of each of the text's UTF-16 units. */
  const fonts: Font[] = []
  for (const letter of lettersOf(line.normalize('NFC'))) {
    const letterFont = await findFont(codeOf(letter), weight)
    const font = letterFont ?? (await findFont(codeOf('?'), weight))
    if (!font) throw new Error('The fonts could not be loaded.')
    const drawnLetter = letterFont
      ? [...letter].filter((part) => letterFont.hasGlyphForCodePoint(codeOf(part))).join('')
      : '?'
    text += drawnLetter
    for (let unit = 0; unit < drawnLetter.length; unit++) fonts.push(font)
  }

  const embedding = bidi.getEmbeddingLevels(text, STARTS_RIGHT.test(text) ? 'rtl' : 'ltr')
  const stretches: { start: number; end: number; level: number; font: Font }[] = []
  for (const index of bidi.getReorderedIndices(text, embedding)) {
    const level = embedding.levels[index] ?? 0
    const font = fonts[index]
    if (!font) continue
    const last = stretches.at(-1)
    const goesOn = last && (level % 2 ? index === last.start - 1 : index === last.end)
    if (last && goesOn && last.level === level && last.font === font) {
      last.start = Math.min(last.start, index)
      last.end = Math.max(last.end, index + 1)
    } else {
      stretches.push({ start: index, end: index + 1, level, font })
    }
  }
  return stretches.map(({ start, end, level, font }) => {
    const isRightToLeft = level % 2 === 1
    const letters = [...text.slice(start, end)]
    const shownText = isRightToLeft
      ? letters.map((letter) => bidi.getMirroredCharacter(letter) ?? letter)
      : letters
    return { text: shownText.join(''), font, isRightToLeft }
  })
}
