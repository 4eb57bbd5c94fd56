/*
 * Turns ESC/POS commands back into what would be seen on paper, so that tests can compare lines
 * and deeds instead of bytes. One loop reads byte by byte and passes escape and group commands to
 * their own functions; all of them draw on the same position through `next`, so each must consume
 * exactly its parameters, or what follows is read as something else. The style holds until it is
 * changed, and text gathers until a line feed ends the line.
 */
import { toBytes } from '@/devices/receipt-printer'

export interface PrintedLine {
  text: string
  align: 'left' | 'center' | 'right'
  bold: boolean
  /** How many times as wide and as high as usual. */
  width: number
  height: number
}

export interface Printout {
  lines: PrintedLine[]
  /** Everything but text, in the order in which the printer did it. */
  deeds: string[]
}

const ALIGNMENTS = ['left', 'center', 'right'] as const

/** Does what a receipt printer does with the bytes, and throws on what it would not understand. */
export function readEscPos(commands: string[]): Printout {
  const bytes = toBytes(commands.join(''))
  const lines: PrintedLine[] = []
  const deeds: string[] = []
  let at = 0
  let style: Omit<PrintedLine, 'text'> = { align: 'left', bold: false, width: 1, height: 1 }
  let text = ''
  let lineStyle = style

  const next = () => {
    const byte = bytes[at++]
    if (byte === undefined) throw new Error('The printer waits for the rest of a command')
    return byte
  }
  const take = (count: number) => String.fromCharCode(...Array.from({ length: count }, next))

  function obeyEscape() {
    const command = take(1)
    if (command === '@') style = { align: 'left', bold: false, width: 1, height: 1 }
    else if (command === 'E') style = { ...style, bold: next() === 1 }
    else if (command === '!') {
      const size = next()
      // The two bits are independent: 0x30 doubles both, 0x20 only the width. Bold and alignment
      // stay as they were.
      style = { ...style, width: size & 0x20 ? 2 : 1, height: size & 0x10 ? 2 : 1 }
    } else if (command === 'a') {
      // The parameter is a digit's character code, so '2' (0x32) gives index 2, right.
      const align = ALIGNMENTS[next() - 0x30]
      if (!align) throw new Error('There is no such alignment')
      style = { ...style, align }
    } else if (command === 'd') deeds.push(`feed ${next()}`)
    else if (command === 'i') deeds.push('cut')
    else if (command === 'p') deeds.push(`drawer on pin ${next() ? 5 : 2} ${next() * 2} ms, ${next() * 2} ms`)
    else throw new Error(`Unknown command ESC ${command}`)
  }

  function barcode() {
    const type = next()
    const data = take(next())
    if (type !== 73) return deeds.push(`barcode ${type} ${data}`)
    // Without a code set in front printers print no bars.
    const sets = data.match(/\{B[^{]*|\{C[^{]*/g)
    if (!sets || sets.join('') !== data) throw new Error('The barcode names no code set')
    // After `{B` the characters stand for themselves, and after `{C` each byte is a pair of
    // digits: a byte of 5 reads as '05', which needs the padding.
    const read = sets.map((part) =>
      part[1] === 'B'
        ? part.slice(2)
        : Array.from(part.slice(2), (pair) => String(pair.charCodeAt(0)).padStart(2, '0')).join(''),
    )
    return deeds.push(`barcode ${read.join('')}`)
  }

  function obeyGroup() {
    const command = take(1)
    if (command === 'h' || command === 'w' || command === 'H') return next()
    if (command === 'k') return barcode()
    if (command !== '(' || take(1) !== 'k') throw new Error(`Unknown command GS ${command}`)
    // The length comes low byte first: 3 and 1 mean 3 + 256 = 259 bytes.
    const data = take(next() + next() * 256)
    return data.startsWith('1P0') ? deeds.push(`QR code ${data.slice(3)}`) : 0
  }

  while (at < bytes.length) {
    const byte = next()
    if (byte === 0x1b) obeyEscape()
    else if (byte === 0x1d) obeyGroup()
    else if (byte === 0x10) deeds.push(take(4) === '\x14\x01\x00\x05' ? 'drawer' : 'unknown pulse')
    else if (byte === 0x0a) {
      // An empty line has no first character to set `lineStyle`, so it takes the style in force.
      lines.push({ ...(text ? lineStyle : style), text })
      text = ''
    } else if (byte < 0x20 || byte > 0x7e) throw new Error(`Byte ${byte} is no character of every printer`)
    else {
      // The first character fixes the look of the line; a change of style later in it isn't
      // recorded.
      if (!text) lineStyle = style
      text += String.fromCharCode(byte)
    }
  }
  return { lines, deeds }
}
