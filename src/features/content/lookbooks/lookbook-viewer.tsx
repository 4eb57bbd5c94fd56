/*
 * Renders one lookbook as a card: a header, the current picture with its product hotspots, a strip
 * of thumbnails and a footer line. The picture index and the loaded products live in useLookbook.
 * The view it returns is handed to the stage and read by the counter, the thumbnails and the
 * footer, so one call to show moves them together.
 */
import { Image } from 'lucide-react'
import { formatCount } from '@/foundation/text/plural'
import { EmptyState } from '@/ui/empty-state'
import { Spinner } from '@/ui/spinner'
import { Picture } from '../picture'
import { HotspotProduct, HotspotStage } from './hotspot-stage'
import type { CmsLookbook } from './lookbooks-service'
import { useLookbook } from './use-lookbook'

/** A lookbook inside a post. */
export function LookbookViewer({ lookbook }: { lookbook: CmsLookbook }) {
  // Called ahead of the empty-list return below, because React needs the same hooks in the same
  // order on each render.
  const view = useLookbook(lookbook)
  const hasSeveral = view.pictures.length > 1
  if (view.pictures.length === 0)
    return <EmptyState icon={<Image />} title="No images in this lookbook" className="rounded-xl bg-canvas" />
  // Thumbnails are keyed by position rather than url, since the same picture may occur twice.
  // Positions count from 0 and labels from 1, so position 0 reads "Thumbnail 1".
  return (
    <div className="isolate overflow-hidden rounded-xl border border-line text-sm">
      <div className="flex items-start gap-2 p-4">
        <Image aria-hidden="true" className="mt-0.5 size-4 shrink-0 text-ink-soft" />
        <div className="min-w-0 flex-1">
          <h3 className="font-semibold">{lookbook.title}</h3>
          {lookbook.description && <p className="text-ink-soft">{lookbook.description}</p>}
        </div>
        {hasSeveral && <span className="text-ink-soft tabular-nums">{view.counter}</span>}
      </div>
      <div className="relative bg-canvas">
        <HotspotStage
          view={view}
          pictureClassName="max-h-[500px]"
          card={({ product_id }) => {
            // Undefined while the products load, or when the hotspot's product is not among them;
            // the card then has no content.
            const product = view.productOf(product_id)
            return product && <HotspotProduct product={product} action="Shop Now" link="Open in new tab" />
          }}
        />
        {view.isLoading && (
          <div className="absolute inset-0 z-30 grid place-items-center bg-surface/50">
            <Spinner />
          </div>
        )}
      </div>
      {hasSeveral && (
        <div className="flex gap-2 overflow-x-auto px-4 pt-4 pb-1">
          {view.pictures.map(({ url, position }) => (
            <button
              key={position}
              type="button"
              aria-label={`Thumbnail ${position + 1}`}
              aria-current={position === view.index}
              onClick={() => view.show(position)}
              className="focus-ring shrink-0 rounded-lg ring-brand-600 aria-[current=true]:ring-2"
            >
              <Picture url={url} alt={`Thumbnail ${position + 1}`} className="size-14 rounded-lg" />
            </button>
          ))}
        </div>
      )}
      <p className="px-4 py-3 text-ink-soft">{`${formatCount(view.hotspots.length, 'product')} in this look • Hover over hotspots to shop`}</p>
    </div>
  )
}
