import type { ImageRequest } from '@/services/media/image-worker'

/** The types that are re-encoded before they are uploaded. */
export const COMPRESSIBLE_IMAGE_TYPES = ['image/jpeg', 'image/jpg', 'image/png']
export const IMAGE_COMPRESSION_MIN_BYTES = 300 * 1024
export const IMAGE_COMPRESSION_MAX_DIMENSION = 2048
export const IMAGE_COMPRESSION_QUALITY = 0.82

function encodeInBackground(request: ImageRequest): Promise<Blob | null> {
  const worker = new Worker(new URL('./image-worker.ts', import.meta.url), { type: 'module' })
  return new Promise<Blob | null>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<Blob | null>) => resolve(data)
    worker.onerror = reject
    worker.postMessage(request)
  }).finally(() => worker.terminate())
}

/** A large photo as a smaller WebP file; every other file, and one that would not shrink, as it is. Never throws. */
export async function compressImageForUpload(file: File): Promise<File> {
  const isLargePhoto = COMPRESSIBLE_IMAGE_TYPES.includes(file.type) && file.size > IMAGE_COMPRESSION_MIN_BYTES
  if (!isLargePhoto || typeof document === 'undefined') return file
  try {
    const image = await encodeInBackground({
      file,
      maxDimension: IMAGE_COMPRESSION_MAX_DIMENSION,
      quality: IMAGE_COMPRESSION_QUALITY,
    })
    // A browser that can't write WebP returns another type.
    if (image?.type !== 'image/webp' || image.size >= file.size) return file
    const name = `${file.name.replace(/\.(jpe?g|png)$/i, '')}.webp`
    return new File([image], name, { type: 'image/webp', lastModified: file.lastModified })
  } catch {
    return file
  }
}
