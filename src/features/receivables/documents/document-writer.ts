import { PageSizes, PDFDocument, type PDFImage, type PDFPage, type RGB } from '@cantoo/pdf-lib'
import { createTextSetter, type SetLine, type SetText } from '@/shared/pdf/pdf-text'
import { wrapText } from '@/shared/pdf/wrap-text'
import { grey, type TextStyle } from '@/shared/receipts/pdf-sheet'

const [WIDTH, HEIGHT] = PageSizes.A4
export const LEFT = 50
export const RIGHT = WIDTH - 50
export const CENTRE = WIDTH / 2
const TOP = HEIGHT - 50
/** Only the closing lines may be printed below this. */
const BOTTOM = 100

export interface Placed extends TextStyle {
  /** The left margin by default; the right edge or the middle of the text, depending on `align`. */
  x?: number
  align?: 'right' | 'centre'
  /** The width that the text may take; up to the margins by default. */
  room?: number
}

const roomOf = ({ x = LEFT, align, room }: Placed) => room ?? RIGHT - (align ? LEFT : x)

/** Writes A4 pages from the top down. `y` is the baseline, in points from the page's bottom edge. */
export class DocumentWriter {
  page: PDFPage
  y = TOP

  private constructor(
    readonly pdf: PDFDocument,
    private readonly setLine: SetLine,
  ) {
    this.page = pdf.addPage(PageSizes.A4)
  }

  static async create(): Promise<DocumentWriter> {
    const pdf = await PDFDocument.create()
    return new DocumentWriter(pdf, await createTextSetter(pdf))
  }

  down(points: number): void {
    this.y -= points
  }

  /** Starts a new page when the cursor is below this height. */
  breakBelow(height: number): void {
    if (this.y >= height) return
    this.page = this.pdf.addPage(PageSizes.A4)
    this.y = TOP
  }

  /** Starts a new page unless a block of this height fits. */
  keepTogether(height: number): void {
    if (height < TOP - BOTTOM) this.breakBelow(BOTTOM + height)
  }

  async widthOf(text: string, { size, bold }: TextStyle): Promise<number> {
    return (await this.setLine(text, bold)).width * size
  }

  wrap(text: string, style: Placed): Promise<SetText[]> {
    return wrapText(this.setLine, text, style, roomOf(style))
  }

  draw(line: SetText, style: Placed, y = this.y): void {
    const { align, x = align === 'centre' ? CENTRE : LEFT, color = grey(0) } = style
    const size = Math.min(style.size, roomOf(style) / line.width)
    const shift = align === 'right' ? 1 : align === 'centre' ? 0.5 : 0
    line.draw(this.page, x - shift * line.width * size, y, size, color)
  }

  /** One line, set smaller where it would exceed its room: amounts are never cut or wrapped. The cursor stays. */
  async text(text: string, style: Placed, y = this.y): Promise<void> {
    this.draw(await this.setLine(text, style.bold), style, y)
  }

  /** Wraps the text and moves down `leading` after each line, onto new pages as needed. Nothing for no text. */
  async lines(text: string | null | undefined, style: Placed, leading: number): Promise<void> {
    for (const line of await this.wrap(text ?? '', style)) {
      this.breakBelow(BOTTOM)
      this.draw(line, style)
      this.down(leading)
    }
  }

  rule(thickness: number, color: RGB, { y = this.y, from = LEFT, to = RIGHT } = {}): void {
    this.page.drawLine({ start: { x: from, y }, end: { x: to, y }, thickness, color })
  }

  /** Fits the picture in a square box and returns its height. Without `x` it is centred. */
  picture(image: PDFImage, box: number, { x, top = this.y }: { x?: number; top?: number } = {}): number {
    const { width, height } = image.scaleToFit(box, box)
    this.page.drawImage(image, { x: x ?? CENTRE - width / 2, y: top - height, width, height })
    return height
  }

  async toBlob(): Promise<Blob> {
    return new Blob([new Uint8Array(await this.pdf.save())], { type: 'application/pdf' })
  }
}
