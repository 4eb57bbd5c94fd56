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
  const [unsaved] = useState(() => new Set<string>())
  useEffect(() => () => void removeUnusedFiles([...unsaved]), [unsaved])

  return useMemo(() => {
    async function uploadForLater(file: File): Promise<string> {
      if (!storeId) throw new Error('No store is open.')
      const { publicUrl } = await uploadViaPresignedUrl(file, { scope: 'product-images', ownerId: storeId })
      unsaved.add(publicUrl)
      return publicUrl
    }
    async function uploadPrimaryImage(file: File): Promise<string> {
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
    function keep(saved: readonly { image: string }[]): void {
      for (const { image } of saved) unsaved.delete(image)
    }
    return { uploadForLater, uploadPrimaryImage, keep }
  }, [storeId, productId, onStored, closing, queryClient, upload, unsaved])
}
