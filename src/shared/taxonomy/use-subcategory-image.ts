/*
 * Uploads or removes a subcategory's picture through two store mutations that share one rule: with
 * a `subcategoryId` the backend record is written first and `onChange` follows, without one
 * `onChange` alone carries the result to the caller.
 */
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { uploadErrorToast } from '@/services/media/upload-error-toast'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { updateSubcategory } from '@/services/taxonomy/subcategory-service'

/** An existing subcategory's image is saved at once; a new one's is only uploaded, and saved with the form. */
export function useSubcategoryImage(
  subcategoryId: string | undefined,
  onChange: (image: string | null) => void,
) {
  // Without an id no stored subcategory changes, so there is nothing cached to refresh.
  const invalidates = subcategoryId ? [['subcategories']] : []

  const upload = useStoreMutation({
    mutationFn: async (storeId, file: File) => {
      const { publicUrl } = await uploadViaPresignedUrl(
        file,
        subcategoryId ? { storeId, subcategoryId } : { scope: 'subcategory-media', ownerId: storeId },
      )
      // Comes after the upload because the record needs its public URL. If this fails, the whole
      // mutation fails, and `onChange` never receives a URL that the record doesn't hold.
      if (subcategoryId) await updateSubcategory(subcategoryId, { image: publicUrl }, storeId)
      return publicUrl
    },
    invalidates,
    onSuccess: onChange,
    successToast: {
      title: 'Image uploaded',
      description: subcategoryId
        ? 'Image uploaded successfully'
        : 'Image ready — it will be saved with the subcategory',
    },
    errorToast: uploadErrorToast,
  })

  const remove = useStoreMutation({
    mutationFn: async (storeId) => {
      // For a new subcategory this does nothing and succeeds, so that `onSuccess` still clears the
      // caller's picture; the success toast is then left out.
      if (subcategoryId) await updateSubcategory(subcategoryId, { image: null }, storeId)
    },
    invalidates,
    onSuccess: () => onChange(null),
    successToast: subcategoryId !== undefined && {
      title: 'Image removed',
      description: 'Image removed successfully',
    },
    errorToast: (error) => ({
      title: 'Error',
      description: getErrorMessage(error, 'Unable to remove image'),
    }),
  })

  return {
    isUploading: upload.isPending,
    onUpload: (file: File) => upload.mutate(file),
    onRemove: () => remove.mutate(),
  }
}
