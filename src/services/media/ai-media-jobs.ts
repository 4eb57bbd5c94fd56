/*
 * Starts media jobs on the backend, polls them until they end, and sends in the results that were
 * chosen. Requests go through `call`, which sets the store context and adds the session's token.
 * `runAiMediaJob` joins starting and waiting; approval is a separate step afterwards and needs the
 * job's id. Starting and status reading share `unfinished`, which ties a request to the id it was
 * sent with, so that repeating it can pick up the same job.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { newId } from '@/foundation/runtime/new-id'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'

export type AiMediaMode = 'generate' | 'edit'
export type AiMediaOutput = 'image' | 'video'
export type BannerSlot = 'desktop' | 'mobile'

/** Exactly one of these. */
export interface AiMediaTarget {
  product_id?: string
  variant_id?: string
  promotion_id?: string
  bulk_product_ids?: string[]
  campaign_id?: string
  collection_id?: string
  post_id?: string
  lookbook_id?: string
}

export interface AiMediaJobRequest {
  storeId: string
  mode: AiMediaMode
  target: AiMediaTarget
  outputType: AiMediaOutput
  modelTier: 'default' | 'premium' | 'video'
  sourceImageUrl?: string
  style?: string
  editPreset?: string
  prompt?: string
  count?: number
  durationSeconds?: number
  videoVoice?: boolean
  referenceImageUrls?: string[]
  banner?: Record<BannerSlot, boolean> & { ratios: Record<BannerSlot, string> }
}

interface AiMediaCandidate {
  preview?: string
  mime_type?: string
  media_type?: AiMediaOutput
}

export interface AiMediaAsset extends AiMediaCandidate {
  error?: string
  product_id?: string
  /** Where present, the first is the result. */
  candidates?: AiMediaCandidate[]
  slot?: BannerSlot
}

export interface AiMediaJob {
  job_id: string
  /** "ready", "failed", or anything else while it runs. */
  status: string
  error?: unknown
  result_assets?: AiMediaAsset[]
  usage_metadata?: { plan_segments?: unknown[]; segment_index?: unknown }
}

/**
 * One shape for every answer of the endpoint, hence all optional: a start fills `job_id`, a status
 * reading `job`, and an approval of banners `banners`.
 */
interface Answer {
  error?: unknown
  job_id?: string
  job?: AiMediaJob
  banners?: { slot: BannerSlot; public_url?: string }[]
}

/**
 * Video comes before premium: a premium video still gets the "video" tier.
 */
export const aiMediaModelTier = (
  outputType: AiMediaOutput,
  premium: boolean,
): AiMediaJobRequest['modelTier'] => (outputType === 'video' ? 'video' : premium ? 'premium' : 'default')

const generateMediaEndpoint = () => `${settings.backendUrl}/functions/v1/generate-media`

/**
 * Asks for the session at each request, so a token renewed during a long wait is picked up.
 */
