import { readFile } from 'node:fs/promises'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { diskPath, findFile, StorageRefusal, saveFile } from '../storage/files.ts'
import { downloadLink } from '../storage/links.ts'
import type { Media } from './gemini.ts'

const YEAR = 365 * 86_400

const nameOf = (storeId: string, stem: string, { type }: Media) =>
  `ai-media/${storeId}/${stem}.${type.split('/')[1]}`

/** A result waits in the private bucket until it is approved. */
export async function keepPreview(
  backend: Backend,
  storeId: string,
  stem: string,
  media: Media,
): Promise<string> {
  const name = nameOf(storeId, stem, media)
  await saveFile(
    backend,
    { bucket: 'documents', name, contentType: media.type, owner: { store: storeId }, replace: true },
    media.bytes,
  )
  return name
}

export const previewUrl = async (backend: Backend, name: string) =>
  `${backend.settings.publicUrl}/storage/v1${await downloadLink(backend, 'documents', name, 86_400)}`

/** Copies a preview to the public bucket under the same name, so that a second approval stores nothing new. */
export async function publish(backend: Backend, storeId: string, name: string) {
  const preview = await findFile(backend.database, 'documents', name)
  if (!preview)
    throw new HttpError('gone', 'These results are no longer kept. Please generate them again.', 410)
  await saveFile(
    backend,
    {
      bucket: 'media',
      name,
      contentType: preview.content_type,
      owner: { store: storeId },
      cacheSeconds: YEAR,
    },
    await readFile(diskPath(backend, preview.file)),
  ).catch((failure: unknown) => {
    if (!(failure instanceof StorageRefusal && failure.status === 409)) throw failure
  })
  return { url: `${backend.settings.publicUrl}/storage/v1/object/public/media/${name}`, size: preview.size }
}
