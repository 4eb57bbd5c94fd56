/*
 * Shows a run's assets as tiles that the merchant switches on or off, with a separate button that
 * opens a preview in a new tab. Assets are identified by their position in the list throughout,
 * since `selected` holds indices. The preview and the media kind are worked out from the first
 * candidate, with the asset's own fields as fallback.
 */
import { ExternalLink } from 'lucide-react'
import type { AiMediaAsset } from '@/services/media/ai-media-jobs'
import { IconButton } from '@/ui/icon-button'
import { PreviewTile } from './media-controls'
import { openMediaPreview } from './open-media-preview'

/**
 * Later candidates are ignored: the first one's preview wins, and the asset's own is used when
 * that is missing.
 */
export const previewOf = (asset: AiMediaAsset) => asset.candidates?.[0]?.preview ?? asset.preview

/**
 * One sign out of three is enough: a media type of video on either level, a video MIME type, or
 * the extension in the preview URL. The extension must end the URL or stand before a query, so
 * `clip.MP4?x=1` counts and `clip.mp4.jpg` does not.
 */
function isVideo(asset: AiMediaAsset): boolean {
  const first = asset.candidates?.[0]
  return (
    [first?.media_type, asset.media_type].includes('video') ||
    (first?.mime_type ?? asset.mime_type ?? '').startsWith('video/') ||
    /\.(mp4|webm|mov)(\?|$)/i.test(previewOf(asset) ?? '')
  )
}

interface Props {
  assets: AiMediaAsset[]
  /** Indices into `assets`, ascending. */
  selected: number[]
  setSelected: (indices: number[]) => void
  /**
   * May return undefined, in which case the tile has no caption and the alt text uses its number,
   * counted from 1.
   */
  nameFor: (productId: string | undefined) => string | undefined
}

export function AiMediaReviewGrid({ assets, selected, setSelected, nameFor }: Props) {
  // Keeps an index when exactly one of "already selected" and "just clicked" holds. With four
  // assets and [0, 2] selected, clicking 1 gives [0, 1, 2] and clicking 2 gives [0]. Walking the
  // asset keys keeps the result ascending, whatever the order of clicks.
  const toggle = (index: number) =>
    setSelected([...assets.keys()].filter((one) => selected.includes(one) !== (one === index)))
  return (
    <ul className="grid grid-cols-2 gap-3 sm:grid-cols-3">
      {[...assets.entries()].map(([index, asset]) => {
        // An asset without a preview, such as a failed one, still takes up a tile so the indices
        // stay aligned, but it is disabled and cannot be toggled.
        const preview = previewOf(asset)
        const name = nameFor(asset.product_id)
        // The new-tab button sits beside the tile, not inside it, so pressing it does not toggle
        // the selection.
        return (
          <li key={index} className="relative">
            <PreviewTile
              picked={selected.includes(index)}
              disabled={!preview}
              title={asset.error}
              className="aspect-square"
              onClick={() => toggle(index)}
            >
              {!preview ? (
                <span className="block p-3 text-ink-soft text-xs">
                  {asset.error ? 'Could not process this item' : 'No preview'}
                </span>
              ) : isVideo(asset) ? (
                <video src={preview} muted preload="metadata" className="size-full object-cover" />
              ) : (
                <img
                  src={preview}
                  alt={name ? `${name} preview` : `AI preview ${index + 1}`}
                  loading="lazy"
                  className="size-full object-cover"
                />
              )}
              {name && (
                <span
                  title={name}
                  className="absolute inset-x-0 bottom-0 truncate bg-ink/70 px-2 py-1 text-left text-white text-xs"
                >
                  {name}
                </span>
              )}
            </PreviewTile>
            {preview && (
              <IconButton
                label="Preview in a new tab"
                icon={<ExternalLink />}
                size="sm"
                variant="secondary"
                className="absolute right-1.5 bottom-8"
                onClick={() => openMediaPreview(preview)}
              />
            )}
          </li>
        )
      })}
    </ul>
  )
}
