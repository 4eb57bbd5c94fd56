/*
 * Draws one lookbook picture with its markers, each of which opens a card in a popover. The stage
 * takes the current picture, its hotspots and the paging from `view`, and asks the caller's `card`
 * function for what each marker shows. HotspotProduct is a ready-made body for such a card. Each
 * marker keeps its own open state, and paging remounts the picture with its markers through the
 * key, so no open card is carried over to the next picture.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { Popover } from 'radix-ui'
import { type ReactNode, useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { ProductPicture } from '@/shared/products/product-picture'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import type { LinkedProduct } from '../catalogue-service'
import { cardPlacement, positionAt } from './hotspot-geometry'
import type { LookbookHotspot } from './lookbooks-service'
import type { LookbookView } from './use-lookbook'

/**
 * With these values the opened page gets neither a handle on this window nor a referrer.
 */
const NEW_TAB = { target: '_blank', rel: 'noopener noreferrer' }

export function HotspotProduct({
  product,
  action,
  link,
}: {
  /**
   * Both links of the card lead to this product's url.
   */
  product: LinkedProduct
  /**
   * Text of the button-like link.
   */
  action: string
  /**
   * Only the text shown for the second link, not its target.
   */
  link: string
}) {
  const { formatPrice } = useCurrency()
  return (
    <div className="flex w-48 flex-col gap-2">
      <div className="flex items-center gap-2">
        <ProductPicture url={product.image_url} className="w-12" />
        <div className="min-w-0">
          <p className="line-clamp-2 font-medium">{product.product_name}</p>
          <p className="text-ink-soft tabular-nums">{formatPrice(product.price)}</p>
        </div>
      </div>
      <a href={product.url} {...NEW_TAB} className={buttonStyles({ size: 'sm', variant: 'primary' })}>
        {action}
      </a>
      <a
        href={product.url}
        {...NEW_TAB}
        className="focus-ring break-all text-center text-ink-soft text-xs underline"
      >
        {link}
      </a>
    </div>
  )
}

/** Opens its card under the mouse, and on a tap or Enter. */
function Hotspot({ hotspot, children }: { hotspot: LookbookHotspot; children: ReactNode }) {
  // Remembers how the card was opened, since the two ways behave differently. Under 'hover' a
  // click on the marker is cancelled, otherwise the popover's own toggle would close the card that
  // the mouse has just opened. Touch skips the hover handlers, so a tap goes through the toggle
  // and gives 'press'. A leaving mouse closes the card in either case. The card sits in a portal
  // but is still a React child of this element, so moving the mouse onto it does not count as
  // leaving.
  const [openedBy, setOpenedBy] = useState<'hover' | 'press' | null>(null)
  return (
    <div
      className="-translate-1/2 absolute"
      style={positionAt(hotspot)}
      onPointerEnter={({ pointerType }) => pointerType === 'mouse' && setOpenedBy('hover')}
      onPointerLeave={({ pointerType }) => pointerType === 'mouse' && setOpenedBy(null)}
    >
      <Popover.Root open={openedBy !== null} onOpenChange={(open) => setOpenedBy(open ? 'press' : null)}>
        <Popover.Trigger
          aria-label={hotspot.label || 'Product'}
          onClick={(event) => openedBy === 'hover' && event.preventDefault()}
          className="focus-ring relative grid size-11 place-items-center rounded-full *:col-start-1 *:row-start-1"
        >
          {!openedBy && <span className="size-6 rounded-full bg-white/60 motion-safe:animate-ping" />}
          <span
            className={cn(
              'relative size-6 rounded-full border-[7px] border-white bg-brand-600 shadow-pop transition',
              openedBy && 'scale-125 ring-2 ring-brand-600',
            )}
          />
        </Popover.Trigger>
        {children && (
          <Popover.Portal>
            <Popover.Content
              {...cardPlacement(hotspot)}
              aria-label={hotspot.label || 'Product'}
              collisionPadding={8}
              onOpenAutoFocus={(event) => {
                // The popover itself would skip the card's links.
                event.preventDefault()
                // A press moves the focus to the card's first link, for keyboard use. Opening by
                // hover must leave the focus where it is, or passing the mouse over a marker would
                // take it away from the user's place.
                if (openedBy === 'press' && event.target instanceof Element)
                  event.target.querySelector('a')?.focus()
              }}
              className="z-50 rounded-xl bg-surface p-3 text-ink text-sm shadow-pop outline-none motion-safe:animate-appear"
            >
              {children}
            </Popover.Content>
          </Popover.Portal>
        )}
      </Popover.Root>
    </div>
  )
}

interface HotspotStageProps {
  /**
   * Supplies both the current picture and the paging. The arrows call `show` with index - 1 and
   * index + 1 without checking the ends, so on the first picture it receives -1.
   */
  view: LookbookView
  /**
   * Sizes the image itself. The wrapper shrinks to the image, so the markers' percentages refer to
   * the picture and not to the whole stage.
   */
  pictureClassName: string
  /**
   * Called for each hotspot on every render. An empty result leaves the marker without a popover.
   */
  card: (hotspot: LookbookHotspot) => ReactNode
}

/** The current picture with its hotspots and the paging arrows. It is never cropped: that would displace the hotspots. */
export function HotspotStage({ view, pictureClassName, card }: HotspotStageProps) {
  // Shared by both arrows, which differ only in the side they stick to. They show only when there
  // is more than one picture.
  const arrow = 'absolute inset-y-0 my-auto rounded-full'
  return (
    <div className="relative flex w-full justify-center">
      {view.pictures.length > 1 && (
        <>
          <IconButton
            label="Previous image"
            icon={<ChevronLeft />}
            variant="secondary"
            className={cn(arrow, 'left-2 z-10')}
            onClick={() => view.show(view.index - 1)}
          />
          <IconButton
            label="Next image"
            icon={<ChevronRight />}
            variant="secondary"
            className={cn(arrow, 'right-2 z-10')}
            onClick={() => view.show(view.index + 1)}
          />
        </>
      )}
      <div key={view.index} className="relative [&>div]:z-20">
        <img src={view.url} alt={view.alt} className={pictureClassName} />
        {view.hotspots.map((hotspot) => (
          <Hotspot key={`${hotspot.product_id} ${hotspot.x} ${hotspot.y}`} hotspot={hotspot}>
            {card(hotspot)}
          </Hotspot>
        ))}
      </div>
    </div>
  )
}
