import * as z from 'zod'
import type { BarcodeType } from '@/services/products/barcode-types'
import type { TrackingMode } from '@/services/products/product-records'
import { type BlockDocument, blocksToHtml } from '@/shared/block-editor/block-document'
import { detailsDraftOf } from '../editor-submissions'
import { imageSchema, openedImage } from './media/image-address'
import { changedTags, tagsText } from './tags'

/** The product-level fields of both editors. */
export const detailsFields = {
  name: z.string(),
  category: z.string(),
  subcategory: z.string(),
  brand: z.string(),
  image: imageSchema,
  is_online_enabled: z.boolean(),
  google_product_category: z.string(),
  meta_product_category: z.string(),
  /** Comma-separated, as typed. */
  tags: z.string(),
  /** The description, once it has been edited, and as it was stored when the editor opened. */
  text: z.custom<{ document: BlockDocument; shown: string }>().nullable(),
}
const detailsSchema = z.object(detailsFields)
export type DetailsValues = z.infer<typeof detailsSchema>

/** The variant-level fields of both editors. */
export const variantFields = {
  // Codes that are copied from a page often have a space before or after them, which no scanner sends.
  sku: z.string().trim(),
  stock: z.number().nullable(),
  /** Somebody typed the stock, be it the number that was there. */
  hasCount: z.boolean().optional(),
  threshold: z.number().nullable(),
  barcode: z.string().trim(),
  barcode_type: z.custom<BarcodeType>(),
  tracking_mode: z.custom<TrackingMode>(),
  mpn: z.string().trim(),
  weight_grams: z.number().nullable(),
  dimensions_cm: z.string(),
  /** The units of a variant that isn't saved yet. */
  scannedBarcodes: z.array(z.string()),
  /** A unit's code that is typed but not added yet. It stays while its part of the form is closed. */
  typedCode: z.string(),
}

export const typedCodeError = ({
  tracking_mode,
  typedCode,
}: {
  tracking_mode: TrackingMode
  typedCode: string
}) =>
  tracking_mode === 'barcode' && typedCode.trim()
    ? 'Press “Add” to receive this unit, or empty the box'
    : undefined

export function openedDetails(product: Parameters<typeof detailsDraftOf>[0]): DetailsValues {
  const { has_variants: _, image, tags, ...details } = detailsDraftOf(product)
  return { ...details, image: openedImage(image), tags: tagsText(tags), text: null }
}

export const detailsSubmission = <Values extends DetailsValues>(
  { text, image, tags, ...rest }: Values,
  storedTags: readonly string[] | null | undefined,
) => ({
  ...rest,
  image: image.url,
  tags: changedTags(tags, storedTags),
  ...(text && {
    description: blocksToHtml(text.document),
    description_blocks: text.document,
    description_shown: text.shown,
  }),
})
