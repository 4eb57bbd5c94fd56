/*
 * Uploads images in two ways: straight into an existing product, or into storage alone until the
 * editor is saved. The second kind is remembered in a set, and whatever is still in it when the
 * editor unmounts is deleted. After a successful save, `keep` must therefore run before the editor
 * closes.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import { removeUnusedFiles } from '@/services/media/stored-images'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { useProductMediaUpload } from '@/shared/use-product-media-upload'
import { markListsOutdated } from '../outdated-lists'

/** Uploads an editor's images and returns their URLs. Unsaved ones are deleted when it closes. */
export function useImageUploads(
  storeId: string | null,
  productId: string | undefined,
  /** Called when the image was saved to an existing product. */
  onStored: (url: string) => void,
  closing: AbortSignal,
) {
  const queryClient = useQueryClient()
  const { upload } = useProductMediaUpload()
  // One set for the life of the editor. It is changed in place, since nothing on screen depends on
  // it.
  const [unsavedUrls] = useState(() => new Set<string>())
  // The set is read at unmount, so it holds just the URLs that no save has claimed.
  useEffect(() => () => void removeUnusedFiles([...unsavedUrls]), [unsavedUrls])

  return useMemo(() => {
    async function uploadForLater(file: File): Promise<string> {
      if (!storeId) throw new Error('No store is open.')
      const { publicUrl } = await uploadViaPresignedUrl(file, { scope: 'product-images', ownerId: storeId })
      unsavedUrls.add(publicUrl)
      return publicUrl
    }
    async function uploadPrimaryImage(file: File): Promise<string> {
      // Without a product there is nothing to attach the image to, so it waits for the save.
      // Otherwise it is stored at once and stays out of the set, because closing the editor
      // mustn't delete it.
      if (!productId || !storeId) return uploadForLater(file)
      const { publicUrl } = await upload({
        file,
        storeId,
        productId,
        isPrimary: true,
        position: 0,
        signal: closing,
      })
      markListsOutdated(queryClient, storeId)
      onStored(publicUrl)
      return publicUrl
    }
    // Takes the saved records and spares their images. A URL that isn't in the set, such as an
    // older image, has no effect.
    function keep(savedVariants: readonly { image: string }[]): void {
      for (const { image } of savedVariants) unsavedUrls.delete(image)
    }
    return { uploadForLater, uploadPrimaryImage, keep }
  }, [storeId, productId, onStored, closing, queryClient, upload, unsavedUrls])
}
