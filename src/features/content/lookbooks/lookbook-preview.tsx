/*
 * Shows a lookbook in a drawer with working hotspots, as a preview. One `view` drives the stage,
 * the dots, the product count and the counter, so paging by arrow or by dot moves them all
 * together. The products are looked up for each marker when its card is drawn. A lookbook without
 * pictures gets a short text in place of the stage.
 */
import { Image, ShoppingBag } from 'lucide-react'
import { formatCount } from '@/foundation/text/plural'
import { cn } from '@/ui/cn'
import { Drawer } from '@/ui/drawer'
import { Spinner } from '@/ui/spinner'
import { HotspotProduct, HotspotStage } from './hotspot-stage'
import type { CmsLookbook, LookbookHotspot } from './lookbooks-service'
import { useLookbook } from './use-lookbook'

export function LookbookPreview({ lookbook, onClose }: { lookbook: CmsLookbook; onClose: () => void }) {
  // Keep a single call for the whole drawer: the index of the current picture lives in this view,
  // and a second one would page on its own. Positions count from 0, so the dot at position 0 is
  // labelled 'Image 1'.
  const view = useLookbook(lookbook)
  // Every branch returns something to show, so each marker opens a card; the stage would leave out
  // the popover for an empty result.
  const card = ({ product_id, label }: LookbookHotspot) => {
    // Has to come before the lookup, or a product still on its way would be reported as
    // unavailable.
    if (view.isLoading)
      return (
        <span className="flex items-center gap-2">
          <Spinner />
          Loading...
        </span>
      )
    const product = view.productOf(product_id)
    // Without a product the stored label stands in, and the fixed text follows if the label is
    // empty. The card's second link shows the full address as its text.
    return product ? (
      <HotspotProduct product={product} action="View Product" link={product.url} />
    ) : (
      label || 'Product unavailable'
    )
  }
  return (
    <Drawer
      size="lg"
      onClose={onClose}
      title={
        <>
          <span className="mr-2 rounded-full bg-white/15 px-2 py-0.5 font-medium text-xs">Preview Mode</span>{' '}
          {lookbook.title}
        </>
      }
      description={lookbook.description}
      className="bg-ink text-white [&>header_*]:text-white!"
      bodyClassName="flex flex-col gap-3 text-sm"
    >
      <div className="flex min-h-[400px] flex-1 flex-col items-center justify-center gap-2">
        {view.pictures.length > 0 ? (
          <HotspotStage view={view} pictureClassName="max-h-[70dvh] rounded-lg" card={card} />
        ) : (
          <>
            <Image aria-hidden="true" />
            No images in this lookbook
          </>
        )}
      </div>
      {view.pictures.length > 1 && (
        <div className="flex flex-wrap justify-center">
          {view.pictures.map(({ position }) => (
            <button
              key={position}
              type="button"
              aria-label={`Image ${position + 1}`}
              aria-current={position === view.index}
              onClick={() => view.show(position)}
              className="focus-ring tap grid place-items-center rounded-full p-2"
            >
              <span
                className={cn(
                  'h-2 rounded-full',
                  position === view.index ? 'w-6 bg-white' : 'w-2 bg-white/40',
                )}
              />
            </button>
          ))}
        </div>
      )}
      <div className="flex items-center gap-2 tabular-nums">
        {view.hotspots.length > 0 && (
          <>
            <ShoppingBag aria-hidden="true" className="size-4" />
            <span>{`${formatCount(view.hotspots.length, 'product')} in this image`}</span>
          </>
        )}
        {view.pictures.length > 0 && <span className="ml-auto">{view.counter}</span>}
      </div>
    </Drawer>
  )
}
