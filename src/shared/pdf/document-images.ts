import type { PDFDocument, PDFImage } from '@cantoo/pdf-lib'

const TIMEOUT_MS = 5000
/** Sharp in print at the sizes that they are drawn in; photos at full size would make the file too large to mail. */
const LOGO_PIXELS = 320
const ITEM_PIXELS = 96

function loadImage(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    const fail = () => reject(new Error(`${url} could not be loaded`))
    setTimeout(fail, TIMEOUT_MS)
    image.crossOrigin = 'anonymous'
    image.onload = () => resolve(image)
    image.onerror = fail
    image.src = url
  })
}

/** Embeds any picture that the browser can show, vector ones included. */
async function loadImageAsPng(pdf: PDFDocument, url: string, longestSide: number): Promise<PDFImage> {
  const image = await loadImage(url)
  const scale = Math.min(1, longestSide / Math.max(image.width, image.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.width * scale))
  canvas.height = Math.max(1, Math.round(image.height * scale))
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height)
  return pdf.embedPng(canvas.toDataURL('image/png'))
}

export async function loadLogoImage(
  pdf: PDFDocument,
  url: string | null | undefined,
): Promise<PDFImage | null> {
  if (!url) return null
  return loadImageAsPng(pdf, url, LOGO_PIXELS).catch((error: unknown) => {
    console.error('Error loading logo:', error)
    return null
  })
}

/** One for each line, loaded side by side; null where there is none or it doesn't load. */
export function loadItemPictures(pdf: PDFDocument, items: readonly { image_url: string | null }[]) {
  return Promise.all(
    items.map(({ image_url }) =>
      image_url ? loadImageAsPng(pdf, image_url, ITEM_PIXELS).catch(() => null) : null,
    ),
  )
}
