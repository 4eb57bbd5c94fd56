/*
 * Checks what a client may ask for and finds the records it is about. The schema lets through
 * exactly one kind of target, and the rest builds on that: the kind picks an entry of TARGETS,
 * which gives both the action for the permission check and the table to read. subjectsOf then
 * reads tables with different columns into one common shape, from which the prompts are written.
 */
import * as z from 'zod'
import { ACTIONS } from '../../../src/foundation/backend/database.ts'
import type { Queries } from '../database/database.ts'
import { type Action, HttpError } from '../edge-function.ts'

const MOST_PRODUCTS = 100

/** The records that media is made for, with what editing them takes. */
const TARGETS = {
  product_id: { table: 'products', ...ACTIONS.change_products },
  variant_id: { table: 'product_variants', ...ACTIONS.change_products },
  bulk_product_ids: { table: 'products', ...ACTIONS.change_products },
  promotion_id: { table: 'promotions', ...ACTIONS.change_campaigns },
  campaign_id: { table: 'campaigns', ...ACTIONS.change_campaigns },
  collection_id: { table: 'product_collections', ...ACTIONS.change_product_collections },
  post_id: { table: 'cms_posts', ...ACTIONS.change_content },
  lookbook_id: { table: 'cms_lookbooks', ...ACTIONS.change_content },
}
type TargetKind = keyof typeof TARGETS

/**
 * Lower case matches how Postgres prints a uuid, so that ids from the request can be compared as
 * strings with ids from the database, and duplicates in a list are recognised.
 */
const id = z.guid().toLowerCase()
const ratio = z.enum(['21:9', '16:9', '3:2', '4:3', '5:4', '1:1', '4:5', '3:4', '9:16'])
const address = z.string().max(2000)

/**
 * All keys are optional and unknown ones are refused; the last check demands exactly one. kindOf
 * relies on this when it takes the first key.
 */
const targetSchema = z
  .strictObject({
    product_id: id,
    variant_id: id,
    bulk_product_ids: z
      .array(id)
      .min(1)
      .max(MOST_PRODUCTS, `Pick at most ${MOST_PRODUCTS} products at a time.`),
    promotion_id: id,
    campaign_id: id,
    collection_id: id,
    post_id: id,
    lookbook_id: id,
  })
  .partial()
  .refine((target) => Object.keys(target).length === 1)

/**
 * The three checks at the end depend on several fields at once. Without a source photo, only a
 * bulk job or a newly generated picture passes, so a video or the edit of a single product needs
 * one. A video needs a product or a variant. A banner fits every target but a bulk list, while
 * other media needs a product, a variant, a bulk list or a promotion: a campaign passes with a
 * banner and is refused without.
 */
export const mediaRequestSchema = z
  .object({
    mode: z.enum(['generate', 'edit']),
    target: targetSchema,
    output_type: z.enum(['image', 'video']),
    model_tier: z.enum(['default', 'premium', 'video']),
    source_image_url: address.optional(),
    style: z.string().max(100).optional(),
    edit_preset: z.string().max(100).optional(),
    prompt: z.string().max(6000, 'The prompt is too long.').optional(),
    count: z.int().min(1).max(6).default(1),
    duration_seconds: z.int().min(1).max(30).default(8),
    video_voice: z.boolean().default(false),
    reference_image_urls: z.array(address).max(2).default([]),
    banner: z
      .object({
        desktop: z.boolean(),
        mobile: z.boolean(),
        ratios: z.object({ desktop: ratio, mobile: ratio }),
      })
      .refine(({ desktop, mobile }) => desktop || mobile, 'Choose at least one size.')
      .optional(),
  })
  .refine(
    ({ mode, output_type, target, source_image_url }) =>
      source_image_url || target.bulk_product_ids || (mode === 'generate' && output_type === 'image'),
    'This needs a photo to start from.',
  )
  .refine(
    ({ output_type, target }) => output_type === 'image' || target.product_id || target.variant_id,
    'Videos are made for one product at a time.',
  )
  .refine(
    ({ banner, target }) =>
      banner
        ? !target.bulk_product_ids
        : target.product_id || target.variant_id || target.bulk_product_ids || target.promotion_id,
    'This kind of media is not made for this record.',
  )

export type MediaRequest = z.output<typeof mediaRequestSchema>

export interface Subject {
  id: string
  name: string
  brand: string | null
  description: string | null
  image: string | null
}

const kindOf = ({ target }: MediaRequest) => Object.keys(target)[0] as TargetKind

/**
 * An entry of TARGETS contains the fields of its action, so it can be returned as one.
 */
export const actionFor = (request: MediaRequest): Action => TARGETS[kindOf(request)]

/** The store's records that the request names. */
export async function subjectsOf(
  inside: Queries,
  storeId: string,
  request: MediaRequest,
): Promise<Subject[]> {
  const kind = kindOf(request)
  // Reading the row as JSON lets one query serve all the tables, as a column that a table lacks
  // just reads as null. A row with a product_id gets its product joined: variant "Red" of product
  // "Shirt" is named "Shirt Red", with the product's brand and description going first. The table
  // name can't be a parameter, so it is taken from TARGETS. `flat` makes one list of either a
  // single id or a list of ids.
  const subjects = await inside.query<Subject>(
    `select t.id, concat_ws(' ', p.name, coalesce(r ->> 'name', r ->> 'title')) as name, r ->> 'image' as image,
       coalesce(p.brand, r ->> 'brand') as brand, left(coalesce(p.description, r ->> 'description'), 500) as description
     from ${TARGETS[kind].table} t cross join to_jsonb(t) r
     left join products p on p.id = (r ->> 'product_id')::uuid
     where t.store_id = $1 and t.id = any ($2::uuid[]) and r ->> 'deleted_at' is null`,
    [storeId, [request.target[kind]].flat()],
  )
  // Only a request without any record left fails here. If some products of a bulk list are gone,
  // the others are returned and nextPictures reports each missing one in its own result.
  if (subjects.length === 0)
    throw new HttpError('not_found', 'The record that this media is for was not found.', 404)
  return subjects
}
