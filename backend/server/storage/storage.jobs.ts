import * as z from 'zod'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { fileStoreOf } from './file-store-of.ts'

const BATCH = 200

export const removeLater = defineJob({
  name: 'storage.remove-bytes',
  payload: z.object({ file: z.uuid() }),
  run: ({ file }, { backend }) => fileStoreOf(backend.settings).remove(file),
})

/** A browser that was given an address in the bucket may never have used it: its file takes up no room then. */
export const settleUploads = defineSchedule({
  name: 'storage.settle-uploads',
  every: 'hour',
  run: async ({ backend: { database, settings } }) => {
    // A process without the bucket would find none of its files.
    if (!settings.bucket) return
    const due = await database.query<{ id: string; file: string }>(
      'select id, file from app.files where awaited_until < app.now() order by awaited_until limit $1',
      [BATCH],
    )
    for (const { id, file } of due) {
      const settle = (await fileStoreOf(settings).has(file))
        ? 'update app.files set awaited_until = null'
        : 'delete from app.files'
      await database.query(`${settle} where id = $1 and file = $2`, [id, file])
    }
    return due.length === BATCH ? new Continuation() : undefined
  },
})
