import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Settings } from '../settings.ts'
import { isUuid } from '../uuid.ts'
import { fileStoreOf } from './file-store-of.ts'
import { storageFolder } from './folder-store.ts'

const AT_ONCE = 8

/** Copies the data folder's files to the bucket, but for those that an earlier try has brought there. */
export async function moveFiles(settings: Settings): Promise<number> {
  const folder = storageFolder(settings)
  const store = fileStoreOf(settings)
  // The rest are uploads that were broken off.
  const waitingFiles = (await readdir(folder).catch(() => [])).filter(isUuid)
  let movedCount = 0
  async function work() {
    for (let file = waitingFiles.pop(); file; file = waitingFiles.pop()) {
      if (await store.has(file)) continue
      await store.keep(join(folder, file), file)
      movedCount++
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work))
  return movedCount
}
