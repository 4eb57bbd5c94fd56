import { drawWithin } from '@/foundation/files/draw-within'

/** What the worker is asked for: an image as WebP whose longest side has at most this many pixels. */
export interface ImageRequest {
  file: File
  maxDimension: number
  quality: number
}

async function encode({ file, maxDimension, quality }: ImageRequest): Promise<Blob> {
  const canvas = await drawWithin(file, maxDimension)
  return canvas.convertToBlob({ type: 'image/webp', quality })
}

self.addEventListener('message', async ({ data }: MessageEvent<ImageRequest>) => {
  const image = await encode(data).catch(() => null)
  self.postMessage(image)
})
