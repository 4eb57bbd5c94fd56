/*
 * Offers three AI tools in a dialog and works out from the inventory rows which products they
 * could apply to. The menu keeps no state: its props decide which buttons are enabled, and a click
 * only passes the tool's key to onPick, so closing the dialog is left to the caller. The two
 * helpers below take rows in which a product may occur more than once, and group them by
 * product_id. Both count a non-empty primary_media_url or image as a picture.
 */
import { ChevronRight, ImagePlus, Images, Sparkles, Type } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatCount } from '@/foundation/text/plural'
import type { InventoryItem } from '@/services/products/product-records'
import type { AiMediaBulkCandidate } from '@/shared/ai-media/media-choices'
import { Dialog } from '@/ui/dialog'

export type AiTool = 'enhance' | 'cleanup' | 'generate-missing'

export interface AiToolsMenuProps {
  /** Products without any picture. */
  missingImageCount: number
  /**
   * While false, the background clean-up is disabled and a note under it says why.
   */
  hasImagedProducts: boolean
  onClose: () => void
  /**
   * Picking a tool doesn't call onClose as well, so the caller decides what happens to the menu.
   */
  onPick: (tool: AiTool) => void
}

interface AiToolsMenuItemProps {
  icon: ReactNode
  title: string
  description: string
  /**
   * A small line under the description; undefined or an empty string leaves it out.
   */
  meta?: string
  disabled?: boolean
  onClick: () => void
}

function AiToolsMenuItem({ icon, title, description, meta, disabled, onClick }: AiToolsMenuItemProps) {
  return (
    <button
      type="button"
      disabled={disabled}
      onClick={onClick}
      className="focus-ring flex w-full items-center gap-3 rounded-xl border border-line p-3 text-left text-sm enabled:hover:bg-canvas disabled:cursor-not-allowed disabled:opacity-50"
    >
      <span
        aria-hidden="true"
        className="grid size-9 shrink-0 place-items-center rounded-lg bg-brand-50 text-brand-700 [&_svg]:size-4"
      >
        {icon}
      </span>
      <span className="min-w-0 flex-1">
        <span className="block font-medium text-ink">{title}</span>
        <span className="block text-pretty text-ink-soft">{description}</span>
        {meta && <span className="mt-0.5 block text-ink-faint text-xs">{meta}</span>}
      </span>
      <ChevronRight aria-hidden="true" className="size-4 shrink-0 text-ink-faint" />
    </button>
  )
}

/** The menu of AI tools for the catalogue. */
export function AiToolsMenu({ missingImageCount, hasImagedProducts, onClose, onPick }: AiToolsMenuProps) {
  return (
    <Dialog
      title="Enhance with AI"
      icon={<Sparkles aria-hidden="true" className="mt-1.5 size-4 text-brand-600" />}
      onClose={onClose}
    >
      <div className="flex flex-col gap-2">
        <AiToolsMenuItem
          icon={<Type />}
          title="Enhance product copy"
          description="Generate SEO titles, descriptions & keywords and fill in missing details."
          onClick={() => onPick('enhance')}
        />
        <AiToolsMenuItem
          icon={<Images />}
          title="Clean up product backgrounds"
          description="Give existing product photos a clean white/grey background across your catalog."
          meta={hasImagedProducts ? undefined : 'No products with an image yet'}
          disabled={!hasImagedProducts}
          onClick={() => onPick('cleanup')}
        />
        <AiToolsMenuItem
          icon={<ImagePlus />}
          title="Generate missing product images"
          description="Create a photo for products that don't have one yet, from their name & details."
          meta={
            missingImageCount === 0
              ? 'Every product already has an image'
              : `${formatCount(missingImageCount, 'product')} missing an image`
          }
          disabled={missingImageCount === 0}
          onClick={() => onPick('generate-missing')}
        />
      </div>
    </Dialog>
  )
}

/** How many products have a picture, on any of their rows, and how many have none. */
export function countPictures(
  items: readonly Pick<InventoryItem, 'product_id' | 'image' | 'primary_media_url'>[],
): { withPicture: number; without: number } {
  // A set, because a product with several rows must count once.
  const products = new Set(items.map(({ product_id }) => product_id))
  // One row with a picture is enough. Rows a without, a with and b without give two products, one
  // of them pictured, so the result is withPicture 1 and without 1.
  const pictured = new Set(
    items.filter((item) => item.primary_media_url || item.image).map(({ product_id }) => product_id),
  )
  // Pictured ids are a subset of all ids, so the difference can't go below zero.
  return { withPicture: pictured.size, without: products.size - pictured.size }
}

/** The listed products that have a picture, or those that have none, each once. */
export function mediaCandidates(
  items: readonly InventoryItem[],
  withPicture: boolean,
): AiMediaBulkCandidate[] {
  // The map drops repeats and keeps the order in which products were first accepted.
  const candidates = new Map<string, AiMediaBulkCandidate>()
  for (const { product_id: id, name, primary_media_url, image } of items) {
    // The primary picture wins over the row's image. Using || rather than ?? lets an empty string
    // fall through to the next choice.
    const thumbnail = primary_media_url || image || ''
    // Rows without a product id are skipped. When pictures are wanted, a product whose first row
    // is bare is still listed, with the name and thumbnail of its first row that has one.
    if (id && !candidates.has(id) && Boolean(thumbnail) === withPicture)
      candidates.set(id, { id, name, thumbnail })
  }
  return [...candidates.values()]
}
