/*
 * Lets the user place, move, relabel and remove the product markers of one picture in a dialog.
 * All edits go to a local draft, which reaches the parent only through Save. A click on the
 * picture or on a marker's change button sets what is being picked, which opens the product
 * picker; the picked product then either adds a hotspot or changes an existing one. Positions are
 * per cent of the picture, so they hold at any display size.
 */
import { Plus, Replace, Trash2 } from 'lucide-react'
import { type MouseEvent, useRef, useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { DraftDialog } from '@/ui/draft-dialog'
import { IconButton } from '@/ui/icon-button'
import type { PickerProduct } from '../catalogue-service'
import { ProductPickerModal } from '../product-picker-modal'
import { type Point, pointOn, positionAt } from './hotspot-geometry'
import type { LookbookHotspot } from './lookbooks-service'

interface HotspotEditorProps {
  imageUrl: string
  /**
   * Read once as the starting draft; a later change of this prop does not replace edits in
   * progress.
   */
  hotspots: LookbookHotspot[]
  /**
   * Gets the full list, not just the changed hotspots.
   */
  onSave: (hotspots: LookbookHotspot[]) => void
  onClose: () => void
}

/**
 * In per cent, like every hotspot position. Used for a key press, and when the picture element is
 * not there to be measured.
 */
const CENTRE = { x: 50, y: 50 }

export function HotspotEditor({ imageUrl, hotspots: stored, onSave, onClose }: HotspotEditorProps) {
  const picture = useRef<HTMLImageElement>(null)
  // Each edit must build a new array, because the dialog tells unsaved work by comparing this
  // array's identity with the stored one. A change made in place would go unnoticed.
  const [hotspots, setHotspots] = useState(stored)
  // What the picked product is for: a new hotspot at a point, or the hotspot at an index.
  const [picking, setPicking] = useState<Point | number | null>(null)

  // Measures the picture at each event, so scrolling or resizing between events does no harm. Both
  // the rectangle and the pointer are in viewport coordinates. On a picture 400 wide whose left
  // edge is at 100, a pointer at 200 gives x = 25.
  const pointOf = (event: MouseEvent) =>
    picture.current ? pointOn(picture.current.getBoundingClientRect(), event) : CENTRE
  // Works from the latest state rather than the rendered one, since several pointer moves may
  // arrive before the next render.
  const change = (index: number, changes: Partial<LookbookHotspot>) =>
    setHotspots((now) => now.map((hotspot, at) => (at === index ? { ...hotspot, ...changes } : hotspot)))
  // Takes only the first product, as the picker runs with multiple off. An empty selection changes
  // nothing.
  const assign = ([product]: PickerProduct[]) => {
    if (!product || picking === null) return
    const target = { product_id: product.id, label: product.product_name }
    // Tested by type and not by truth, because index 0 is a valid target. An existing hotspot
    // keeps its position and only changes product and label. A new one takes its point from
    // `picking` and goes to the end, so the indexes used as keys for the other markers stay the
    // same.
    if (typeof picking === 'number') change(picking, target)
    else setHotspots([...hotspots, { ...picking, ...target }])
  }
  const save = () => {
    onSave(hotspots)
    onClose()
  }

  return (
    <DraftDialog
      size="full"
      title="Edit Hotspots"
      description={`Click on the image to add a product hotspot. ${formatCount(hotspots.length, 'hotspot')} placed.`}
      onClose={onClose}
      unsaved={hotspots !== stored}
      bodyClassName="flex items-center justify-center overflow-x-hidden bg-canvas pt-5"
      footer={
        <>
          <p className="mr-auto flex gap-4 text-ink-soft text-xs max-sm:w-full">
            <span>+ Click to add</span>
            <span>Drag to move</span>
            <span>Hover to delete</span>
          </p>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" onClick={save}>
            Save Hotspots
          </Button>
        </>
      }
    >
      <div className="relative select-none">
        {/* A key press has no point, and adds at the centre. */}
        <button
          type="button"
          className="focus-ring block cursor-crosshair"
          onClick={(event) => setPicking(event.detail === 0 ? CENTRE : pointOf(event))}
        >
          <img ref={picture} src={imageUrl} alt="Lookbook" draggable={false} className="max-h-[70dvh]" />
        </button>
        {hotspots.map((hotspot, index) => (
          <div
            // biome-ignore lint/suspicious/noArrayIndexKey: a marker must stay mounted while its position changes.
            key={index}
            className="group -translate-1/2 absolute focus-within:z-10 hover:z-10"
            style={positionAt(hotspot)}
          >
            <button
              type="button"
              aria-label={hotspot.label || 'Product'}
              className="focus-ring grid size-11 cursor-move touch-none place-items-center rounded-full"
              onPointerDown={({ currentTarget, pointerId }) => {
                // Capture keeps the moves coming to this marker when the pointer runs ahead of it.
                // It also serves as the drag flag: the move handler ignores a pointer that is not
                // captured, so mere hovering moves nothing.
                currentTarget.setPointerCapture(pointerId)
                // Some browsers do not focus a button on a press. The marker's card shows on focus
                // within the group, so without this a touch might not reveal its buttons.
                currentTarget.focus()
              }}
              onPointerMove={(event) =>
                event.currentTarget.hasPointerCapture(event.pointerId) && change(index, pointOf(event))
              }
            >
              <span className="size-6 rounded-full border-[7px] border-white bg-brand-600 shadow-pop" />
            </button>
            <div
              className="absolute top-full hidden items-center gap-1 rounded-lg bg-surface py-1 pr-1 pl-3 text-sm shadow-pop group-focus-within:flex group-hover:flex"
              // Slides with the marker, so that it stays over the picture.
              style={{ left: `${hotspot.x}%`, translate: `-${hotspot.x}%` }}
            >
              <span className="max-w-36 truncate">{hotspot.label || 'Product'}</span>
              <IconButton
                label="Change product"
                icon={<Replace />}
                size="sm"
                onClick={() => setPicking(index)}
              />
              <IconButton
                label="Remove hotspot"
                icon={<Trash2 />}
                size="sm"
                onClick={() => setHotspots(hotspots.filter((_, at) => at !== index))}
              />
            </div>
          </div>
        ))}
        {picking !== null && typeof picking === 'object' && (
          <Plus
            aria-hidden="true"
            style={positionAt(picking)}
            className="-translate-1/2 absolute size-7 rounded-full border-2 border-brand-600 border-dashed bg-surface p-1 text-brand-600"
          />
        )}
      </div>
      {picking !== null && (
        <ProductPickerModal multiple={false} onSelect={assign} onClose={() => setPicking(null)} />
      )}
    </DraftDialog>
  )
}
