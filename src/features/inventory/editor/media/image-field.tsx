/*
 * Edits an image that is either a typed URL or an uploaded file, with a preview and a button to
 * remove it. The parent holds the value, and every edit, removal or finished upload hands it a new
 * URL and flag together. A chosen file goes through the upload mutation, which is also registered
 * as running work of the surrounding editor.
 */
import { Upload, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { IMAGE_ACCEPT } from '@/foundation/files/image-types'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { useFileChooser } from '@/ui/use-file-chooser'
import { useRunningWork } from '../use-before-save'
import type { ImageValue } from './image-address'

export interface ImageFieldProps {
  label: string
  image: ImageValue
  onChange: (image: ImageValue) => void
  /** Uploads the file and returns its URL. */
  upload: (file: File) => Promise<string>
  /** The image's alternative text. */
  alt: string
  error?: string
  hint: string
  uploadLabel?: string
  changeLabel?: string
  /** Shown after an upload. */
  onUploaded?: () => void
  /** A button beside the URL that opens an image search. */
  search?: ReactNode
  /**
   * Adds a line telling whether the image is an upload or an external URL, while there is one.
   */
  showsSource?: boolean
}

/** An image field: a URL or an upload. */
export function ImageField({
  label,
  image: { url, isUploaded },
  onChange,
  upload,
  alt,
  error,
  hint,
  uploadLabel = 'Upload Image',
  changeLabel = 'Change Image',
  onUploaded,
  search,
  showsSource = false,
}: ImageFieldProps) {
  const trackWork = useRunningWork()
  // An empty URL means no image, whatever the flag says. With a file the URL input gives way to a
  // note; with a typed URL the upload button is disabled until the URL is removed.
  const isFile = url !== '' && isUploaded

  const { mutateAsync: store, isPending: isUploading } = useAppMutation({
    // Not in `onSuccess`, which sees the latest props: the field may show another variant by then.
    mutationFn: async (file: File) => {
      // Reached only once the upload has succeeded; if it fails, the previous image stays and the
      // error toast appears.
      onChange({ url: await upload(file), isUploaded: true })
      onUploaded?.()
    },
    errorToast: (error) => ({
      title: 'Image upload failed',
      description: getErrorMessage(error, 'Unable to upload image'),
    }),
  })
  // The mutation's promise rejects when an upload fails. Wrapped in allSettled it always fulfils,
  // so the tracked work just ends and the toast alone reports the failure.
  const { choose, chooser } = useFileChooser<void>(
    IMAGE_ACCEPT,
    (file) => void trackWork(Promise.allSettled([store(file)])),
  )

  // With no image, the input is empty and the button reads "Upload Image"; after an upload, the
  // note appears and it reads "Change Image", unless other labels are passed.
  return (
    <div className="flex gap-4 max-sm:flex-col sm:items-start">
      {url && (
        <div className="relative mt-1.5 shrink-0 self-start">
          <img src={url} alt={alt} className="size-20 rounded-lg border border-line bg-canvas object-cover" />
          <IconButton
            label="Remove image"
            icon={<X />}
            size="sm"
            variant="secondary"
            onClick={() => onChange({ url: '', isUploaded: false })}
            className="-top-2 -right-2 absolute rounded-full pointer-coarse:-right-7"
          />
        </div>
      )}
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <Field label={label} error={error} hint={hint}>
          {isFile ? (
            <p className="text-ink-soft text-sm">
              Uploaded image is in use. Remove it to switch back to a manual URL.
            </p>
          ) : (
            <div className="flex gap-2">
              <Input
                type="url"
                value={url}
                placeholder="https://example.com/image.jpg"
                onValueChange={(text) => onChange({ url: text, isUploaded: false })}
              />
              {search}
            </div>
          )}
        </Field>
        <div className="flex flex-wrap items-center gap-3">
          <Button
            size="sm"
            icon={<Upload />}
            busy={isUploading}
            disabled={url !== '' && !isUploaded}
            onClick={() => choose()}
          >
            {isUploading ? 'Uploading...' : isFile ? changeLabel : uploadLabel}
          </Button>
          {showsSource && url && (
            <span className="text-ink-faint text-xs">
              {`Using ${isUploaded ? 'uploaded image' : 'external URL'}`}
            </span>
          )}
        </div>
        {chooser}
      </div>
    </div>
  )
}
