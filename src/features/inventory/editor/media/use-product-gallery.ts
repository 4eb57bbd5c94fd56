/*
 * Loads the media of one owner into the query cache and offers the actions that change it. Each
 * action first waits for the backend and then edits the cached list, so a failure leaves the list
 * as it was and shows a toast. Changes also mark the product lists as outdated without refetching
 * them, and report a new main image through `onPrimaryChange`. The editor's closing signal stops a
 * running batch of uploads.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { use } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import {
  addProductMedia,
  deleteProductMedia,
  getBaseProductMedia,
  getVariantMedia,
  MEDIA_MAX_FILE_MB,
  type ProductMedia,
  setPrimaryMedia,
  updateProductMedia,
} from '@/services/products/product-media'
import { useProductMediaUpload } from '@/shared/use-product-media-upload'
import { toast, toastError } from '@/ui/toast'
import { markListsOutdated } from '../outdated-lists'
import { ClosingContext } from '../use-before-save'

export interface GalleryOwner {
  storeId: string
  productId?: string
  /** Set for a variant's own gallery. */
  variantId?: string
  /** The current main image, which becomes the first item of an empty gallery. */
  initialPrimaryUrl?: string
  /**
   * Gets an empty URL when the primary item was deleted and no image is left.
   */
  onPrimaryChange?: (url: string) => void
}

