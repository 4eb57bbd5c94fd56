import { randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream as ByteStream } from 'node:stream/web'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { hasRoom, ROOM_FOR_SALES } from '../database/room.ts'
import { HttpError } from '../edge-function.ts'
import { fileStoreOf } from './file-store-of.ts'
import { bareType, kindOfType } from './file-types.ts'
import { storageFolder } from './folder-store.ts'
import { removeLater } from './storage.jobs.ts'

/** "store-assets" holds older images, "media" what is uploaded today, "documents" what only its owner and operators see. */
export const BUCKETS = { 'store-assets': { open: true }, media: { open: true }, documents: { open: false } }
export type Bucket = keyof typeof BUCKETS

export const MAX_FILE_BYTES = 100 * 1024 * 1024

/** Whose file it is; one of the three, or none for what only the backend touches. */
export interface Owner {
  store?: string | null
  person?: string | null
  agency?: string | null
}

export interface StoredFile {
  id: string
  bucket: Bucket
  name: string
  file: string
  store_id: string | null
  person_id: string | null
  agency_id: string | null
  content_type: string
  size: number
  cache_seconds: number
  created_at: string
  updated_at: string
}

export interface NewFile {
  bucket: Bucket
  name: string
  contentType: string
  owner: Owner
  /** The exact number of bytes, where it was announced. */
  size?: number
  cacheSeconds?: number
  /** Overwrites an existing file; otherwise the name must be unused. */
  replace?: boolean
  /** Made by the backend itself, so the types and size allowed for uploads don't apply. */
  generated?: boolean
}

/** Answered as {statusCode, error, message}, as storage clients read it. */
export class StorageRefusal extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 409 | 413 | 415 | 416,
    readonly error: string,
    message: string,
  ) {
    super(message)
  }
}

export const nameTaken = () => new StorageRefusal(409, 'Duplicate', 'The resource already exists')

const COLUMNS = `id, bucket, name, file, store_id, person_id, agency_id, content_type, size::int, cache_seconds, created_at, updated_at`

export function bucketOf(name: string | undefined): Bucket {
  if (name && Object.hasOwn(BUCKETS, name)) return name as Bucket
  throw new StorageRefusal(404, 'Bucket not found', 'Bucket not found')
}

export async function findFile(queries: Queries, bucket: Bucket, name: string): Promise<StoredFile | null> {
  const [storedFile] = await queries.query<StoredFile>(
    `select ${COLUMNS} from app.files where bucket = $1 and name = $2`,
    [bucket, name],
  )
  return storedFile ?? null
}

/** A request may name thousands, which one statement looks for as quickly as for one. */
export const findFiles = (queries: Queries, bucket: Bucket, names: string[]) =>
  queries.query<StoredFile>(
    `select ${COLUMNS} from app.files where bucket = $1 and name in (select json_array_elements_text($2::text::json))`,
    [bucket, JSON.stringify(names)],
  )

function checkName(name: string): void {
  const parts = name.split('/')
  const odd = parts.some((part) => !part || part === '.' || part === '..' || /[\p{Cc}\\]/u.test(part))
  if (odd || name.length > 500) throw new StorageRefusal(400, 'InvalidKey', `Invalid key: ${name}`)
}

function limit(bytes: number): Transform {
  let byteCount = 0
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      byteCount += chunk.length
      if (byteCount > bytes)
        done(new StorageRefusal(413, 'Payload too large', 'The file is larger than allowed'))
      else done(null, chunk)
    },
  })
}

/** Refuses an upload that would take the room in which tills save their sales. */
export async function requireDiskSpace({ settings }: Backend, size = 0): Promise<void> {
  if (await hasRoom(settings.dataDir, ROOM_FOR_SALES + size)) return
  throw new HttpError(
    'no_room',
    'The server has no room left for files. Tell whoever runs it, and try again later.',
    503,
  )
}

const CHECKED_EVERY = 8 * 1024 * 1024

