/*
 * Answers the HTTP calls of storage clients. The handlers work out the bucket and name, settle
 * whether the caller or a signed token allows the action, and only then pass the work to the
 * modules for files, links and serving. Refusals are thrown at any depth and become JSON in one
 * error handler. Routes are tried in the order of their registration, so the specific addresses
 * must come before the general ones.
 */
import { type Context, Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { Unauthorized } from '../caller.ts'
import { httpErrorOf } from '../http-error-of.ts'
import { type Fields, isRecord, readBody, readJsonBody } from '../json.ts'
import { logFailure } from '../log.ts'
import {
  findAsWritten,
  findExisting,
  findReadable,
  mayTouch,
  notAllowed,
  ownerOf,
  ownPlace,
  requireEditor,
} from './file-access.ts'
import { bareType } from './file-types.ts'
import {
  BUCKETS,
  type Bucket,
  bucketOf,
  findFile,
  MAX_FILE_BYTES,
  type NewFile,
  nameTaken,
  removeFiles,
  StorageRefusal,
  saveFile,
} from './files.ts'
import { downloadLink, openDownloadLink, openUploadLink, uploadLink } from './links.ts'
import { serveFile } from './serve.ts'

/** A removal may name thousands of files. */
const MAX_JSON_BYTES = 2 * 1024 * 1024

/** A file and the form around it. */
const MOST_FORM_BYTES = MAX_FILE_BYTES + 100_000

/**
 * Longer wishes are cut to this: max-age=99999999 is stored as 31536000.
 */
const YEAR = 365 * 86400

/** How long browsers may keep the file, if the upload says so. */
const cacheSecondsOf = (text: unknown) =>
  typeof text === 'string' && /^\d+$/.test(text) ? Math.min(Number(text), YEAR) : undefined

/**
 * A body that can't be read as JSON counts as one without fields, so handlers check the type of
 * each field and fall back to a default.
 */
const readFields = (request: Request): Promise<Fields> =>
  readJsonBody(request, MAX_JSON_BYTES).catch(() => ({}))

/** The bucket and file name, decoded from the URL path. */
function place(request: Request, route: string): { bucket: Bucket; name: string } {
  // The pathname is still percent-encoded here. With the route "sign/",
  // /storage/v1/object/sign/media/a%20b/c.png leaves media/a%20b/c.png.
  const objectPath = new URL(request.url).pathname.split(`/storage/v1/object/${route}`)[1] ?? ''
  try {
    // Splitting comes before decoding, so an escaped slash can't shift the border between bucket
    // and name. The example above gives the bucket "media" and the name "a b/c.png".
    const [bucket, ...name] = objectPath.split('/').map(decodeURIComponent)
    return { bucket: bucketOf(bucket), name: name.join('/') }
  } catch (error) {
    // A stray percent sign, as in "50%.png", makes decodeURIComponent throw this.
    if (error instanceof URIError) throw new StorageRefusal(400, 'InvalidKey', 'The address is malformed')
    throw error
  }
}

/** The uploaded file: the raw body, or the unnamed part of a multipart form. */
async function receiveFile(request: Request) {
  // Without the header this is 0 and passes, so it only spares reading what is announced as too
  // large. The bytes that really arrive are counted later, in saveFile.
  const announcedSize = Number(request.headers.get('content-length'))
  if (announcedSize > MOST_FORM_BYTES)
    throw new StorageRefusal(413, 'Payload too large', 'The file is larger than allowed')
  const type = request.headers.get('content-type') ?? ''
  if (!type.startsWith('multipart/form-data')) {
    // A raw body stays a stream, so a large file goes to disk without being held in memory.
    return {
      type,
      body: request.body ?? new Uint8Array(),
      cacheSeconds: cacheSecondsOf(request.headers.get('cache-control')?.match(/max-age=(\d+)/)?.[1]),
    }
  }
  const body = await readBody(request, MOST_FORM_BYTES)
  // The header goes along because it carries the boundary that separates the parts of the form.
  const form = await new Response(body, { headers: { 'content-type': type } }).formData()
  const file = [...form.values()].find((value) => typeof value !== 'string')
  if (!file) throw new StorageRefusal(400, 'invalid_request', 'The form holds no file')
  return {
    type: file.type,
    body: file.stream(),
    cacheSeconds: cacheSecondsOf(form.get('cacheControl')),
  }
}

/** Signs addresses and serves them: whoever holds one may upload or read its file. */
function addSignedAddresses(app: Hono, backend: Backend): void {
  app.put('/object/upload/sign/*', async (c) => {
    const { bucket, name } = place(c.req.raw, 'upload/sign/')
    // The token stands in for the caller's rights, and it must name this very bucket and file.
    const expectedFile = await openUploadLink(backend, c.req.query('token'), bucket, name)
    const file = await receiveFile(c.req.raw)
    // Parameters don't count: "image/png; x=1" matches "image/png". A link without a type skips
    // this check, but saveFile still refuses unsupported types.
    if (expectedFile.contentType && bareType(expectedFile.contentType) !== bareType(file.type)) {
      throw new StorageRefusal(
        415,
        'invalid_mime_type',
        `This address takes a file of type ${expectedFile.contentType}`,
      )
    }
    // Owner, size and the right to replace come from the token, not from the request. The type is
    // set last because the link's may be empty.
    await saveFile(
      backend,
      { cacheSeconds: file.cacheSeconds, ...expectedFile, contentType: file.type },
      file.body,
    )
    return c.json({ Key: `${bucket}/${name}` })
  })

  app.post('/object/upload/sign/*', async (c) => {
    const { bucket, name } = place(c.req.raw, 'upload/sign/')
    const owner = await ownPlace(backend, c.req.raw, bucket, name)
    const replace = c.req.header('x-upsert') === 'true'
    // The right is checked before signing, since the later PUT doesn't ask for it again.
    if (replace) await requireEditor(backend, c.req.raw, owner)
    // Spares the client an upload that would fail. The name can still be taken before the PUT, so
    // saveFile checks again.
    if (!replace && (await findFile(backend.database, bucket, name))) throw nameTaken()
    return c.json({ url: await uploadLink(backend, { bucket, name, contentType: '', owner, replace }) })
  })

  app.post('/object/sign/*', async (c) => {
    const { bucket, name } = place(c.req.raw, 'sign/')
    const { expiresIn } = await readFields(c.req.raw)
    const file = await findReadable(backend, c.req.raw, bucket, name)
    // A missing, zero or negative time gives one hour.
    const seconds = typeof expiresIn === 'number' && expiresIn > 0 ? expiresIn : 3600
    return c.json({ signedURL: await downloadLink(backend, file.bucket, file.name, seconds) })
  })

  app.get('/object/sign/*', async (c) => {
    const { bucket, name } = place(c.req.raw, 'sign/')
    // This throws unless the token fits, before the file is looked up, so a bad link doesn't
    // reveal whether the file exists.
    await openDownloadLink(backend, c.req.query('token'), bucket, name)
    return serveFile(backend, await findExisting(backend, bucket, name), c.req.raw, false)
  })
}

/** Lists a folder and removes files. */
function addFolderRoutes(app: Hono, backend: Backend): void {
  app.post('/object/list/:bucket', async (c) => {
    const bucket = bucketOf(c.req.param('bucket'))
    const query = await readFields(c.req.raw)
    const prefix = typeof query.prefix === 'string' ? query.prefix.replace(/^\/+|(?<!\/)\/+$/g, '') : ''
    // The store's id must be a part of the prefix itself, as it is for uploads.
    await ownPlace(backend, c.req.raw, bucket, prefix)
    // The closing slash keeps the folder "abc" from also listing "abcd/x.png".
    return c.json(await listFiles(backend, bucket, prefix && `${prefix}/`, query))
  })

  app.delete('/object/:bucket', async (c) => {
    const bucket = bucketOf(c.req.param('bucket'))
    const { prefixes } = await readFields(c.req.raw)
    const names = Array.isArray(prefixes) ? prefixes.filter((name) => typeof name === 'string') : []
    const existingFiles = await findAsWritten(backend, bucket, names)
    // Every file is checked before the first is removed, so one refusal leaves them all in place.
    for (const file of existingFiles) {
      if (!(await mayTouch(backend, c.req.raw, ownerOf(file)))) throw notAllowed()
    }
    const removedFiles = await removeFiles(backend, existingFiles)
    // Files still in use are only marked for later, so the answer may name fewer than were
    // requested.
    return c.json(removedFiles.map((file) => ({ name: file.name, bucket_id: bucket, id: file.id })))
  })
}

/** Reads and writes one file. */
function addFileRoutes(app: Hono, backend: Backend): void {
  app.get('/object/public/*', async (c) => {
    const { bucket, name } = place(c.req.raw, 'public/')
    if (!BUCKETS[bucket].open) throw new StorageRefusal(404, 'not_found', 'Object not found')
    return serveFile(backend, await findExisting(backend, bucket, name), c.req.raw, true)
  })

  app.get('/object/authenticated/*', async (c) => {
    const { bucket, name } = place(c.req.raw, 'authenticated/')
    return serveFile(backend, await findReadable(backend, c.req.raw, bucket, name), c.req.raw, false)
  })

  app.get('/object/*', async (c) => {
    const { bucket, name } = place(c.req.raw, '')
    return serveFile(backend, await findReadable(backend, c.req.raw, bucket, name), c.req.raw, false)
  })

  app.on(['POST', 'PUT'], '/object/*', async (c) => {
    const { bucket, name } = place(c.req.raw, '')
    const owner = await ownPlace(backend, c.req.raw, bucket, name)
    // PUT always replaces, POST only with this header.
    const replace = c.req.method === 'PUT' || c.req.header('x-upsert') === 'true'
    // Comes before the body is read, so a refused upload isn't received first.
    if (replace) await requireEditor(backend, c.req.raw, owner)
    const { type, body, cacheSeconds } = await receiveFile(c.req.raw)
    const file: NewFile = { bucket, name, contentType: type, owner, cacheSeconds, replace }
    const storedFile = await saveFile(backend, file, body)
    return c.json({ Id: storedFile.id, Key: `${bucket}/${name}` })
  })
}

function errorResponse(error: Error, c: Context): Response {
  if (error instanceof StorageRefusal) {
    return c.json(
      { statusCode: String(error.status), error: error.error, message: error.message },
      error.status,
    )
  }
  if (error instanceof Unauthorized)
    return c.json({ statusCode: '401', error: 'Unauthorized', message: error.message }, 401)
  const refusal = httpErrorOf(error)
  if (refusal) {
    const { status, code, message } = refusal
    return Response.json({ statusCode: String(status), error: code, message }, { status })
  }
  // An upload aborted by the client is not a server error.
  if (!c.req.raw.signal.aborted) logFailure('storage', error)
  // The client gets a general message; the details go only to the log.
  return c.json({ statusCode: '500', error: 'internal', message: 'The file could not be handled' }, 500)
}

export function storageRoutes(backend: Backend): Hono {
  const app = new Hono()
  addSignedAddresses(app, backend)
  addFolderRoutes(app, backend)
  // The last of these match every other path.
  addFileRoutes(app, backend)
  app.all('*', () => {
    throw new StorageRefusal(404, 'not_found', 'There is no such storage address')
  })
  app.onError(errorResponse)
  return app
}

/** One level of a folder, folders as entries without an id. */
async function listFiles(backend: Backend, bucket: Bucket, prefix: string, query: Fields) {
  // The string "50", -1 and 2.5 all give the default.
  const wholeNumber = (value: unknown, otherwise: number) =>
    Number.isInteger(value) && Number(value) >= 0 ? Number(value) : otherwise
  const sort = isRecord(query.sortBy) ? query.sortBy : {}
  // The column goes into the SQL text, where no parameter can stand, so only these fixed names may
  // pass.
  const column = ['created_at', 'updated_at'].includes(String(sort.column)) ? String(sort.column) : 'name'
  // With the prefix "a/", the files a/x.png and a/b/y.png give "x.png" with its id and "b" without
  // one. Numbering the rows of each entry keeps one of them, a file before a folder of the same
  // name. Folders have no dates, so sorting by date puts them first in both directions.
  return backend.database.query(
    `select entry as name, id, created_at, updated_at, updated_at as last_accessed_at,
       case when id is not null then json_build_object('size', size, 'mimetype', content_type,
         'cacheControl', 'max-age=' || cache_seconds) end as metadata
     from (
       select split_part(rest, '/', 1) as entry,
         case when strpos(rest, '/') = 0 then id end as id,
         case when strpos(rest, '/') = 0 then created_at end as created_at,
         case when strpos(rest, '/') = 0 then updated_at end as updated_at, size, content_type, cache_seconds,
         row_number() over (partition by split_part(rest, '/', 1) order by strpos(rest, '/')) as n
       from (select *, substr(name, length($2) + 1) as rest from app.files where bucket = $1 and starts_with(name, $2)) f
     ) entries
     where n = 1 and strpos(lower(entry), lower($3)) > 0
     order by ${column} ${sort.order === 'desc' ? 'desc' : 'asc'} nulls first limit $4 offset $5`,
    [
      bucket,
      prefix,
      typeof query.search === 'string' ? query.search : '',
      wholeNumber(query.limit, 100),
      wholeNumber(query.offset, 0),
    ],
  )
}
