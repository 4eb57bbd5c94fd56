import { useQueryClient } from '@tanstack/react-query'
import { type Dispatch, useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useProductMediaUpload } from '@/shared/use-product-media-upload'
import { useFileChooser } from '@/ui/use-file-chooser'
import { useNotify } from '@/ui/use-notify'
import type { BulkAction, Change } from './bulk-state'

export interface ImageTarget {
  productId: string
  /** Without it the picture is the product's own. */
  variantId?: string
}

/** Uploads images from the grid. They are saved immediately, unlike its other changes. */
export function useRowImages(storeId: string, dispatch: Dispatch<BulkAction>) {
  const queryClient = useQueryClient()
  const { notifyError, notifySuccess } = useNotify()
  const { upload } = useProductMediaUpload()
  const [uploadingKey, setUploadingKey] = useState<string | null>(null)

  const uploadRowImage = async (file: File, { productId, variantId }: ImageTarget) => {
    setUploadingKey(variantId ? `v:${variantId}` : `p:${productId}`)
    try {
      const target = variantId ? { variantId } : { productId }
      const { publicUrl } = await upload({ file, storeId, ...target, isPrimary: true })
      const change: Change = variantId
        ? (now) => ({
            ...now,
            variants: now.variants.map((one) =>
              one.variant_id === variantId ? { ...one, image: publicUrl } : one,
            ),
          })
        : (now) => ({ ...now, primary_media_url: publicUrl })
      dispatch({ type: 'store', productId, change })
      // Refetched by the next list; this grid has its own copy.
      void queryClient.invalidateQueries({ queryKey: [storeId, 'products'], refetchType: 'none' })
      notifySuccess('Image uploaded', 'Saved to the product gallery and set as the primary image.')
    } catch (error) {
      notifyError('Upload failed', getErrorMessage(error, 'Unable to upload image'))
    }
    setUploadingKey(null)
  }
  const { choose, chooser } = useFileChooser<ImageTarget>('image/*', uploadRowImage)
  return { uploadingKey, onPickImage: choose, chooser }
}
