/*
 * Shows the store's main logo and lets the user replace or remove it. A chosen file is checked for
 * type and size before it is uploaded, and its local preview stands in for the stored logo while
 * the upload runs. Removal asks first.
 */
import { ImageIcon, Upload, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { IMAGE_TYPES } from '@/foundation/files/image-types'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { toast } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useFileChooser } from '@/ui/use-file-chooser'
import { removeStoreLogo, replaceStoreLogo } from './store-details-service'

/**
 * 5,242,880 bytes. A file of exactly this size still passes, since only a larger one is refused.
 */
const MAX_BYTES = 5 * 1024 * 1024

/**
 * Returns the text to show, or undefined if the file may be uploaded. The type is checked first,
 * so a large file of a wrong type is refused for its type.
 */
function refusalOf(file: File): string | undefined {
  if (!IMAGE_TYPES.includes(file.type)) return 'Please upload a JPEG, PNG, GIF, or WebP image.'
  return file.size > MAX_BYTES ? 'File size must be less than 5MB.' : undefined
}

/**
 * An object URL keeps its file in memory until it is revoked, so each one is released when the
 * file changes or the component unmounts. The state is emptied along with it, so that no image
 * points to a revoked URL. The URL is set in an effect, so the first render with a new file still
 * returns undefined.
 */
function usePreviewUrl(file: File | undefined) {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!file) return
    const objectUrl = URL.createObjectURL(file)
    setUrl(objectUrl)
    return () => {
      setUrl(undefined)
      URL.revokeObjectURL(objectUrl)
    }
  }, [file])
  return url
}

/** The main logo. It is stored at once, apart from the form's save. */
export function StoreLogo({ url }: { url: string | null }) {
  const { confirm, dialog } = useConfirmDialog()
  const upload = useStoreMutation({
    mutationFn: replaceStoreLogo,
    invalidates: [[]],
    successToast: 'Logo uploaded successfully!',
    errorToast: 'Failed to upload logo',
  })
  const remove = useStoreMutation({
    mutationFn: removeStoreLogo,
    invalidates: [[]],
    successToast: 'Logo removed successfully!',
    errorToast: 'Failed to remove logo',
  })
  // A refused file gets a toast and goes no further: no mutation starts and the shown logo stays.
  const { choose, chooser } = useFileChooser<null>(IMAGE_TYPES.join(), (file) => {
    const refusal = refusalOf(file)
    if (refusal) toast({ title: refusal, variant: 'warning' })
    else upload.mutate(file)
  })
  // The preview lasts as long as the upload has a pending file. Then the stored URL shows again:
  // the new one once the store is fetched anew, or the old one if the upload failed.
  const shownUrl = usePreviewUrl(upload.pendingInput) ?? url

  // Takes the URL as an argument because removal needs it to find the stored file. The button is
  // shown only when there is a URL, so null doesn't get here.
  const askToRemove = async (currentUrl: string) => {
    const question = {
      title: 'Remove store logo?',
      confirmLabel: 'Remove',
    }
    if (await confirm({ ...question, tone: 'danger', undo: null })) remove.mutate(currentUrl)
  }

  // The remove button is hidden during an upload, so the logo can't be removed while its
  // replacement is on the way. The button's text goes by the stored `url`, not by the preview.
  return (
    <section aria-label="Store Logo" className="flex items-center gap-4">
      <div
        className={cn(
          'relative grid size-20 shrink-0 place-items-center overflow-hidden rounded-lg border border-line-strong text-ink-faint',
          !shownUrl && 'border-dashed',
        )}
      >
        {shownUrl ? (
          <img src={shownUrl} alt="Store logo" className="absolute size-full object-contain" />
        ) : (
          <ImageIcon aria-hidden="true" />
        )}
        {upload.isPending && (
          <div className="absolute inset-0 grid place-items-center bg-surface/70">
            <Spinner />
          </div>
        )}
      </div>
      <div className="flex flex-col gap-1.5">
        <h3 className="font-medium text-sm">Store Logo</h3>
        <div className="flex gap-1">
          <Button size="sm" icon={<Upload />} busy={upload.isPending} onClick={() => choose(null)}>
            {upload.isPending ? 'Uploading...' : url ? 'Change Logo' : 'Upload Logo'}
          </Button>
          {url && !upload.isPending && (
            <IconButton
              size="sm"
              label="Remove logo"
              icon={<X />}
              className="text-danger-ink"
              busy={remove.isPending}
              onClick={() => askToRemove(url)}
            />
          )}
        </div>
        <p className="text-ink-faint text-xs">JPEG, PNG, GIF or WebP. Max 5MB.</p>
      </div>
      {chooser}
      {dialog}
    </section>
  )
}
