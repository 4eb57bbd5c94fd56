/*
 * Holds the shape of a generation job and the two queries that load it and store its progress. The
 * row is what carries a job from one step to the next: a step returns only the fields it changes,
 * and they are saved only while the job is still running.
 */
import type { Queries } from '../database/database.ts'
import type { MediaRequest } from './media-request.ts'

export type BannerSlot = 'desktop' | 'mobile'

export interface StoredAsset {
  media_type: 'image' | 'video'
  /** The preview's name in storage; absent where making it failed. */
  file?: string
  mime_type?: string
  error?: string
  product_id?: string
  slot?: BannerSlot
}

export interface MediaJob {
  id: string
  store_id: string
  status: 'running' | 'ready' | 'failed'
  request: MediaRequest
  error: string | null
  result_assets: StoredAsset[]
  usage_metadata: { plan_segments?: number[]; segment_index?: number; operation?: string; video?: string }
}

export async function findMediaJob(inside: Queries, id: unknown): Promise<MediaJob | undefined> {
  const [job] = await inside.query<MediaJob>('select * from media_generation_jobs where id = $1', [id])
  return job
}

export type Progress = Partial<Pick<MediaJob, 'status' | 'error' | 'result_assets' | 'usage_metadata'>>

/**
 * Fields absent from `progress` keep the row's values, since the record is filled on top of `j`;
 * an empty object thus changes nothing. A field that is present is replaced whole, so a
 * usage_metadata without `operation` clears it. Once the job is ready or failed, a late save has
 * no effect.
 */
export async function saveProgress(inside: Queries, id: string, progress: Progress): Promise<void> {
  await inside.query(
    `update media_generation_jobs j set (status, error, result_assets, usage_metadata) = (
       select status, error, result_assets, usage_metadata from jsonb_populate_record(j, $2::text::jsonb))
     where id = $1 and status = 'running'`,
    [id, JSON.stringify(progress)],
  )
}
