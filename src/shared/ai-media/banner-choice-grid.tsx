/*
 * Draws the banner results for one slot as tiles, of which one can be chosen. The choice is
 * reported as a position in the full `assets` list, so grids for different slots can share one
 * list.
 */
import type { AiMediaAsset, BannerSlot } from '@/services/media/ai-media-jobs'
import { Block, PreviewTile } from './media-controls'

export const BANNER_CAPTIONS = { desktop: 'Desktop banner', mobile: 'Mobile banner' }

interface Props {
  slot: BannerSlot
  ratio: string
  assets: AiMediaAsset[]
  /**
   * An index into `assets`, not into the tiles shown; undefined leaves every tile unpicked.
   */
  chosen: number | undefined
  onChoose: (index: number) => void
}

/** The results of one size, or all of them when it has none. */
export function BannerChoiceGrid({ slot, ratio, assets, chosen, onChoose }: Props) {
  // Pairs each asset with its index before filtering. For slots desktop, mobile, desktop, the
  // mobile grid shows one tile and reports 1, not 0.
  const all = [...assets.entries()]
  const own = all.filter(([, asset]) => asset.slot === slot)
  return (
    <Block label={BANNER_CAPTIONS[slot]}>
      <div
        className={slot === 'desktop' ? 'grid gap-3 sm:grid-cols-2' : 'grid grid-cols-2 gap-3 sm:grid-cols-4'}
      >
        {(own.length ? own : all).map(([index, { preview }]) => (
          <PreviewTile key={index} picked={index === chosen} onClick={() => onChoose(index)}>
            <img
              src={preview}
              alt={`${BANNER_CAPTIONS[slot]} preview ${index + 1}`}
              loading="lazy"
              className="w-full object-cover"
              style={{ aspectRatio: ratio.replace(':', '/') }}
            />
          </PreviewTile>
        ))}
      </div>
    </Block>
  )
}
