import { type PDFDocument, type PDFPage, type RGB, rgb } from '@cantoo/pdf-lib'
import { createTextSetter, type SetText } from '@/shared/pdf/pdf-text'
import { wrapText } from '@/shared/pdf/wrap-text'
import type { PageGeometry } from '@/shared/receipts/receipt-rules'

export const grey = (level: number) => rgb(level, level, level)

export interface TextStyle {
  size: number
  bold?: boolean
  color?: RGB
}

interface RowStyle {
  label: TextStyle
  value: TextStyle
  leading: number
  indent?: number
}

type Draw = (page: PDFPage, y: number) => void | Promise<void>

/** A page that is written from the top down; its length is known at the end, when everything is drawn. */
export async function createSheet(document: PDFDocument, geometry: PageGeometry) {
  const { width, left, right, top: margin } = geometry
  const setLine = await createTextSetter(document)
  const marks: { page: number; top: number; draw: Draw }[] = []
  let page = 0
  let top = margin

  const fall = (points: number) => {
    top += points
  }

  /** Draws at the cursor, on the next page where what follows the cursor no longer fits. */
  function place(draw: Draw, height = 0) {
    if (geometry.height && top + height > geometry.height - margin) {
      page += 1
      top = margin
    }
    marks.push({ page, top, draw })
  }

  function placeText(text: SetText, x: number, { size, color = grey(0) }: TextStyle) {
    place((sheet, y) => text.draw(sheet, x, y, size, color))
  }

  const widthOf = async (text: string, { size, bold }: TextStyle) => (await setLine(text, bold)).width * size

  const wrap = (text: string, style: TextStyle, room = width - left - right) =>
    wrapText(setLine, text, style, room)

  return {
    width,
    left,
    right: width - right,
    textWidth: width - left - right,
    fall,
    place,

    async writeLeft(text: string, style: TextStyle, indent = 0) {
      placeText(await setLine(text, style.bold), left + indent, style)
    },

    async writeRight(text: string, style: TextStyle) {
      const line = await setLine(text, style.bold)
      placeText(line, width - right - line.width * style.size, style)
    },

    async writeLines(text: string, style: TextStyle, leading: number) {
      for (const line of await wrap(text, style)) {
        placeText(line, left, style)
        fall(leading)
      }
    },

    /** The value at the right: beside the first line of the label, or under a label for which it leaves no room. */
    async writeRow(label: string, value: string, style: RowStyle) {
      const { leading, indent = 0 } = style
      const room = width - left - right - indent
      const rest = room - (await widthOf(value, style.value)) - style.label.size / 2
      // A long label may take more lines than one, but not a word to each.
      const isBeside = rest >= Math.min(await widthOf(label, style.label), room / 2)
      const labels = await wrap(label, style.label, isBeside ? rest : room)
      const values = await wrap(value, style.value)
      const first = isBeside ? 0 : labels.length
      for (let row = 0; row < Math.max(labels.length, first + values.length); row++) {
        const [atLeft, atRight] = [labels[row], values[row - first]]
        if (atLeft) placeText(atLeft, left + indent, style.label)
        if (atRight) placeText(atRight, width - right - atRight.width * style.value.size, style.value)
        fall(leading)
      }
    },

    async writeCentred(text: string, style: TextStyle) {
      for (const line of await wrap(text, style)) {
        placeText(line, (width - line.width * style.size) / 2, style)
        fall(style.size + 4)
      }
    },

    /** Midway between the lines above and below, whose letters stand on the cursor. */
    rule(thickness: number, color: RGB) {
      place((sheet, y) =>
        sheet.drawLine({
          start: { x: left, y: y + 5 },
          end: { x: width - right, y: y + 5 },
          thickness,
          color,
        }),
      )
    },

    async draw() {
      const height = geometry.height ?? top + margin
      const pages = Array.from({ length: page + 1 }, () => document.addPage([width, height]))
      for (const mark of marks) {
        const sheet = pages[mark.page]
        if (sheet) await mark.draw(sheet, height - mark.top)
      }
    },
  }
}

export type Sheet = Awaited<ReturnType<typeof createSheet>>
