/*
 * Chooses where file bytes live, a bucket if the settings have one and otherwise the data folder,
 * and keeps one store per settings object.
 */
import type { Settings } from '../settings.ts'
import { bucketStore } from './bucket-store.ts'
import type { FileStore } from './file-store.ts'
import { folderStore, storageFolder } from './folder-store.ts'

const stores = new WeakMap<Settings, FileStore>()

export function fileStoreOf(settings: Settings): FileStore {
  const store =
    stores.get(settings) ??
    (settings.bucket ? bucketStore(settings.bucket) : folderStore(storageFolder(settings)))
  stores.set(settings, store)
  return store
}
