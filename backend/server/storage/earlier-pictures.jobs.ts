/*
 * Works through stored pictures still marked as telling where they were taken, strips the location
 * and stores the result in place of the original. Each run takes a limited batch.
 */
import { stripLocation } from '../../../src/services/media/strip-location.ts'
import { Continuation } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { type Bucket, findFile, readBytes, rewriteFile, StorageRefusal } from './files.ts'

const BATCH = 20

/** Browsers leave out where a picture was taken before they send it. Here those follow that came earlier. */
export const stripEarlierPictures = defineSchedule({
  name: 'storage.strip-earlier-pictures',
  every: 'hour',
  async run({ backend }) {
    const due = await backend.database.query<{ bucket: Bucket; name: string }>(
      'select bucket, name from app.files where tells_place limit $1',
      [BATCH],
    )
    for (const { bucket, name } of due) {
      const picture = await findFile(backend.database, bucket, name)
      // The file may have been removed since the batch was read.
      if (!picture) continue
      const taken = await readBytes(backend, picture).catch((error: unknown) => {
        if (error instanceof StorageRefusal) return Buffer.of()
        throw error
      })
      const published = Buffer.concat(stripLocation(new Uint8Array(taken)))
      if (!published.equals(taken)) await rewriteFile(backend, picture, published)
      // Comes last, so that a picture whose rewriting failed keeps its mark and is taken up again.
      await backend.database.query('update app.files set tells_place = false where id = $1', [picture.id])
    }
    // A full batch of 20 may have left more behind; with 19 or fewer, nothing was.
    return due.length === BATCH ? new Continuation() : undefined
  },
})
