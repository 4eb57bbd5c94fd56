/*
 * Checks and uploads images for stores and users, and deletes images from storage buckets. The
 * three uploads share one helper that checks, sends, logs and rethrows; the single deletions share
 * another that works on one fixed bucket. Bulk removal goes its own way: it reads bucket and path
 * from each address and only warns when a file can't be removed.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { IMAGE_TYPES } from '@/foundation/files/image-types'
import { type ScopeTarget, uploadViaPresignedUrl } from '@/services/media/uploads'

/** Holds the images that were stored before uploads got addresses of their own. */
export const STORE_ASSETS_BUCKET = 'store-assets'

const MB = 1024 * 1024

export interface StoredImage {
  url: string
  path: string
}

/** The path of an image in the store's bucket; null for one that is only linked to. */
export function storageObjectPathFromUrl(url: string): string | null {
  if (!URL.canParse(url)) return null
  // The pathname has no query or fragment, so
  // `/storage/v1/object/public/store-assets/logos/a.png?v=2` gives `logos/a.png`.
  return new URL(url).pathname.match(/\/storage\/v1\/object\/public\/store-assets\/(.+)/)?.[1] ?? null
}

export function validateImageUpload(file: File, limitMb: number): void {
  if (!IMAGE_TYPES.includes(file.type)) {
    throw new Error('Invalid file type. Please upload a JPEG, PNG, GIF, or WebP image.')
  }
  // A file of exactly the limit passes: with 5 MB that is 5,242,880 bytes, and one byte more is
  // refused.
  if (file.size > limitMb * MB) throw new Error(`File size must be less than ${limitMb}MB.`)
}

async function upload(
  file: File,
  limitMb: number,
  scope: ScopeTarget['scope'],
  ownerId: string,
  subject: string,
): Promise<StoredImage> {
  try {
    // The limit applies to the file as chosen, since photos are made smaller only in the next
    // step. Being inside the try, a refusal is logged like a failed upload.
    validateImageUpload(file, limitMb)
    const { publicUrl, r2Key } = await uploadViaPresignedUrl(file, { scope, ownerId })
    return { url: publicUrl, path: r2Key }
  } catch (error) {
    console.error(`Error uploading ${subject}:`, error)
    throw error
  }
}

export async function uploadStoreLogo(storeId: string, file: File): Promise<StoredImage> {
  await setStoreContext(storeId)
  return upload(file, 5, 'store-logo', storeId, 'store logo')
}

export function uploadUserAvatar(userId: string, file: File): Promise<StoredImage> {
  return upload(file, 2, 'user-avatars', userId, 'user avatar')
}

export async function uploadLookbookImage(storeId: string, file: File): Promise<StoredImage> {
  await setStoreContext(storeId)
  return upload(file, 10, 'lookbooks', storeId, 'lookbook image')
}

async function remove(path: string, subject: string): Promise<void> {
  try {
    const storage = await backendClient.storage()
    // Storage reports a refused deletion in its result instead of throwing, so the error has to be
    // looked at here.
    const { error } = await storage.from(STORE_ASSETS_BUCKET).remove([path])
    if (!error) return
    console.error('Storage delete error:', error)
    // Caught just below, where the subject is logged before the error goes on to the caller.
    throw new Error(`Delete failed: ${error.message}`)
  } catch (error) {
    console.error(`Error deleting ${subject}:`, error)
    throw error
  }
}

export async function deleteStoreLogo(path: string): Promise<void> {
  // A logo with a URL of its own is outside the bucket.
  if (path && !path.startsWith('store-logo/')) await remove(path, 'store logo')
}

export function deleteProductImage(path: string): Promise<void> {
  return remove(path, 'product image')
}

export function deleteVariantImage(path: string): Promise<void> {
  return remove(path, 'variant image')
}

/** Removes uploaded files that no record shows any more; the backend keeps those in use. Never throws. */
export async function removeUnusedFiles(urls: readonly (string | null | undefined)[]): Promise<void> {
  // The set drops repeated addresses, so a file used twice is asked for once.
  for (const url of new Set(urls)) {
    // Group 1 is the bucket and group 2 the path up to a query or fragment:
    // `/storage/v1/object/public/media/a%20b.png?v=2` gives `media` and, once decoded, `a b.png`.
    const place = url?.match(/\/storage\/v1\/object\/public\/(store-assets|media)\/([^?#]+)/)
    if (!place?.[1] || !place[2]) continue
    // Inside the loop, so that one failure doesn't stop the rest. It also catches the error that
    // decodeURIComponent throws for a malformed escape.
    try {
      const storage = await backendClient.storage()
      const { error } = await storage.from(place[1]).remove([decodeURIComponent(place[2])])
      if (error) throw error
    } catch (error) {
      console.warn('A file that is no longer shown could not be removed:', error)
    }
  }
}
