import * as z from 'zod'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { discardFile } from '../storage/files.ts'
import { generatorOf } from './gemini.ts'
import { findMediaJob, saveProgress } from './media-job.ts'
import { failureText, nextPictures, nextScene } from './media-steps.ts'

const VIDEO_POLL_SECONDS = 10

/** One step at a time, each saved, so that a restart goes on where the job stood. */
export const generateMediaJob = defineJob({
  name: 'ai-media.generate',
  payload: z.object({ id: z.string() }),
  async run({ id }, { backend, attempt }) {
    const job = await findMediaJob(backend.database, id)
    if (job?.status !== 'running') return null
    const isVideo = job.request.output_type === 'video'
    try {
      const progress = await (isVideo ? nextScene : nextPictures)(
        await generatorOf(backend, job.store_id),
        job,
      )
      await saveProgress(backend.database, id, progress)
      if (!progress.status) return new Continuation({ afterSeconds: isVideo ? VIDEO_POLL_SECONDS : 0 })
    } catch (failure) {
      // A scene that is paid for is worth asking about again.
      if (job.usage_metadata.operation && attempt < 3) throw failure
      await saveProgress(backend.database, id, { status: 'failed', error: failureText(failure) })
    }
    return null
  },
})

/** Ends jobs that never finished, and drops jobs and their previews after two days. */
export const tidyMediaJobs = defineSchedule({
  name: 'ai-media.tidy',
  every: 'hour',
  async run({ backend }) {
    const { database } = backend
    await database.query(
      `update media_generation_jobs set status = 'failed', error = 'This was interrupted. Please try again.'
       where status = 'running' and created_at < app.now() - interval '1 hour'`,
    )
    await database.query(`delete from media_generation_jobs where created_at < app.now() - interval '2 days'`)
    const previews = await database.query<{ name: string }>(
      `select name from app.files
       where bucket = 'documents' and name like 'ai-media/%' and created_at < app.now() - interval '2 days'`,
    )
    for (const { name } of previews) await discardFile(backend, 'documents', name)
  },
})