/** Passes on what arrives, and checks again meanwhile, since others send files too. */
async function* leaveDiskSpace(backend: Backend, body: ByteStream) {
  let unchecked = CHECKED_EVERY
  for await (const chunk of body) {
    unchecked += chunk.length
    if (unchecked >= CHECKED_EVERY) {
      await requireDiskSpace(backend)
      unchecked = 0
    }
    yield chunk
  }
}

/** People keep a picture of themselves and the papers of an application here, and anybody can sign up. */
const SHARE_OF_A_PERSON = 1 / 20

const inGigabytes = (bytes: number) => `${(bytes / 1024 ** 3).toFixed(1)} GB`

/** Refuses an upload for which the owner's allowance has no room left. */
export async function requireRoom(
  { database, settings }: Backend,
  owner: Owner,
  size: number,
): Promise<void> {
  const { store = null, person = null, agency = null } = owner
  const [usage] = await database.query<{ used: number | null }>(
    'select app.stored_bytes($1, $2, $3) as used',
    [store, person, agency],
  )
  const usedBytes = usage?.used ?? 0
  const allowance = settings.storageAllowance * (person ? SHARE_OF_A_PERSON : 1)
  if (usedBytes + size <= allowance) return
  throw new HttpError(
    'storage_full',
    `There is no room for this file: ${inGigabytes(usedBytes)} of ${inGigabytes(allowance)} are used. Delete pictures or files that you no longer need.`,
    413,
  )
}

/** Writes to a temporary file first, so that a failed upload leaves no partial file. */
async function writeBytes(
  backend: Backend,
  body: Uint8Array | ReadableStream<Uint8Array>,
  { size: expectedSize, generated }: NewFile,
): Promise<{ file: string; size: number }> {
  const file = randomUUID()
  const folder = storageFolder(backend.settings)
  const part = join(folder, `${file}.part`)
  await mkdir(folder, { recursive: true })
  const source = Readable.from(
    body instanceof Uint8Array ? [body] : leaveDiskSpace(backend, body as ByteStream),
  )
  const sink = createWriteStream(part, { mode: 0o600 })
  try {
    await pipeline(source, limit(expectedSize ?? (generated ? Infinity : MAX_FILE_BYTES)), sink)
    if (expectedSize !== undefined && sink.bytesWritten !== expectedSize) {
      throw new StorageRefusal(400, 'Incomplete upload', 'The file did not arrive whole')
    }
    await fileStoreOf(backend.settings).keep(part, file)
    return { file, size: sink.bytesWritten }
  } finally {
    await rm(part, { force: true })
  }
}

/** Notes a stored file, or one that a browser is about to send to the bucket. Null if its name is taken. */
export async function enterFile(
  { database }: Backend,
  { bucket, name, owner, contentType, cacheSeconds = 3600, replace }: NewFile,
  file: string,
  size: number,
  awaitedSeconds: number | null = null,
): Promise<StoredFile | null> {
  const [storedFile] = await database.query<StoredFile>(
    `insert into app.files (bucket, name, file, store_id, person_id, agency_id, content_type, size, cache_seconds, awaited_until)
     values ($1, $2, $3, (select id from stores where id = $4), $5, $6, $7, $8, $9,
       app.now() + make_interval(secs => $10))
     on conflict (bucket, name) do ${
       replace
         ? `update set file = excluded.file, content_type = excluded.content_type, size = excluded.size,
              cache_seconds = excluded.cache_seconds, awaited_until = excluded.awaited_until, unwanted_since = null,
              updated_at = now()`
         : 'nothing'
     } returning ${COLUMNS}`,
    [
      bucket,
      name,
      file,
      owner.store ?? null,
      owner.person ?? null,
      owner.agency ?? null,
      bareType(contentType),
      size,
      cacheSeconds,
      awaitedSeconds,
    ],
  )
  return storedFile ?? null
}

/** No row leads to the bytes any more. Those that a bucket doesn't delete now go later. */
async function removeBytes({ settings, database }: Backend, file: string): Promise<void> {
  await fileStoreOf(settings)
    .remove(file)
    .catch(() => removeLater.enqueue(database, { file }))
}

