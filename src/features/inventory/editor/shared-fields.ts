import * as z from 'zod'
import type { BarcodeType } from '@/services/products/barcode-types'
import type { ProductDetail, TrackingMode } from '@/services/products/product-records'
import { type BlockDocument, blocksToHtml } from '@/shared/block-editor/block-document'
import { imageSchema, openedImage } from './media/image-address'
import { changedTags, tagsText } from './tags'

/** The product's own fields, which both editors have. */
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
  /** The description, once it has been edited. */
  text: z.custom<BlockDocument>().nullable(),
}
const detailsSchema = z.object(detailsFields)
export type DetailsValues = z.infer<typeof detailsSchema>

/** The fields of a variant in both editors, a simple product's only one included. */
export const variantFields = {
  sku: z.string(),
  stock: z.number().nullable(),
  threshold: z.number().nullable(),
  barcode: z.string(),
  barcode_type: z.custom<BarcodeType>(),
  tracking_mode: z.custom<TrackingMode>(),
  mpn: z.string(),
  weight_grams: z.number().nullable(),
  dimensions_cm: z.string(),
  /** The units of a variant that isn't saved yet. */
  scannedBarcodes: z.array(z.string()),
}

type StoredDetails = Pick<
  ProductDetail,
  | 'name'
  | 'category_id'
  | 'subcategory_id'
  | 'brand'
  | 'image'
  | 'is_online_enabled'
  | 'google_product_category'
  | 'meta_product_category'
  | 'tags'
>

export const openedDetails = (product: StoredDetails | null | undefined): DetailsValues => ({
  name: product?.name ?? '',
  category: product?.category_id ?? '',
  subcategory: product?.subcategory_id ?? '',
  brand: product?.brand ?? '',
  image: openedImage(product?.image),
  is_online_enabled: product?.is_online_enabled ?? true,
  google_product_category: product?.google_product_category ?? '',
  meta_product_category: product?.meta_product_category ?? '',
  tags: tagsText(product?.tags),
  text: null,
})

export const detailsSubmission = <Values extends DetailsValues>(
  { text, image, tags, ...rest }: Values,
  storedTags: readonly string[] | null | undefined,
) => ({
  ...rest,
  image: image.url,
  tags: changedTags(tags, storedTags),
  ...(text && { description: blocksToHtml(text), description_blocks: text }),
})
