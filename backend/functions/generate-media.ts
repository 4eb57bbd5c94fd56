import { randomUUID } from 'node:crypto'
import { generateMediaJob } from '../server/ai-media/ai-media.jobs.ts'
import { approvalSchema, approveMedia } from '../server/ai-media/approve-media.ts'
import { generatorOf } from '../server/ai-media/gemini.ts'
import { previewUrl } from '../server/ai-media/media-files.ts'
import { findMediaJob, type MediaJob } from '../server/ai-media/media-job.ts'
import { actionFor, mediaRequestSchema, subjectsOf } from '../server/ai-media/media-request.ts'
import {
  type EdgeCall,
  type EdgeFunction,
  HttpError,
  parseBody,
  requireUserId,
  storeForAction,
} from '../server/edge-function.ts'
import { isUuid } from '../server/uuid.ts'

export const byLink = true

async function start(call: EdgeCall) {
  const { backend } = call
  const request = parseBody(call, mediaRequestSchema)
  const storeId = await storeForAction(call, call.body.store_id, actionFor(request))
  await generatorOf(backend, storeId)
  await subjectsOf(backend.database, storeId, request)
  // Started again under its id after a lost response, a job runs, and is paid for, once.
  const id = isUuid(call.body.id) ? call.body.id : randomUUID()
  await backend.database.transaction(async (inside) => {
    const newJobs = await inside.query(
      `insert into media_generation_jobs (id, store_id, created_by, request, created_at)
       values ($1, $2, $3, $4::text::jsonb, app.now()) on conflict (id) do nothing returning id`,
      [id, storeId, call.caller.userId, JSON.stringify(request)],
    )
    if (newJobs.length > 0) await generateMediaJob.enqueue(inside, { id }, { key: id, storeId })
  })
  return { job_id: id }
}

async function jobOfCaller(call: EdgeCall): Promise<MediaJob> {
  const job = isUuid(call.body.job_id) && (await findMediaJob(call.backend.database, call.body.job_id))
  if (!job) throw new HttpError('not_found', 'This job was not found.', 404)
  await storeForAction(call, job.store_id, actionFor(job.request))
  return job
}

async function status(call: EdgeCall) {
  const { status, error, result_assets, usage_metadata } = await jobOfCaller(call)
  const { plan_segments, segment_index } = usage_metadata
  const assets = await Promise.all(
    result_assets.map(async ({ file, ...asset }) => ({
      ...asset,
      preview: file && (await previewUrl(call.backend, file)),
    })),
  )
  return { job: { status, error, result_assets: assets, usage_metadata: { plan_segments, segment_index } } }
}

const generateMedia: EdgeFunction = async (call) => {
  requireUserId(call)
  if (call.request.method === 'GET') return status(call)
  if (new URL(call.request.url).searchParams.get('action') !== 'approve') return start(call)
  return approveMedia(call.backend, await jobOfCaller(call), parseBody(call, approvalSchema))
}

export default generateMedia
