/*
 * Keeps bytes as plain files in one folder under the data directory.
 */
import { createReadStream } from 'node:fs'
import { mkdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import type { Settings } from '../settings.ts'
import type { FileStore } from './file-store.ts'

export const storageFolder = ({ dataDir }: Pick<Settings, 'dataDir'>) => join(dataDir, 'storage')

export function folderStore(folder: string): FileStore {
  const pathOf = (file: string) => join(folder, file)
  const has = (file: string) =>
    stat(pathOf(file)).then(
      () => true,
      () => false,
    )
  return {
    keep: async (path, file) => {
      await mkdir(folder, { recursive: true })
      // A rename copies nothing and takes the source path away. Partial uploads are written in
      // this same folder, so the move stays within one directory.
      await rename(path, pathOf(file))
    },
    has,
    // Both ends of a range are inclusive: 0 to 99 reads 100 bytes.
    read: async (file, range) =>
      (await has(file))
        ? (Readable.toWeb(createReadStream(pathOf(file), range ?? {})) as ReadableStream<Uint8Array>)
        : null,
    remove: (file) => rm(pathOf(file), { force: true }),
  }
}
