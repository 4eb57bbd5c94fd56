import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { logSystemError } from '@/foundation/backend/system-errors'
import { compressImageForUpload } from '@/services/media/image-compression'
import { stripLocation } from '@/services/media/strip-location'

const FUNCTION = 'r2-presigned-url'

/** The record that a store's file belongs to. A variant wins over its product. */
export interface RecordTarget {
  storeId: string
  productId?: string | null
  variantId?: string | null
  categoryId?: string
  subcategoryId?: string
  promotionId?: string
  campaignId?: string
  collectionId?: string
  scope?: never
}

/** What a file is for that belongs to no saved record yet, or to none at all. */
export interface ScopeTarget {
  scope:
    | 'product-images'
    | 'store-logo'
    | 'user-avatars'
    | 'lookbooks'
    | 'ai-media-reference'
    | 'subcategory-media'
    | 'promotion-media'
    | 'campaign-media'
    | 'collection-media'
    | 'invoices'
    | 'returns'
    | 'onboarding'
    | 'kyb'
    | 'agency-taxonomy'
    | 'dev-apps'
  /** The store, person, agency, invoice or application that the file belongs to. */
  ownerId?: string
}

export type UploadTarget = RecordTarget | ScopeTarget

export interface UploadResult {
  publicUrl: string
  r2Key: string
  /** The file as it was stored. */
  sent: File
}

interface UploadAddress {
  presigned_url?: string
  public_url: string
  r2_key: string
}

function requestFor(file: File, target: UploadTarget): Record<string, unknown> {
  const fileDetails = { filename: file.name, content_type: file.type, file_size: file.size }
  if (target.scope !== undefined) {
    return { ...fileDetails, scope: target.scope, ...(target.ownerId && { owner_id: target.ownerId }) }
  }
  const record = target.variantId
    ? { variant_id: target.variantId }
    : target.productId !== undefined && { product_id: target.productId }
  return {
    ...fileDetails,
    store_id: target.storeId,
    ...record,
    ...(target.categoryId && { category_id: target.categoryId }),
    ...(target.subcategoryId && { subcategory_id: target.subcategoryId }),
    ...(target.promotionId && { promotion_id: target.promotionId }),
    ...(target.campaignId && { campaign_id: target.campaignId }),
    ...(target.collectionId && { collection_id: target.collectionId }),
  }
}

const requestAddress = (file: File, target: UploadTarget) =>
  invokeEdgeFunction<UploadAddress | null>(FUNCTION, requestFor(file, target))

async function send(file: File, address: string, signal?: AbortSignal): Promise<Response> {
  const headers = { 'Content-Type': file.type }
  const response = await fetch(address, { method: 'PUT', headers, body: file, signal })
  // The address was given for this size, so a proxy in front of the server takes less.
  if (response.status === 413)
    throw new Error(
      `The server is set up for smaller files than ${file.name}. Choose a smaller one, or tell whoever runs it.`,
    )
  return response
}

/** How pictures begin, whatever they are called: JPEG, PNG, GIF, WebP, BMP, TIFF and icons. */
const BEGINNINGS = ['\xff\xd8\xff', '\x89PNG', 'GIF8', 'RIFF', 'BM', 'II*', 'MM', '\0\0\x01\0']

/** The file as it may be published: a picture doesn't tell where it was taken. Refuses what only claims to be one. */
async function publishable(file: File): Promise<File> {
  // SVG is text.
  if (!file.type.startsWith('image/') || file.type === 'image/svg+xml') return file
  const bytes = new Uint8Array(await file.arrayBuffer())
  const text = String.fromCharCode(...bytes.subarray(0, 12))
  // AVIF and HEIC begin with a length.
  if (text.slice(4, 8) !== 'ftyp' && !BEGINNINGS.some((signature) => text.startsWith(signature)))
    throw new Error(`${file.name} is not a picture.`)
  return new File(stripLocation(bytes), file.name, { type: file.type, lastModified: file.lastModified })
}

/** A user-facing message for a failed upload. */
export function uploadErrorMessage(raw: string, code?: string): string {
  if (code === 'file_too_large') return 'That file is too large to upload. Please use a smaller file.'
  if (code === 'unsupported_media_type') {
    return "That file type isn't supported. Please upload an image, video, or document."
  }
  if (/non-2xx status code/i.test(raw)) return 'The upload could not be completed. Please try again.'
  return raw
}

async function prepare(file: File, target: UploadTarget): Promise<Required<UploadAddress>> {
  const answer = await requestAddress(file, target).catch((error: unknown) => {
    const { code, rawMessage } = error instanceof EdgeFunctionError ? error : {}
    const reason = rawMessage || getErrorMessage(error, 'Failed to prepare the upload')
    throw new Error(uploadErrorMessage(reason, code), { cause: error })
  })
  if (answer?.presigned_url) return { ...answer, presigned_url: answer.presigned_url }
  const failure = 'The upload service returned no presigned URL'
  const hasResource = target.scope === undefined && Boolean(target.variantId || target.productId)
  void logSystemError(`edge:${FUNCTION}`, failure, { detail: { hasResource } })
  throw new Error(failure)
}

/**
 * Stores a file, large photos made smaller first. Every failure has a message for the person who chose it. `onProgress`
 * hears how many per cent are done, up to 80: saving the record that uses the file is the rest.
 */
export async function uploadViaPresignedUrl(
  file: File,
  target: UploadTarget,
  onProgress?: (percent: number) => void,
  signal?: AbortSignal,
): Promise<UploadResult> {
  const compressedFile = await compressImageForUpload(await publishable(file))
  onProgress?.(10)
  const address = await prepare(compressedFile, target)
  onProgress?.(30)
  signal?.throwIfAborted()
  const response = await send(compressedFile, address.presigned_url, signal)
  if (!response.ok) throw new Error(`R2 upload failed: ${response.status} ${response.statusText}`)
  onProgress?.(80)
  return { publicUrl: address.public_url, r2Key: address.r2_key, sent: compressedFile }
}

/** Stores an image in the size and format in which it was chosen, and gives its public address. */
export async function uploadAsChosen(file: File, target: RecordTarget): Promise<string> {
  const picture = await publishable(file)
  const answer = await requestAddress(picture, target)
  if (!answer?.presigned_url) throw new Error('Failed to get presigned URL')
  const response = await send(picture, answer.presigned_url)
  if (!response.ok) throw new Error(`Upload failed: ${response.status}`)
  return answer.public_url
}
