/*
 * Draws the products of an import preview as a list and ends with a count of those that were not
 * sent along. Dialogs that preview an import share it, together with the helper that puts a number
 * before its noun.
 */
import { plural } from '@/foundation/text/plural'
import { ProductPicture } from '@/shared/products/product-picture'
import type { IngestionPreview } from '../catalog-sync-service'

export const counted = (count: number, noun: string) => `${count} ${plural(count, noun)}`

/**
 * The closing line comes from the summary, not from the list: 20 products received of 134 in total
 * gives "…and 114 more", and equal numbers give no line. A single variant goes unmentioned.
 */
export function PreviewList({
  preview: { products, summary },
  showsBrand = false,
}: {
  preview: IngestionPreview
  showsBrand?: boolean
}) {
  return (
    <ul className="flex flex-col divide-y divide-line">
      {products.map(({ name, image, category, subcategory, variant_count, brand }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they have no ids yet, and never move.
        <li key={place} className="flex items-center gap-3 py-2">
          <ProductPicture url={image} className="size-10 shrink-0" />
          <div className="min-w-0">
            <p className="truncate font-medium text-sm">{name}</p>
            <p className="truncate text-ink-soft text-xs">
              {category}
              {subcategory && ` › ${subcategory}`}
              {variant_count > 1 && ` · ${variant_count} variants`}
              {showsBrand && brand && ` · ${brand}`}
            </p>
          </div>
        </li>
      ))}
      {summary.products > products.length && (
        <li className="py-2 text-ink-soft text-sm">…and {summary.products - products.length} more</li>
      )}
    </ul>
  )
}
