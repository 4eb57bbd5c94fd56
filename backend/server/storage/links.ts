import { randomUUID } from 'node:crypto'
import { jwtVerify, SignJWT } from 'jose'
import type { Backend } from '../backend.ts'
import { fileStoreOf } from './file-store-of.ts'
import { type Bucket, bucketOf, enterFile, type NewFile, nameTaken, StorageRefusal } from './files.ts'

const ALGORITHM = 'HS256'

/** A signed URL's claims. It has no role, so it can't be used as a session token. */
interface Grant {
  use: 'upload' | 'download'
  bucket: Bucket
  name: string
}

const sign = (backend: Backend, grant: Grant & Record<string, unknown>, seconds: number) =>
  new SignJWT(grant)
    .setProtectedHeader({ alg: ALGORITHM, typ: 'JWT' })
    .setExpirationTime(Math.floor(Date.now() / 1000) + seconds)
    .sign(Buffer.from(backend.keys.secret, 'base64url'))

async function open(backend: Backend, token: string | undefined, grant: Grant) {
  const refusal = new StorageRefusal(400, 'InvalidJWT', 'The link is invalid or has expired')
  if (!token) throw refusal
  const { payload } = await jwtVerify(token, Buffer.from(backend.keys.secret, 'base64url'), {
    algorithms: [ALGORITHM],
  }).catch(() => Promise.reject(refusal))
  if (payload.use !== grant.use || payload.bucket !== grant.bucket || payload.name !== grant.name)
    throw refusal
  return payload
}

/** A signed upload URL, relative to /storage/v1, for one PUT. */
export async function uploadLink(backend: Backend, file: NewFile, seconds = 3600): Promise<string> {
  const token = await sign(
    backend,
    {
      use: 'upload',
      bucket: file.bucket,
      name: file.name,
      type: file.contentType || undefined,
      size: file.size,
      store: file.owner.store ?? undefined,
      person: file.owner.person ?? undefined,
      agency: file.owner.agency ?? undefined,
      cache: file.cacheSeconds,
      replace: file.replace,
    },
    seconds,
  )
  return `/object/upload/sign/${file.bucket}/${encodeURI(file.name)}?token=${token}`
}

/** How long an address in the bucket works, and how long what it takes may be on its way. */
const BUCKET_SECONDS = 900
const AWAITED_SECONDS = 2 * 3600

/** Where a browser sends this file by PUT: to the bucket where there is one, else here. */
export async function uploadAddress(backend: Backend, newFile: NewFile & { size: number }): Promise<string> {
  const store = fileStoreOf(backend.settings)
  if (!store.uploadAddress)
    return `${backend.settings.publicUrl}/storage/v1${await uploadLink(backend, newFile)}`
  const file = randomUUID()
  if (!(await enterFile(backend, newFile, file, newFile.size, AWAITED_SECONDS))) throw nameTaken()
  return store.uploadAddress(file, newFile, BUCKET_SECONDS)
}

const text = (value: unknown) => (typeof value === 'string' ? value : null)

/** The signed URL's upload constraints; an empty type allows any supported one. */
export async function openUploadLink(
  backend: Backend,
  token: string | undefined,
  bucket: Bucket,
  name: string,
): Promise<NewFile> {
  const payload = await open(backend, token, { use: 'upload', bucket, name })
  return {
    bucket: bucketOf(bucket),
    name,
    contentType: text(payload.type) ?? '',
    size: typeof payload.size === 'number' ? payload.size : undefined,
    owner: { store: text(payload.store), person: text(payload.person), agency: text(payload.agency) },
    cacheSeconds: typeof payload.cache === 'number' ? payload.cache : undefined,
    replace: payload.replace === true,
  }
}

/** A signed download URL for a private file, relative to /storage/v1. */
export async function downloadLink(
  backend: Backend,
  bucket: Bucket,
  name: string,
  seconds: number,
): Promise<string> {
  const token = await sign(backend, { use: 'download', bucket, name }, seconds)
  return `/object/sign/${bucket}/${encodeURI(name)}?token=${token}`
}

export const openDownloadLink = (
  backend: Backend,
  token: string | undefined,
  bucket: Bucket,
  name: string,
): Promise<unknown> => open(backend, token, { use: 'download', bucket, name })
