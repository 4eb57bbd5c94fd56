import { lettersOf } from '@/shared/pdf/letters'
import type { SetLine, SetText } from '@/shared/pdf/pdf-text'

interface Type {
  size: number
  bold?: boolean
}

async function wrapParagraph(
  setLine: SetLine,
  text: string,
  { size, bold }: Type,
  room: number,
): Promise<SetText[]> {
  const wholeLine = await setLine(text, bold)
  if (wholeLine.width * size <= room) return text ? [wholeLine] : []
  const lines: SetText[] = []
  let rest = lettersOf(text)
  while (rest.length > 0) {
    let end = rest.length
    let line = await setLine(rest.join(''), bold)
    while (end > 1 && line.width * size > room) {
      // Letters differ in width, so the guess keeps one more than fits on average.
      end = Math.min(end - 1, Math.ceil((end * room) / (line.width * size)) + 1)
      line = await setLine(rest.slice(0, end).join(''), bold)
    }
    const space = end < rest.length ? rest.lastIndexOf(' ', end) : -1
    if (space > 0) {
      end = space
      line = await setLine(rest.slice(0, end).join(''), bold)
    }
    lines.push(line)
    rest = rest.slice(end)
    while (rest[0] === ' ') rest.shift()
  }
  return lines
}

/** The text in lines that fit, parted between words where there are any. */
export async function wrapText(setLine: SetLine, text: string, type: Type, room: number): Promise<SetText[]> {
  const lines: SetText[] = []
  for (const paragraph of text.split(/\r?\n/))
    lines.push(...(await wrapParagraph(setLine, paragraph, type, room)))
  return lines
}
