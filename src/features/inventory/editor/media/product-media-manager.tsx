/*
 * Shows one gallery and wires its controls to the actions of `useProductGallery`, which holds the
 * list and saves each change. Files go from the dropzone to the hook's upload, and tiles call back
 * with an item's id to delete it, make it primary or change its alt text. The AI dialog adds media
 * by its own route, so its approval triggers a reload that brings the new items in. The only state
 * kept here is whether that dialog is open; deletion passes through a confirmation first.
 */
import { ImageIcon, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { AiMediaModal } from '@/shared/ai-media/ai-media-modal'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Progress } from '@/ui/progress'
import { Spinner } from '@/ui/spinner'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { MediaDropzone } from './media-dropzone'
import { ProductMediaTile } from './product-media-tile'
import { type GalleryOwner, useProductGallery } from './use-product-gallery'

/**
 * `storeId` is taken out of the gallery's owner and declared again as optional, because it can be
 * filled in from the open store here, while the hook requires it.
 */
export interface ProductMediaManagerProps extends Omit<GalleryOwner, 'storeId'> {
  /** Defaults to the open store. */
  storeId?: string
  /**
   * Hides the AI button and the dropzone here, and in each tile the delete and primary buttons and
   * the alt text editor. Opening an item in a new tab stays possible.
   */
  readOnly?: boolean
  /** Determines the styles that the AI media dialog offers. */
  categoryName?: string
}

/** The gallery of one product, or of one of its variants. */
export function ProductMediaManager({ readOnly = false, categoryName, ...owner }: ProductMediaManagerProps) {
  const { storeId: openStore } = useCurrentStore()
  // A store passed in wins over the open one. With neither, the fallback keeps the gallery's query
  // from running, the dropzone disabled and the AI dialog closed.
  const storeId = owner.storeId ?? openStore ?? ''
  // `storeId` must come after the spread, or an owner without a store would overwrite the resolved
  // one with undefined.
  const gallery = useProductGallery({ ...owner, storeId })
  const { items, uploads } = gallery
  const [isGenerating, setIsGenerating] = useState(false)
  const { confirmDelete, dialog } = useConfirmDialog()
  // Tiles call this instead of `gallery.remove`, so nothing is deleted until the dialog resolves
  // with a yes. The dialog itself is rendered at the end of the section.
  const askToDelete = async (id: string) => {
    const effect = 'It disappears from the product at once, before you save.'
    if (await confirmDelete('this file', { effect, permanent: true })) await gallery.remove(id)
  }
  // Tests the variant first, as the hook does, so that the heading names the gallery that is
  // really loaded when both ids are given.
  const [title, subtitle] = owner.variantId
    ? [
        'Variant Media',
        'Images & videos of this variant. Its first picture also stands for other sizes of its colour that have none.',
      ]
    : [
        'Product Media',
        'Base gallery shared across all variants. First uploaded image becomes the primary thumbnail.',
      ]
  // The order of the checks matters: `items` is an empty list during loading and after a failed
  // load, so testing its length first would claim that there is no media. The dropzone is off
  // while loading for a similar reason: an upload takes its position and its primary flag from
  // `items`. It is also off during an upload, which keeps two batches from overlapping. The AI
  // dialog gets only the images as sources, with an empty alt text turned into no label.
  return (
    <section aria-label={title} className="flex min-w-0 flex-col gap-4">
      <header className="flex items-start gap-2.5">
        <ImageIcon aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-ink-faint" />
        <div className="min-w-0 flex-1">
          <h4 className="font-semibold text-ink text-sm">{title}</h4>
          <p className="text-ink-soft text-sm">{subtitle}</p>
        </div>
        {!readOnly && gallery.hasOwner && (
          <Button
            size="sm"
            icon={<Sparkles />}
            title="Generate or clean up media with AI"
            onClick={() => setIsGenerating(true)}
          >
            <span className="max-sm:sr-only">Generate / Edit</span>
          </Button>
        )}
        <Badge>{formatCount(items.length, 'item')}</Badge>
      </header>
      {uploads.isUploading && (
        <div
          role="status"
          className="flex flex-col gap-2 rounded-lg border border-line bg-canvas p-3 text-sm"
        >
          <span className="flex items-center gap-2">
            <Spinner />
            {`Uploading… ${uploads.progress}%`}
          </span>
          <Progress value={uploads.progress} label="Upload" />
        </div>
      )}
      {uploads.error && <Notice tone="danger">{uploads.error}</Notice>}
      {!readOnly && (
        <MediaDropzone
          onFiles={gallery.upload}
          disabled={uploads.isUploading || gallery.isLoading || !storeId || !gallery.hasOwner}
        />
      )}
      {gallery.isLoading ? (
        <p className="flex items-center justify-center gap-2 py-8 text-ink-soft text-sm">
          <Spinner />
          Loading media…
        </p>
      ) : gallery.isError ? (
        <Notice
          tone="danger"
          action={
            <Button size="sm" onClick={() => gallery.refetch()}>
              Try again
            </Button>
          }
        >
          The media could not be loaded.
        </Notice>
      ) : items.length === 0 ? (
        <div className="flex flex-col items-center gap-1 py-6 text-center text-sm">
          <ImageIcon aria-hidden="true" className="size-6 text-ink-faint" />
          <p className="font-medium text-ink">No media yet.</p>
          {!readOnly && <p className="text-ink-soft">Upload images or videos using the zone above.</p>}
        </div>
      ) : (
        <ul className="grid grid-cols-2 gap-4 sm:grid-cols-3 lg:grid-cols-4">
          {items.map((item) => (
            <ProductMediaTile
              key={item.id}
              item={item}
              readOnly={readOnly}
              onDelete={askToDelete}
              onSetPrimary={gallery.setPrimary}
              onAltTextChange={gallery.describe}
            />
          ))}
        </ul>
      )}
      {dialog}
      {isGenerating && storeId && (
        <AiMediaModal
          storeId={storeId}
          target={gallery.owner}
          sourceImages={items
            .filter(({ media_type }) => media_type === 'image')
            .map(({ url, alt_text }) => ({ url, label: alt_text || undefined }))}
          categoryName={categoryName}
          onApproved={gallery.reload}
          onClose={() => setIsGenerating(false)}
        />
      )}
    </section>
  )
}
