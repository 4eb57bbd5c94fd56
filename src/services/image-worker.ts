/** What the worker is asked for: an image as WebP whose longest side has at most this many pixels. */
export interface ImageRequest {
  file: File
  maxDimension: number
  quality: number
}

async function encode({ file, maxDimension, quality }: ImageRequest): Promise<Blob> {
  // Drawn upright: the turn that a camera notes is lost with the rest of its notes.
  const image = await createImageBitmap(file, { imageOrientation: 'from-image' })
  const scale = Math.min(1, maxDimension / Math.max(image.width, image.height))
  const canvas = new OffscreenCanvas(Math.round(image.width * scale), Math.round(image.height * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This browser has no canvas')
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.convertToBlob({ type: 'image/webp', quality })
}

self.addEventListener('message', async ({ data }: MessageEvent<ImageRequest>) => {
  const image = await encode(data).catch(() => null)
  self.postMessage(image)
})
