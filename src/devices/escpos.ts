import { toPrinterLine, toPrinterText } from '@/devices/printer-text'

/** The commands of receipt printers as text, of which each character is one byte. */
export const ESC_POS_COMMANDS = {
  INIT: '\x1b\x40',
  BOLD_ON: '\x1b\x45\x01',
  BOLD_OFF: '\x1b\x45\x00',
  NEW_LINE: '\n',
  CUT_PAPER: '\x1b\x69',
  FEED_PAPER: '\x1b\x64\x05',
  OPEN_DRAWER_PIN5: '\x1b\x70\x01\x19\xfa',
  OPEN_DRAWER: '\x10\x14\x01\x00\x05',
  BARCODE_HEIGHT: '\x1d\x68\x50',
  BARCODE_WIDTH: '\x1d\x77\x02',
  BARCODE_TEXT_BELOW: '\x1d\x48\x02',
  QR_MODEL: '\x1d\x28\x6b\x04\x00\x31\x41\x32\x00',
  QR_SIZE: '\x1d\x28\x6b\x03\x00\x31\x43',
  QR_ERROR_CORRECTION: '\x1d\x28\x6b\x03\x00\x31\x45\x33',
}

export const ESC_POS_TEXT_SIZE = {
  NORMAL: '\x1b\x21\x00',
  DOUBLE_HEIGHT: '\x1b\x21\x10',
  DOUBLE_WIDTH: '\x1b\x21\x20',
  DOUBLE: '\x1b\x21\x30',
}

export const ESC_POS_ALIGN = { LEFT: '\x1b\x610', CENTER: '\x1b\x611', RIGHT: '\x1b\x612' }

export const ESC_POS_BARCODE_TYPE = {
  UPC_A: 0,
  UPC_E: 1,
  EAN13: 2,
  EAN8: 3,
  CODE39: 4,
  ITF: 5,
  CODABAR: 6,
  CODE93: 7,
  CODE128: 8,
}

const { NEW_LINE } = ESC_POS_COMMANDS

export const escposInit = () => ESC_POS_COMMANDS.INIT

/** Breaks after words, which printers don't. A word that is longer than a line is broken like theirs. */
function wrapWords(text: string, width: number): string[] {
  const lines = ['']
  for (const word of text.split(' ')) {
    const line = lines.at(-1) ?? ''
    if (line && line.length + 1 + word.length > width) lines.push(word)
    else lines[lines.length - 1] = line ? `${line} ${word}` : word
    while ((lines.at(-1) ?? '').length > width) {
      const long = lines.pop() ?? ''
      lines.push(long.slice(0, width), long.slice(width))
    }
  }
  return lines
}

export const escposText = (text: string) => toPrinterText(text) + NEW_LINE

/** For texts that users write, such as the store's name and address. */
export const escposParagraph = (text: string, width = 42) =>
  toPrinterText(text)
    .split('\n')
    .flatMap((line) => wrapWords(line, width))
    .join(NEW_LINE) + NEW_LINE

export const escposNewLines = (count = 1) => NEW_LINE.repeat(count)

export const escposBold = (text: string) =>
  ESC_POS_COMMANDS.BOLD_ON + toPrinterText(text) + ESC_POS_COMMANDS.BOLD_OFF

export const escposRule = (character = '-', width = 42) => character.repeat(width) + NEW_LINE

/** The label at the left and the value at the right. */
export function escposLabelValue(label: string, value: string, width = 42): string {
  const [left, right] = [toPrinterLine(label), toPrinterLine(value)]
  return left + ' '.repeat(Math.max(width - left.length - right.length, 1)) + right + NEW_LINE
}

/** "2x Name        10.00". A long name takes more lines: its size stands at its end. */
export function escposItemLine(quantity: number, name: string, amount: string, width = 42): string {
  const price = toPrinterLine(amount)
  const prefix = `${quantity}x `
  const lines = wrapWords(toPrinterLine(name), width - prefix.length)
  if (prefix.length + (lines.at(-1) ?? '').length + 1 + price.length > width) lines.push('')
  const rows = lines.map((line, index) => (index === 0 ? prefix : ' '.repeat(prefix.length)) + line)
  const last = rows.pop() ?? ''
  return [...rows, last + price.padStart(width - last.length)].join(NEW_LINE) + NEW_LINE
}

/** Printers want to be told the code set first; the one for digits makes bars of half the width, two digits each. */
function code128(data: string): string {
  if (!/^\d+$/.test(data)) return `{B${data.replaceAll('{', '{{')}`
  const odd = data.length % 2
  const pairs = data.slice(odd).match(/\d\d/g) ?? []
  return (odd ? `{B${data[0]}` : '') + (pairs.length ? `{C${String.fromCharCode(...pairs.map(Number))}` : '')
}

export function escposBarcode(data: string, type: number = ESC_POS_BARCODE_TYPE.CODE128): string {
  const printable = toPrinterLine(data)
  const barcodeData = type === ESC_POS_BARCODE_TYPE.CODE128 ? code128(printable) : printable
  return (
    ESC_POS_COMMANDS.BARCODE_HEIGHT +
    ESC_POS_COMMANDS.BARCODE_WIDTH +
    ESC_POS_COMMANDS.BARCODE_TEXT_BELOW +
    `\x1d\x6b${String.fromCharCode(65 + type, barcodeData.length)}${barcodeData}${NEW_LINE}`
  )
}

export function escposQrCode(data: string, moduleSize = 6): string {
  const printableText = toPrinterLine(data)
  const length = printableText.length + 3
  return (
    ESC_POS_COMMANDS.QR_MODEL +
    ESC_POS_COMMANDS.QR_SIZE +
    String.fromCharCode(moduleSize) +
    ESC_POS_COMMANDS.QR_ERROR_CORRECTION +
    `\x1d\x28\x6b${String.fromCharCode(length % 256, Math.floor(length / 256))}\x31\x50\x30${printableText}` +
    `\x1d\x28\x6b\x03\x00\x31\x51\x30${NEW_LINE}`
  )
}

export const escposFeedAndCut = () => ESC_POS_COMMANDS.FEED_PAPER + ESC_POS_COMMANDS.CUT_PAPER

export const escposOpenDrawer = (pin = 2) =>
  pin === 5 ? ESC_POS_COMMANDS.OPEN_DRAWER_PIN5 : ESC_POS_COMMANDS.OPEN_DRAWER