async function aiMediaRequestHeaders(): Promise<Record<string, string>> {
  const token = (await backendClient.auth.getSession()).data.session?.access_token
  if (!token) throw new Error('You need to be signed in.')
  return { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` }
}

/**
 * Accepts a string or anything with a `message`. `{ message: 'Too large' }` gives "Too large"; a
 * blank message, a number or null gives the fallback.
 */
export function aiMediaErrorText(error: unknown, fallback: string): string {
  const text = typeof error === 'object' && error !== null && 'message' in error ? error.message : error
  return typeof text === 'string' && text.trim() ? text : fallback
}

/** Plain HTTP, without the client's retry on 429: a repeated start would be paid for twice. */
async function call(storeId: string, query: string, body?: object) {
  await setStoreContext(storeId)
  const response = await fetchFromServer(generateMediaEndpoint() + query, {
    method: body ? 'POST' : 'GET',
    headers: await aiMediaRequestHeaders(),
    body: body && JSON.stringify(body),
  })
  // A body that isn't JSON becomes null instead of throwing, so callers can still look at `ok` and
  // use their own error text.
  const answer: Answer | null = await response.json().catch(() => null)
  return { ok: response.ok, answer }
}

/** The last job until its result is read: the same request goes on with it instead of being paid for again. */
let unfinished: { id: string; content: string } | null = null

export async function startAiMediaJob(request: AiMediaJobRequest): Promise<string> {
  // Requests are compared as JSON text, so the same fields in another order count as a new
  // request. Only one is remembered: starting a different one replaces the id of the one before.
  const content = JSON.stringify(request)
  if (unfinished?.content !== content) unfinished = { id: newId(), content }
  // `JSON.stringify` drops undefined fields, so an empty style, prompt or image address isn't sent
  // at all. `count` has no such fallback, and a 0 would be sent.
  const { ok, answer } = await call(request.storeId, '', {
    id: unfinished.id,
    store_id: request.storeId,
    mode: request.mode,
    target: request.target,
    output_type: request.outputType,
    model_tier: request.modelTier,
    source_image_url: request.sourceImageUrl || undefined,
    style: request.style || undefined,
    edit_preset: request.editPreset || undefined,
    prompt: request.prompt || undefined,
    count: request.count,
    duration_seconds: request.durationSeconds,
    video_voice: request.videoVoice,
    reference_image_urls: request.referenceImageUrls?.length ? request.referenceImageUrls : undefined,
    banner: request.banner,
  })
  if (ok && answer?.job_id) return answer.job_id
  // An answer without a job id means that the start was turned down, so the next try gets a new
  // id. When the request throws or its body can't be read, the job may exist all the same, and the
  // id is kept for a retry.
  if (answer) unfinished = null
  throw new Error(aiMediaErrorText(answer?.error, 'Could not start generation. Please try again.'))
}

const failedJob = (job_id: string, error: string): AiMediaJob => ({ job_id, status: 'failed', error })

/** Never throws: a read that fails is a failed job. */
export async function getAiMediaJobStatus(storeId: string, jobId: string): Promise<AiMediaJob> {
  try {
    const { ok, answer } = await call(storeId, `?job_id=${encodeURIComponent(jobId)}`)
    if (ok && answer?.job) {
      // The id is compared so that reading an older job doesn't forget a newer one. Failed
      // readings don't get here, so after a lost connection the same request still finds its job.
      if (answer.job.status !== 'running' && unfinished?.id === jobId) unfinished = null
      return { ...answer.job, job_id: jobId }
    }
    return failedJob(jobId, aiMediaErrorText(answer?.error, 'Could not read the job status.'))
  } catch (error) {
    return failedJob(jobId, error instanceof Error ? error.message : 'Error')
  }
}

/**
 * `onTick` gets every reading, the last one included, but not the failure that a timeout makes.
 */
export interface WaitOptions {
  intervalMs?: number
  timeoutMs?: number
  onTick?: (job: AiMediaJob) => void
}

/**
 * Reads first and sleeps afterwards, so a job that has already ended returns at once. A reading
 * that fails counts as a failed job, so a single lost connection ends the wait.
 */
export async function waitForAiMediaJob(
  storeId: string,
  jobId: string,
  { intervalMs = 2500, timeoutMs = 300_000, onTick }: WaitOptions = {},
): Promise<AiMediaJob> {
  const start = Date.now()
  for (;;) {
    const job = await getAiMediaJobStatus(storeId, jobId)
    onTick?.(job)
    if (job.status === 'ready' || job.status === 'failed') return job
    // Checked only after a reading, so the wait can run past the limit by an interval and the time
    // of a request. The backend's job isn't stopped; while it is "running" its id stays
    // remembered, and the same request continues it.
    if (Date.now() - start > timeoutMs)
      return failedJob(jobId, 'This is taking longer than expected. Please try again.')
    await new Promise((resume) => setTimeout(resume, intervalMs))
  }
}

/** Starts a job and waits for its results. Throws the job's error, or `nothingMade`. */
export async function runAiMediaJob(request: AiMediaJobRequest, nothingMade: string, options?: WaitOptions) {
  const jobId = await startAiMediaJob(request)
  const {
    status,
    error,
    result_assets: assets = [],
  } = await waitForAiMediaJob(request.storeId, jobId, options)
  // A job that is ready but has no assets counts as failed too. Assets that carry their own
  // `error` pass, so callers have to look at each one.
  if (status !== 'ready' || assets.length === 0) throw new Error(aiMediaErrorText(error, nothingMade))
  return { jobId, assets }
}

async function postAiMediaApproval(storeId: string, body: object): Promise<Answer | null> {
  const { ok, answer } = await call(storeId, '?action=approve', body)
  // Only the HTTP status decides: a successful response with an unreadable body returns null.
  if (!ok) throw new Error(aiMediaErrorText(answer?.error, 'Could not save the approved media.'))
  return answer
}

interface Approval {
  storeId: string
  jobId: string
}

/**
 * `assetIndices` count from 0. Without a `primaryIndex` the field is left out of the request.
 */
export const approveAiMediaAssets = (
  input: Approval & { assetIndices: number[]; primaryIndex?: number; target: AiMediaTarget },
) =>
  postAiMediaApproval(input.storeId, {
    job_id: input.jobId,
    asset_indices: input.assetIndices,
    primary_index: input.primaryIndex,
    target: input.target,
  })

/**
 * Each product names its own candidate, so one call can take different picks for several products.
 */
export const approveAiMediaBulk = (
  input: Approval & { approvals: { product_id: string; candidate_index: number; primary: boolean }[] },
) => postAiMediaApproval(input.storeId, { job_id: input.jobId, approvals: input.approvals })

/**
 * The answer's `banners` hold the public address for each slot, for the caller to use.
 */
export const approveAiMediaBanners = (
  input: Approval & { assetIndices: number[]; bannerSlots: BannerSlot[] },
) =>
  postAiMediaApproval(input.storeId, {
    job_id: input.jobId,
    asset_indices: input.assetIndices,
    banner_slots: input.bannerSlots,
  })
