import {
  beginText,
  endText,
  type PDFDocument,
  type PDFFont,
  PDFHexString,
  PDFName,
  type PDFPage,
  type RGB,
  StandardFonts,
  setFillingColor,
  setFontAndSize,
  setTextMatrix,
  showText,
} from '@cantoo/pdf-lib'
import type { Font } from 'fontkit'
import { inPlainLetters } from '@/shared/pdf/plain-letters'
import type { Piece } from '@/shared/pdf/text-pieces'

/** A line of text that knows its width and how to draw itself. */
export interface SetText {
  /** At size 1. */
  width: number
  draw(page: PDFPage, x: number, y: number, size: number, color: RGB): void
}

export type SetLine = (text: string, bold?: boolean) => Promise<SetText>

function beginIn(font: PDFFont, page: PDFPage, size: number, color: RGB): void {
  // By its number, since several files of one typeface share its name.
  const key = PDFName.of(`F${font.ref.objectNumber}`)
  page.node.setFontDictionary(key, font.ref)
  page.pushOperators(beginText(), setFillingColor(color), setFontAndSize(key, size))
}

/** Sets lines in Helvetica, and those with characters that it lacks in fonts that have them. */
export async function createTextSetter(document: PDFDocument): Promise<SetLine> {
  const regular = await document.embedFont(StandardFonts.Helvetica)
  const heavy = await document.embedFont(StandardFonts.HelveticaBold)
  const plainCharacters = new Set(regular.getCharacterSet())
  const embeddedFonts = new Map<Font, PDFFont>()

  async function embed(font: Font): Promise<PDFFont> {
    const present = embeddedFonts.get(font)
    if (present) return present
    // The font is open already, so the bytes that the document would open it from are not needed.
    document.registerFontkit({ create: () => font })
    const addedFont = await document.embedFont(new Uint8Array(), { subset: true })
    embeddedFonts.set(font, addedFont)
    return addedFont
  }

  async function setPiece({ text, font, isRightToLeft }: Piece): Promise<SetText> {
    const pdfFont = await embed(font)
    let shownText = text
    let run = font.layout(shownText)
    // The font goes by the script: signs alone have none, and Arabic digits run against theirs.
    if (isRightToLeft !== (run.direction === 'rtl')) {
      shownText = [...text].reverse().join('')
      run = font.layout(shownText)
    }
    const glyphs = pdfFont.encodeText(shownText).asString().match(/.{4}/g) ?? []
    return {
      width: run.advanceWidth / font.unitsPerEm,
      draw(page, x, y, size, color) {
        const scale = size / font.unitsPerEm
        let pen = x
        beginIn(pdfFont, page, size, color)
        run.positions.forEach(({ xOffset, yOffset, xAdvance }, index) => {
          page.pushOperators(
            setTextMatrix(1, 0, 0, 1, pen + xOffset * scale, y + yOffset * scale),
            showText(PDFHexString.of(glyphs[index] ?? '')),
          )
          pen += xAdvance * scale
        })
        page.pushOperators(endText())
      },
    }
  }

  function setPlain(line: string, bold: boolean): SetText {
    const font = bold ? heavy : regular
    return {
      width: font.widthOfTextAtSize(line, 1),
      draw(page, x, y, size, color) {
        beginIn(font, page, size, color)
        page.pushOperators(setTextMatrix(1, 0, 0, 1, x, y), showText(font.encodeText(line)), endText())
      },
    }
  }

  async function setInPieces(line: string, bold: boolean): Promise<SetText> {
    const { findPieces } = await import('@/shared/pdf/text-pieces')
    const pieces: SetText[] = []
    for (const piece of await findPieces(line, bold ? 700 : 400)) pieces.push(await setPiece(piece))
    return {
      width: pieces.reduce((width, piece) => width + piece.width, 0),
      draw(page, x, y, size, color) {
        let pen = x
        for (const piece of pieces) {
          piece.draw(page, pen, y, size, color)
          pen += piece.width * size
        }
      },
    }
  }

  return async (text, bold = false) => {
    const line = text.replace(/\s/gu, ' ').replace(/\p{Cc}/gu, '')
    if ([...line].every((character) => plainCharacters.has(character.codePointAt(0) ?? 0)))
      return setPlain(line, bold)
    try {
      return await setInPieces(line, bold)
    } catch (error) {
      // A sign less is better than no amount, or no document.
      console.error('A line of a PDF could not be set in its own letters:', error)
      return setPlain(inPlainLetters(line), bold)
    }
  }
}
