/*
 * Offers a drop area for product media that takes several files at once and hands them to the
 * caller unchecked for size. The formats in the hint are plain text, so a change of the accepted
 * types must be repeated there.
 */
import { MEDIA_ACCEPT_TYPES, MEDIA_MAX_FILE_MB } from '@/services/products/product-media'
import { FileDrop } from '@/ui/file-drop'

export interface MediaDropzoneProps {
  onFiles: (files: File[]) => void
  disabled: boolean
}

export function MediaDropzone({ onFiles, disabled }: MediaDropzoneProps) {
  return (
    <FileDrop
      multiple
      takesAnyDrop
      label="Drop files or click to browse"
      dropLabel="Drop to upload"
      hint={`Images (JPEG, PNG, WebP, GIF) · Videos (MP4, WebM, MOV) · Max ${MEDIA_MAX_FILE_MB} MB per file`}
      accept={MEDIA_ACCEPT_TYPES}
      onFiles={onFiles}
      disabled={disabled}
    />
  )
}
