/*
 * Stores a product's file and then adds the media record that points to it, while one state tells
 * the component how far it has come. `upload` handles a single file; `uploadMultiple` awaits it
 * for each request in turn and writes to the same state. Both note a failure in `error` and then
 * throw it again, so callers have to catch it as well.
 */
import { useCallback, useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { removeUnusedFiles } from '@/services/media/stored-images'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { addProductMedia, mediaKindOf, type ProductMedia } from '@/services/products/product-media'

export interface MediaUploadRequest {
  file: File
  storeId: string
  /** The product or the variant that the file shows, or both. */
  productId?: string | null
  variantId?: string | null
  altText?: string | null
  isPrimary?: boolean
  position?: number
  /** Ends the upload, which then leaves nothing behind. */
  signal?: AbortSignal
}

export interface MediaUploadResult {
  media: ProductMedia
  publicUrl: string
  r2Key: string
}

interface Progress {
  isUploading: boolean
  /** Per cent. */
  progress: number
  error: string | null
}

/**
 * Each run starts from this, which clears the percentage and the error of the one before.
 */
const IDLE: Progress = { isUploading: false, progress: 0, error: null }

/** Uploads pictures, videos and documents of products, each with its record. */
export function useProductMediaUpload() {
  const [state, setState] = useState(IDLE)

  const upload = useCallback(async (request: MediaUploadRequest): Promise<MediaUploadResult> => {
    const { file, storeId, productId = null, variantId = null, signal } = request
    // Thrown before any state is set, so a direct call with neither id rejects without touching
    // `error`. An empty id counts as missing too.
    if (!productId && !variantId) throw new Error('Either productId or variantId must be provided')
    const report = (progress: number) => setState((now) => ({ ...now, progress }))
    setState({ ...IDLE, isUploading: true })
    try {
      const { publicUrl, r2Key, sent } = await uploadViaPresignedUrl(
        file,
        { storeId, productId, variantId },
        report,
        signal,
      )
      // The signal can fire when the file is already stored. No record will point to that file, so
      // it is removed, without waiting for the removal, and `throwIfAborted` leads to the `catch`.
      // From here on the signal is not looked at again.
      if (signal?.aborted) {
        void removeUnusedFiles([publicUrl])
        signal.throwIfAborted()
      }
      // Kind and size are taken from `sent`, what the upload reports as stored, and not from the
      // `file` that was passed in.
      const media = await addProductMedia(
        {
          product_id: productId,
          variant_id: variantId,
          url: publicUrl,
          r2_key: r2Key,
          media_type: mediaKindOf(sent),
          position: request.position ?? 0,
          alt_text: request.altText ?? null,
          is_primary: request.isPrimary ?? false,
          file_size_bytes: sent.size,
        },
        storeId,
      )
      report(100)
      return { media, publicUrl, r2Key }
    } catch (error) {
      // Keeps the percentage reached, as only `error` is replaced.
      setState((now) => ({ ...now, error: getErrorMessage(error, 'Upload failed') }))
      throw error
    } finally {
      setState((now) => ({ ...now, isUploading: false }))
    }
  }, [])

  /** One after another; the first failure ends the run, and what is stored stays. */
  const uploadMultiple = useCallback(
    async (requests: readonly MediaUploadRequest[]): Promise<MediaUploadResult[]> => {
      const results: MediaUploadResult[] = []
      setState({ ...IDLE, isUploading: true })
      try {
        for (const request of requests) {
          results.push(await upload(request))
          // Counts finished files and replaces the 100 that `upload` has just reported: of three
          // requests, the first leaves 33, the second 67, the third 100.
          const progress = Math.round((results.length / requests.length) * 100)
          setState((now) => ({ ...now, progress }))
        }
        return results
      } catch (error) {
        // `upload` has already noted the same error; this replaces its text, with a fallback
        // worded for a run.
        setState((now) => ({ ...now, error: getErrorMessage(error, 'One or more uploads failed') }))
        throw error
      } finally {
        setState((now) => ({ ...now, isUploading: false }))
      }
    },
    [upload],
  )

  // Clears only what is shown. An upload under way goes on and still reports into the state.
  const reset = useCallback(() => setState(IDLE), [])
  return { upload, uploadMultiple, ...state, reset }
}
