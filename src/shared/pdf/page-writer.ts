import { PDFDocument, type PDFImage, type PDFPage, type RGB, rgb } from '@cantoo/pdf-lib'
import { createTextSetter, type SetLine, type SetText } from '@/shared/pdf/pdf-text'
import { wrapText } from '@/shared/pdf/wrap-text'

export const grey = (level: number) => rgb(level, level, level)

/** In points. */
export interface PageGeometry {
  width: number
  /** None: the page is as long as its content. */
  height?: number
  top: number
  bottom: number
  left: number
  right: number
}

export interface TextStyle {
  size: number
  bold?: boolean
  color?: RGB
}

export interface Placed extends TextStyle {
  /** The left edge, the right edge or the middle of the text, depending on `align`; that of the page by default. */
  x?: number
  align?: 'right' | 'centre'
  /** The width that the text may take; up to the margins by default. */
  room?: number
}

/** Writes pages from the top down. `y` is the baseline, in points from the page's bottom edge. */
export class PageWriter {
  page: PDFPage
  y: number
  readonly left: number
  readonly right: number
  readonly centre: number
  private readonly top: number

  private constructor(
    readonly pdf: PDFDocument,
    private readonly setLine: SetLine,
    private readonly geometry: PageGeometry,
  ) {
    const { width, height = 0, top, left, right } = geometry
    this.left = left
    this.right = width - right
    this.centre = width / 2
    this.top = height - top
    this.y = this.top
    this.page = pdf.addPage([width, height])
  }

  static async create(geometry: PageGeometry): Promise<PageWriter> {
    const pdf = await PDFDocument.create()
    return new PageWriter(pdf, await createTextSetter(pdf), geometry)
  }

  down(points: number): void {
    this.y -= points
  }

  /** Starts a new page when the cursor is below this height, unless the page is as long as its content. */
  breakBelow(height: number): void {
    if (!this.geometry.height || this.y >= height) return
    this.page = this.pdf.addPage([this.geometry.width, this.geometry.height])
    this.y = this.top
  }

  /** Starts a new page unless a block of this height fits. */
  keepTogether(height: number): void {
    const { bottom } = this.geometry
    if (height < this.top - bottom) this.breakBelow(bottom + height)
  }

  private roomOf({ x = this.left, align, room }: Placed): number {
    return room ?? this.right - (align ? this.left : x)
  }

  async widthOf(text: string, { size, bold }: TextStyle): Promise<number> {
    return (await this.setLine(text, bold)).width * size
  }

  wrap(text: string, style: Placed): Promise<SetText[]> {
    return wrapText(this.setLine, text, style, this.roomOf(style))
  }

  draw(line: SetText, style: Placed, y = this.y): void {
    const { align, color = grey(0) } = style
    const size = Math.min(style.size, this.roomOf(style) / line.width)
    const [edge, shift] =
      align === 'right' ? [this.right, 1] : align === 'centre' ? [this.centre, 0.5] : [this.left, 0]
    line.draw(this.page, (style.x ?? edge) - shift * line.width * size, y, size, color)
  }

  /** One line, set smaller where it would exceed its room: amounts are never cut or wrapped. The cursor stays. */
  async text(text: string, style: Placed, y = this.y): Promise<void> {
    this.draw(await this.setLine(text, style.bold), style, y)
  }

  /** Wraps the text and moves down `leading` after each line, onto new pages as needed. Nothing for no text. */
  async lines(text: string | null | undefined, style: Placed, leading: number): Promise<void> {
    for (const line of await this.wrap(text ?? '', style)) {
      this.keepTogether(0)
      this.draw(line, style)
      this.down(leading)
    }
  }

  rule(thickness: number, color: RGB, { y = this.y, from = this.left, to = this.right } = {}): void {
    this.page.drawLine({ start: { x: from, y }, end: { x: to, y }, thickness, color })
  }

  /** Fits the picture in a square box and returns its height. Without `x` it is centred. */
  picture(image: PDFImage, box: number, { x, top = this.y }: { x?: number; top?: number } = {}): number {
    const { width, height } = image.scaleToFit(box, box)
    this.page.drawImage(image, { x: x ?? this.centre - width / 2, y: top - height, width, height })
    return height
  }

  /** Ends the document. */
  async toBlob(): Promise<Blob> {
    const { width, height, bottom } = this.geometry
    if (!height) {
      // Written downwards from 0, since its length was not known.
      const length = bottom - this.y
      this.page.setSize(width, length)
      this.page.translateContent(0, length)
    }
    return new Blob([new Uint8Array(await this.pdf.save())], { type: 'application/pdf' })
  }
}
