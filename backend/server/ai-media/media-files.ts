/*
 * Moves media between addresses, the private bucket of previews and the public bucket. fetchPhoto
 * reads the photos that a generation starts from, keepPreview stores a result privately, and
 * publish copies it out under the same name. That shared name is the link between the two buckets,
 * so nothing else has to record which public file came from which preview.
 */
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { guardedFetch } from '../outbound/guarded-fetch.ts'
import { bareType, PHOTOS } from '../storage/file-types.ts'
import { type Bucket, findFile, readBytes, StorageRefusal, saveFile } from '../storage/files.ts'
import { downloadLink } from '../storage/links.ts'
import type { Media } from './gemini.ts'

const YEAR = 365 * 86_400
const MAX_PHOTO_BYTES = 15 * 1024 * 1024

const PUBLIC_BUCKETS = ['media', 'store-assets'] as const

const folderOf = ({ settings }: Backend, bucket: Bucket) =>
  `${settings.publicUrl}/storage/v1/object/public/${bucket}/`

/**
 * Gives null for a photo that is missing, too large in our own storage or answered with an error
 * status; fetchPhoto turns that into its refusal. Errors thrown while reading pass through as they
 * are.
 */
async function readPhoto(backend: Backend, url: string): Promise<Media | null> {
  const bucket = PUBLIC_BUCKETS.find((one) => url.startsWith(folderOf(backend, one)))
  // Our own address may be a private one, which the guarded fetch refuses.
  if (bucket) {
    // The query and fragment are cut off before decoding, so that an encoded question mark or hash
    // within the file's name survives.
    const name = decodeURIComponent(url.slice(folderOf(backend, bucket).length).replace(/[?#].*/s, ''))
    const storedFile = await findFile(backend.database, bucket, name)
    // The recorded size is checked before the bytes are read, with the same bound that the fetch
    // below gets.
    if (!storedFile || storedFile.size > MAX_PHOTO_BYTES) return null
    return { type: bareType(storedFile.content_type), bytes: await readBytes(backend, storedFile) }
  }
  const response = await guardedFetch(backend, url, { maxBytes: MAX_PHOTO_BYTES })
  if (!response.ok) return null
  return {
    type: bareType(response.headers.get('content-type') ?? ''),
    bytes: Buffer.from(await response.arrayBuffer()),
  }
}

export async function fetchPhoto(backend: Backend, url: string): Promise<Media> {
  const photo = await readPhoto(backend, url)
  if (photo && PHOTOS.includes(photo.type)) return photo
  throw new HttpError(
    'unreadable_photo',
    'A photo to start from could not be read. Use a JPEG, PNG or WebP picture.',
  )
}

/**
 * For store S, stem J/0 and type image/png this gives ai-media/S/J/0.png. The hourly tidying finds
 * old previews by the ai-media/ prefix, so the two must change together.
 */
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
  // Replacing lets a step that runs again after a restart write its result under the same name.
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
    await readBytes(backend, preview),
  ).catch((failure: unknown) => {
    // A 409 means that the name is already in the public bucket, from an earlier approval of the
    // same preview. That counts as success; other failures go on to the caller.
    if (!(failure instanceof StorageRefusal && failure.status === 409)) throw failure
  })
  return { url: folderOf(backend, 'media') + name, size: preview.size }
}