/** The media of a product or a variant, with their actions. Each change is saved immediately. */
export function useProductGallery({
  storeId,
  productId,
  variantId,
  initialPrimaryUrl,
  onPrimaryChange,
}: GalleryOwner) {
  const queryClient = useQueryClient()
  const uploads = useProductMediaUpload()
  const closingSignal = use(ClosingContext)
  // A variant takes precedence: with both ids given, the gallery is the variant's and the product
  // id is ignored.
  const owner = variantId ? { variant_id: variantId } : { product_id: productId }
  const hasOwner = Boolean(variantId || productId)
  // Its second part differs from the `products` key of the lists, so marking those outdated leaves
  // this gallery alone.
  const queryKey = [storeId, 'product-media', variantId ?? productId]

  // Reading can also write: an empty gallery with a known main image stores that image as its
  // first item, so the picture from the form isn't missing here.
  async function load(): Promise<ProductMedia[]> {
    const storedMedia = variantId
      ? await getVariantMedia(variantId, storeId)
      : await getBaseProductMedia(productId ?? '', storeId)
    if (storedMedia.length > 0 || !initialPrimaryUrl) return storedMedia
    try {
      const fields = { ...owner, url: initialPrimaryUrl, media_type: 'image' as const }
      const starter = await addProductMedia({ ...fields, is_primary: true, position: 1 }, storeId)
      onPrimaryChange?.(starter.url)
      return [starter]
    } catch {
      // Failing to add the starter shows an empty gallery, not a load error. Errors from the reads
      // above do reach the query.
      return []
    }
  }
  // With no stale or cache time, a gallery that is opened again is read afresh instead of showing
  // an older list.
  const { data: items = [], ...query } = useQuery({
    queryKey,
    queryFn: load,
    enabled: storeId !== '' && hasOwner,
    staleTime: 0,
    gcTime: 0,
  })
  // Applies an edit to the list now in the cache, not to `items` from the last render. Uploads in
  // one loop therefore build on each other. Returns the edited list for callers that need it at
  // once.
  const change = (next: (now: ProductMedia[]) => ProductMedia[]) => {
    markListsOutdated(queryClient, storeId)
    return queryClient.setQueryData<ProductMedia[]>(queryKey, (now = []) => next(now)) ?? []
  }

  async function upload(files: readonly File[]): Promise<void> {
    if (!storeId || !hasOwner) return toastError('Error', 'Save the product first before adding media.')
    // One file over the limit rejects the whole batch before anything is sent. With a limit of 10,
    // a file of exactly 10,485,760 bytes still passes.
    const tooLarge = files.filter(({ size }) => size > MEDIA_MAX_FILE_MB * 1024 * 1024)
    if (tooLarge.length > 0) {
      const names = tooLarge.map(({ name }) => name).join(', ')
      return toastError('File too large', `${names} exceed ${MEDIA_MAX_FILE_MB} MB limit.`)
    }
    // Taken once for the batch. Only its first file can become primary, and only if it is an image
    // and the gallery has none.
    const hasPicture = items.some(({ media_type }) => media_type === 'image')
    // Files go one after another, and one that fails doesn't stop the rest.
    for (const [at, file] of files.entries()) {
      if (closingSignal?.aborted) return
      const isPrimary = at === 0 && !hasPicture && file.type.startsWith('image/')
      const target = variantId ? { variantId } : { productId }
      try {
        // `items` stays the same throughout the loop, so the index has to be added: with 3 items,
        // two files get positions 3 and 4.
        const position = items.length + at
        const { media } = await uploads.upload({
          file,
          storeId,
          ...target,
          position,
          isPrimary,
          signal: closingSignal,
        })
        // Removing the id first keeps the item from appearing twice if it is already in the list.
        change((now) => [...now.filter(({ id }) => id !== media.id), media])
        if (isPrimary) onPrimaryChange?.(media.url)
        toast({ title: 'Uploaded', description: `${file.name} has been added.` })
      } catch (error) {
        // An upload cut off by closing the editor is no failure to report.
        if (closingSignal?.aborted) return
        toastError('Upload failed', getErrorMessage(error, `Failed to upload ${file.name}`))
      }
    }
  }

  async function setPrimary(id: string): Promise<void> {
    const item = items.find((one) => one.id === id)
    // Also catches an id that is no longer in the list, because a missing item has no media type.
    if (item?.media_type !== 'image')
      return toastError('Not allowed', 'Only an image can be the primary thumbnail.')
    try {
      await setPrimaryMedia(id, storeId)
      // Rewrites every item, so that the former primary loses its mark in the same step.
      change((now) => now.map((one) => ({ ...one, is_primary: one.id === id })))
      onPrimaryChange?.(item.url)
      toast({ title: 'Primary set', description: 'Main thumbnail updated.' })
    } catch (error) {
      toastError('Error', getErrorMessage(error, 'Failed to set primary'))
    }
  }

  async function describe(id: string, text: string): Promise<void> {
    try {
      const updatedItem = await updateProductMedia(id, { alt_text: text }, storeId)
      change((now) => now.map((one) => (one.id === id ? updatedItem : one)))
    } catch {
      toastError('Error', 'Failed to update alt text')
    }
  }

  async function remove(id: string): Promise<void> {
    // Looked up before the deletion, because its primary flag is needed afterwards.
    const removedItem = items.find((one) => one.id === id)
    try {
      await deleteProductMedia(id, storeId)
      const remainingItems = change((now) => now.filter((one) => one.id !== id))
      // The backend has promoted the next image.
      if (removedItem?.is_primary) {
        // Finds the promoted image by list order without a refetch. If only videos or documents
        // remain, `next` is undefined, no item is marked and the reported URL is empty.
        const next = remainingItems.find(({ media_type }) => media_type === 'image')
        change((now) => now.map((one) => ({ ...one, is_primary: one.id === next?.id })))
        onPrimaryChange?.(next?.url ?? '')
      }
      toast({ title: 'Deleted', description: 'Media item removed.' })
    } catch (error) {
      toastError('Error', getErrorMessage(error, 'Failed to delete media'))
    }
  }

  /** After media was added elsewhere, which may have set the first primary image. */
  async function reload(): Promise<void> {
    markListsOutdated(queryClient, storeId)
    const primary = (await query.refetch()).data?.find(({ is_primary }) => is_primary)
    // `items` is still the list from before the refetch, so a primary image missing from it must
    // be new. One that was already there needs no report.
    if (primary && !items.some(({ id }) => id === primary.id)) onPrimaryChange?.(primary.url)
  }

  return { items, ...query, owner, reload, hasOwner, uploads, upload, setPrimary, describe, remove }
}
