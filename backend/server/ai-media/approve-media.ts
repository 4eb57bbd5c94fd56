/*
 * Turns the choice among a job's results into public files and, unless the job is for a banner,
 * into database writes. Each choice is first paired with its asset, and one choice without a file
 * refuses the whole approval. The copying to public storage comes next, outside the transaction,
 * so that the transaction only holds the record changes.
 */
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { publish } from './media-files.ts'
import type { MediaJob } from './media-job.ts'

export const approvalSchema = z.object({
  asset_indices: z.array(z.int().min(0)).max(6).default([]),
  primary_index: z.int().optional(),
  banner_slots: z
    .array(z.enum(['desktop', 'mobile']))
    .max(2)
    .default([]),
  approvals: z
    .array(z.object({ product_id: z.string(), primary: z.boolean() }))
    .max(100)
    .default([]),
})

/** Stores the chosen results on the job's own target. Banners only get their addresses: their form writes the record. */
export async function approveMedia(
  backend: Backend,
  job: MediaJob,
  approval: z.output<typeof approvalSchema>,
) {
  const { target, banner } = job.request
  // Bulk results are chosen by product id, the others by their position in result_assets. With
  // asset_indices [0, 2] and primary_index 2, assets 0 and 2 are taken and the second is the
  // primary one.
  const chosenAssets = target.bulk_product_ids
    ? approval.approvals.map(({ product_id, primary }) => ({
        asset: job.result_assets.find((asset) => asset.product_id === product_id),
        primary,
      }))
    : approval.asset_indices.map((index) => ({
        asset: job.result_assets[index],
        primary: index === approval.primary_index,
      }))
  const pictures = chosenAssets.flatMap(({ asset, primary }) =>
    asset?.file ? { ...asset, file: asset.file, primary } : [],
  )
  // The flatMap above drops a choice whose asset is unknown or has no file, so a shorter list
  // betrays a bad choice: three chosen and two pictures left is refused. An empty choice is
  // refused as well.
  if (job.status !== 'ready' || pictures.length === 0 || pictures.length < chosenAssets.length) {
    throw new HttpError('invalid_request', 'Choose among the results that have media.')
  }

  const publishedPictures = await Promise.all(
    pictures.map(async (asset) => ({ ...asset, ...(await publish(backend, job.store_id, asset.file)) })),
  )
  // Slots go by position among the chosen pictures, not among the results. Where none is given,
  // the slot that the asset was made for stands.
  if (banner) {
    return {
      banners: publishedPictures.map(({ slot, url }, index) => ({
        slot: approval.banner_slots[index] ?? slot,
        public_url: url,
      })),
    }
  }
  await backend.database.transaction(async (inside) => {
    if (target.promotion_id) {
      // A promotion takes a single picture: the primary one, or the first if none is marked.
      await inside.query('update promotions set image = $3 where id = $1 and store_id = $2', [
        target.promotion_id,
        job.store_id,
        (publishedPictures.find(({ primary }) => primary) ?? publishedPictures[0])?.url,
      ])
      return
    }
    for (const { product_id, url, file, media_type, size, primary } of publishedPictures) {
      await inside.query('select app.add_generated_media($1, $2, $3, $4, $5, $6, $7, $8)', [
        job.store_id,
        product_id ?? target.product_id ?? null,
        target.variant_id ?? null,
        url,
        file,
        media_type,
        size,
        primary,
      ])
    }
  })
  return { added: publishedPictures.length }
}
