const SCALE = 3
const MARGIN = 40
const POINTS_PER_MM = 72 / 25.4
const CARD_WIDTH_MM = 85.6

/** Captures the wrapper of a `GiftCardFace` as a PNG data URL. */
export async function captureCard(wrapper: HTMLElement | null): Promise<string> {
  if (!wrapper) throw new Error('Card element not found')
  const face = wrapper.firstElementChild
  if (!face) throw new Error('Gift card visual not found')
  const { toPng } = await import('html-to-image')
  return toPng(wrapper, { pixelRatio: SCALE, height: face.scrollHeight + MARGIN, skipFonts: true })
}

/** A one-page PDF of a card's width, filled by the picture; also a data URL. */
export async function cardPdf(png: string, heightMm: number): Promise<string> {
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const pdf = await PDFDocument.create()
  const [width, height] = [CARD_WIDTH_MM * POINTS_PER_MM, heightMm * POINTS_PER_MM]
  pdf.addPage([width, height]).drawImage(await pdf.embedPng(png), { width, height })
  return pdf.saveAsBase64({ dataUri: true })
}

export function fileOf(dataUrl: string, name: string): File {
  const [, type, base64 = ''] = dataUrl.split(/^data:|;base64,/)
  return new File([Uint8Array.from(atob(base64), (byte) => byte.charCodeAt(0))], name, { type })
}
