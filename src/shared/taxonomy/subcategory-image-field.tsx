/*
 * Shows either the current picture with a button to remove it, or a button for choosing one,
 * depending on whether `image` is set. It keeps no copy of the picture: a chosen file goes to
 * `onUpload`, a removal to `onRemove`, and the view switches only once the parent passes a new
 * `image`.
 */
import { ImagePlus, Trash2 } from 'lucide-react'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { useFileChooser } from '@/ui/use-file-chooser'

export interface SubcategoryImageFieldProps {
  image: string | null
  /**
   * Affects the upload button alone; the remove button heeds `disabled`.
   */
  isUploading: boolean
  onUpload: (file: File) => void
  onRemove: () => void
  disabled: boolean
}

export function SubcategoryImageField({
  image,
  isUploading,
  onUpload,
  onRemove,
  disabled,
}: SubcategoryImageFieldProps) {
  // `chooser` has to stay in the output for `choose` to work, so it is rendered outside the two
  // branches, with or without a picture.
  const { choose, chooser } = useFileChooser<void>('image/*', onUpload)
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
            onClick={onRemove}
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
