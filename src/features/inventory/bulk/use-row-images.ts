/*
 * Lets the user choose an image for a product or variant, uploads it and puts its address into the
 * grid. The target goes along with the file through the upload, so the result reaches the right
 * row whatever was edited meanwhile. The caller has to render `chooser` for the file dialog.
 */
import { useQueryClient } from '@tanstack/react-query'
import type { Dispatch } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { uploadErrorToast } from '@/services/media/upload-error-toast'
import { useProductMediaUpload } from '@/shared/use-product-media-upload'
import { useFileChooser } from '@/ui/use-file-chooser'
import type { BulkAction, Change } from './bulk-state'

export interface ImageTarget {
  /**
   * Needed for a variant's picture too, since the reducer finds rows by product.
   */
  productId: string
  /** Without it the picture is the product's own. */
  variantId?: string
}

/** Uploads images from the grid. They are saved immediately, unlike its other changes. */
export function useRowImages(storeId: string, dispatch: Dispatch<BulkAction>) {
  const queryClient = useQueryClient()
  const { upload } = useProductMediaUpload()
  const { mutate, pendingInput } = useAppMutation({
    mutationFn: ({ file, productId, variantId }: ImageTarget & { file: File }) =>
      upload({ file, storeId, ...(variantId ? { variantId } : { productId }), isPrimary: true }),
    onSuccess: ({ publicUrl }, { productId, variantId }) => {
      // The reducer may run this twice, on the row and on its stored copy, so it must depend on
      // nothing but its argument.
      const change: Change = variantId
        ? (now) => ({
            ...now,
            variants: now.variants.map((one) =>
              one.variant_id === variantId ? { ...one, image: publicUrl } : one,
            ),
          })
        : (now) => ({ ...now, primary_media_url: publicUrl })
      // As a 'change', the picture would mark the product as edited and wait for a save.
      dispatch({ type: 'store', productId, change })
      // Refetched by the next list; this grid has its own copy.
      void queryClient.invalidateQueries({ queryKey: [storeId, 'products'], refetchType: 'none' })
    },
    successToast: {
      title: 'Image uploaded',
      description: 'Saved to the product gallery and set as the primary image.',
      variant: 'success',
    },
    errorToast: uploadErrorToast,
  })
  const { choose, chooser } = useFileChooser<ImageTarget>('image/*', (file, target) =>
    mutate({ file, ...target }),
  )
  // The prefix tells the two kinds of id apart: `v:m` for a variant, `p:p` for a product.
  const uploadingKey =
    pendingInput && (pendingInput.variantId ? `v:${pendingInput.variantId}` : `p:${pendingInput.productId}`)
  return { uploadingKey, onPickImage: choose, chooser }
}
