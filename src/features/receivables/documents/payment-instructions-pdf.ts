/*
 * Prints the ways to pay on an invoice, each with its instructions and, if wanted, a QR code and
 * link. `drawPaymentInstructions` writes the title, then alternates methods and "OR" separators on
 * the writer it is given, leaving the cursor below the last one. The page break heights of these
 * functions depend on each other.
 */
import { rgb } from '@cantoo/pdf-lib'
import { toDataURL } from 'qrcode'
import type { InvoicePaymentMethod } from '@/services/receivables/invoice-payment-methods'
import { grey, type PageWriter, type Placed } from '@/shared/pdf/page-writer'
import { CENTRE, LEFT } from './document-page'

export type PrintedMethod = Pick<
  InvoicePaymentMethod,
  'method_name' | 'instructions' | 'show_qr_code' | 'qr_code_data'
>

const QR_SIZE = 80
const LINK_LENGTH = 70
/** No method begins below this height. */
const METHOD_TOP = 200

async function drawQrCode(out: PageWriter, text: string): Promise<void> {
  try {
    const png = await toDataURL(text, { width: 300, margin: 1, errorCorrectionLevel: 'M' })
    out.picture(await out.pdf.embedPng(png), QR_SIZE)
  } catch (error) {
    // A failed code doesn't stop the invoice: a grey square of the same size takes its place. The
    // caller moves the cursor in either case.
    console.error('Error generating QR code:', error)
    const corner = { x: CENTRE - QR_SIZE / 2, y: out.y - QR_SIZE }
    out.page.drawRectangle({ ...corner, width: QR_SIZE, height: QR_SIZE, color: grey(0.9) })
  }
}

function styleOf(line: string): Placed {
  // Tested before the colon, so a step such as "1. Account: 123" is set as a step, not as a bold
  // detail.
  if (/^\d+\./.test(line)) return { size: 9, x: LEFT + 5 }
  return line.includes(':') ? { size: 9, bold: true, x: LEFT + 10 } : { size: 8, x: LEFT + 10 }
}

async function drawMethod(out: PageWriter, method: PrintedMethod, amountDue: string): Promise<void> {
  out.breakBelow(METHOD_TOP)
  await out.lines(method.method_name.toUpperCase(), { size: 11, bold: true, color: grey(0.2) }, 18)
  // A function, since "$" has a meaning in a replacement string.
  for (const typedLine of method.instructions.replaceAll('{AMOUNT}', () => amountDue).split('\n')) {
    const line = typedLine.trim()
    const style = styleOf(line)
    if (line) await out.lines(line, { ...style, color: grey(0.2) }, style.size + 3)
    else out.down(8)
  }

  const data = method.qr_code_data
  // Needs both the flag and the data; otherwise the method ends with its instructions.
  if (!method.show_qr_code || !data) return
  out.keepTogether(10 + QR_SIZE)
  out.down(10)
  await drawQrCode(out, data)
  out.down(QR_SIZE + 10)
  // Other data is only useful as a code, so just web addresses are printed as text, cut to 70
  // characters and three dots when longer.
  if (!data.startsWith('http')) return
  const link = data.length > LINK_LENGTH ? `${data.slice(0, LINK_LENGTH)}...` : data
  await out.lines(link, { size: 7, color: rgb(0, 0.4, 0.8) }, 12)
}

async function drawSeparator(out: PageWriter): Promise<void> {
  const style = { size: 10, bold: true, color: grey(0.5), align: 'centre' } as const
  // Half the width of the words plus 10 points, so both rules stop equally far from them.
  const gap = (await out.widthOf('-- OR --', style)) / 2 + 10
  out.down(20)
  // It stays on the page of the method that it introduces.
  out.breakBelow(METHOD_TOP + 20)
  await out.text('-- OR --', style)
  out.rule(1, grey(0.7), { y: out.y + 5, to: CENTRE - gap })
  out.rule(1, grey(0.7), { y: out.y + 5, from: CENTRE + gap })
  // The cursor was at 220 or higher, so at least 200 remains and the check that opens `drawMethod`
  // doesn't separate the method from its "OR".
  out.down(20)
}

export async function drawPaymentInstructions(
  out: PageWriter,
  methods: readonly PrintedMethod[],
  amountDue: string,
): Promise<void> {
  if (methods.length === 0) return
  // The title and introduction take about 58 points, which leaves the first method above
  // `METHOD_TOP` and on the same page as its title.
  out.breakBelow(300)
  await out.lines('PAYMENT INSTRUCTIONS', { size: 12, bold: true }, 20)
  out.rule(1, grey(0.8))
  out.down(18)
  if (methods.length === 1) out.down(7)
  else await out.lines('You can pay using any of the following methods:', { size: 9, color: grey(0.4) }, 20)
  for (const [index, method] of methods.entries()) {
    if (index > 0) await drawSeparator(out)
    await drawMethod(out, method, amountDue)
  }
}
