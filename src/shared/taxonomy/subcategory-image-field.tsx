import { useQueryClient } from '@tanstack/react-query'
import { ImagePlus, Trash2 } from 'lucide-react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrentStore } from '@/foundation/store/use-store'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { updateSubcategory } from '@/services/taxonomy/subcategory-service'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { toast } from '@/ui/toast'
import { useFileChooser } from '@/ui/use-file-chooser'

export interface SubcategoryImageFieldProps {
  /** The subcategory whose image it is; null while it is yet to be created. */
  subcategoryId: string | null
  image: string | null
  onChange: (image: string | null) => void
  isUploading: boolean
  onUploadingChange: (isUploading: boolean) => void
  disabled: boolean
}

/** An image that is saved with its subcategory, or at once where there is one already. */
export function SubcategoryImageField({
  subcategoryId,
  image,
  onChange,
  isUploading,
  onUploadingChange,
  disabled,
}: SubcategoryImageFieldProps) {
  const { storeId } = useCurrentStore()
  const queryClient = useQueryClient()

  const save = async (store: string, url: string | null) => {
    if (!subcategoryId) return
    await updateSubcategory(subcategoryId, { image: url }, store)
    void queryClient.invalidateQueries({ queryKey: [store, 'subcategories'] })
  }
  const upload = async (file: File) => {
    if (!storeId) return
    onUploadingChange(true)
    try {
      const { publicUrl } = await uploadViaPresignedUrl(
        file,
        subcategoryId ? { storeId, subcategoryId } : { scope: 'subcategory-media', ownerId: storeId },
      )
      await save(storeId, publicUrl)
      onChange(publicUrl)
      toast({
        title: 'Image uploaded',
        description: subcategoryId
          ? 'Image uploaded successfully'
          : 'Image ready — it will be saved with the subcategory',
      })
    } catch (error) {
      const description = getErrorMessage(error, 'Unable to upload image')
      toast({ title: 'Upload failed', description, variant: 'destructive' })
    }
    onUploadingChange(false)
  }
  const remove = async () => {
    if (!storeId) return
    try {
      await save(storeId, null)
      onChange(null)
      if (subcategoryId) toast({ title: 'Image removed', description: 'Image removed successfully' })
    } catch (error) {
      const description = getErrorMessage(error, 'Unable to remove image')
      toast({ title: 'Error', description, variant: 'destructive' })
    }
  }

  const { choose, chooser } = useFileChooser<void>('image/*', upload)
  return (
    <div className="flex flex-col items-start gap-1.5">
      <p className="font-medium text-ink text-sm">Image</p>
      {image ? (
        <div className="relative">
          <img src={image} alt="Subcategory" className="size-24 rounded-lg border border-line object-cover" />
          <IconButton
            label="Remove image"
            icon={<Trash2 />}
            size="sm"
            variant="secondary"
            disabled={disabled}
            onClick={remove}
            className="-top-2 -right-2 absolute"
          />
        </div>
      ) : (
        <>
          <Button icon={<ImagePlus />} busy={isUploading} disabled={disabled} onClick={() => choose()}>
            {isUploading ? 'Uploading...' : 'Upload Image'}
          </Button>
          <p className="text-ink-faint text-xs">PNG, JPG, GIF, WebP</p>
        </>
      )}
      {chooser}
    </div>
  )
}