/** A file's content as a whole. */
export async function readBytes({ settings }: Backend, { file }: StoredFile): Promise<Buffer<ArrayBuffer>> {
  const content = await fileStoreOf(settings).read(file)
  if (!content) throw new StorageRefusal(404, 'not_found', 'Object not found')
  return Buffer.from(await new Response(content).arrayBuffer())
}

/** Stores a file. The caller must have authorized the write. */
export async function saveFile(
  backend: Backend,
  newFile: NewFile,
  body: Uint8Array | ReadableStream<Uint8Array>,
): Promise<StoredFile> {
  checkName(newFile.name)
  if (!newFile.generated && !kindOfType(newFile.contentType)) {
    throw new StorageRefusal(415, 'invalid_mime_type', `mime type ${newFile.contentType} is not supported`)
  }
  const before = await findFile(backend.database, newFile.bucket, newFile.name)
  if (before && !newFile.replace) throw nameTaken()
  if (!newFile.generated) await requireRoom(backend, newFile.owner, newFile.size ?? 0)
  const { file, size } = await writeBytes(backend, body, newFile)
  try {
    if (newFile.size === undefined && !newFile.generated) await requireRoom(backend, newFile.owner, size)
    const storedFile = await enterFile(backend, newFile, file, size)
    if (!storedFile) throw nameTaken()
    if (before) await removeBytes(backend, before.file)
    return storedFile
  } catch (failure) {
    // Bytes without a row would fill the disk outside of every allowance.
    const entered = await findFile(backend.database, newFile.bucket, newFile.name)
    if (entered?.file !== file) await removeBytes(backend, file)
    throw failure
  }
}

/** Gives a file other content, unless somebody else has replaced or deleted it meanwhile. */
export async function rewriteFile(
  backend: Backend,
  { id, file, bucket, name, content_type: contentType }: StoredFile,
  content: Uint8Array,
): Promise<void> {
  const written = await writeBytes(backend, content, {
    bucket,
    name,
    contentType,
    owner: {},
    generated: true,
  })
  const changes = await backend.database.query(
    'update app.files set file = $3, size = $4 where id = $1 and file = $2 returning 1',
    [id, file, written.file, written.size],
  )
  await removeBytes(backend, changes.length ? file : written.file)
}

/**
 * Deletes files that no row refers to. One still in use is marked, and deleted with the owner's next request: the
 * client requests the deletion before it saves the record without the picture.
 */
export async function removeFiles(backend: Backend, files: StoredFile[]): Promise<StoredFile[]> {
  if (!files.length) return []
  const removedFiles = await backend.database.transaction(async (inside) => {
    await inside.query(
      `update app.files set unwanted_since = coalesce(unwanted_since, now()) where id = any($1::uuid[])`,
      [files.map((file) => file.id)],
    )
    const unwantedFiles = await inside.query<StoredFile>(
      `select ${COLUMNS} from app.files where unwanted_since is not null
         and (id = any($1::uuid[]) or store_id = any($2::uuid[]))`,
      [files.map((file) => file.id), files.flatMap((file) => file.store_id ?? [])],
    )
    const removable: StoredFile[] = []
    for (const file of unwantedFiles) {
      const [answer] = await inside.query<{ used: boolean }>(
        `select app.file_in_use($1) or ($1 <> $2 and app.file_in_use($2)) as used`,
        [encodeURI(file.name), file.name],
      )
      if (!answer?.used) removable.push(file)
    }
    await inside.query(`delete from app.files where id = any($1::uuid[])`, [removable.map((file) => file.id)])
    return removable
  })
  for (const file of removedFiles) await removeBytes(backend, file.file)
  const fileIds = new Set(files.map((file) => file.id))
  return removedFiles.filter((file) => fileIds.has(file.id))
}

/** Deletes a file without looking for rows that refer to it. */
export async function discardFile(backend: Backend, bucket: Bucket, name: string): Promise<void> {
  const [removedFile] = await backend.database.query<{ file: string }>(
    'delete from app.files where bucket = $1 and name = $2 returning file',
    [bucket, name],
  )
  if (removedFile) await removeBytes(backend, removedFile.file)
}
