/*
 * Answers a request for a stored file. The headers are built first, a matching etag ends the
 * request with 304, and only then is the range worked out and the bytes read from the file store.
 * An unsatisfiable range or absent bytes reach the caller as a thrown StorageRefusal. Who may read
 * the file has to be settled before the call, as `open` only picks public or private caching.
 */
import type { Backend } from '../backend.ts'
import type { ByteRange } from './file-store.ts'
import { fileStoreOf } from './file-store-of.ts'
import { kindOfType } from './file-types.ts'
import { StorageRefusal, type StoredFile } from './files.ts'

/** The requested byte range, or null for the whole file. */
function wantedPart(header: string | null, size: number): ByteRange | null {
  const [, from = '', to = ''] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? []
  // Any other form, such as a list of several ranges, also gets the whole file.
  if (!from && !to) return null
  // Without a first number the second counts back from the end: `bytes=-2` of 6 bytes gives 4 to
  // 5.
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  if (start > end) throw new StorageRefusal(416, 'InvalidRange', 'The requested range is not satisfiable')
  return { start, end }
}

/** Serves a file with headers that keep it from running as a page of this origin. */
export async function serveFile(
  backend: Backend,
  file: StoredFile,
  request: Request,
  open: boolean,
): Promise<Response> {
  const download = new URL(request.url).searchParams.get('download')
  const isShownInline =
    kindOfType(file.content_type) !== 'document' || file.content_type === 'application/pdf'
  // An empty `?download=` still forces a download, under the last part of the stored name.
  const name = download || file.name.split('/').at(-1) || 'file'
  const headers = new Headers({
    'content-type': file.content_type,
    'x-content-type-options': 'nosniff',
    'content-disposition': `${isShownInline && download === null ? 'inline' : 'attachment'}; filename*=UTF-8''${encodeURIComponent(name)}`,
    'cache-control': `${open ? 'public' : 'private'}, max-age=${file.cache_seconds}`,
    'accept-ranges': 'bytes',
    etag: `"${file.file}"`,
    'last-modified': new Date(file.updated_at).toUTCString(),
  })
  if (file.content_type === 'image/svg+xml') {
    headers.set('content-security-policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox")
  }
  if (request.headers.get('if-none-match') === headers.get('etag'))
    return new Response(null, { status: 304, headers })

  const part = wantedPart(request.headers.get('range'), file.size)
  const store = fileStoreOf(backend.settings)
  const body = request.method === 'HEAD' ? null : await store.read(file.file, part)
  // HEAD reads no bytes, so a lost file is noticed only by asking the store.
  if (!body && !(await store.has(file.file))) throw new StorageRefusal(404, 'not_found', 'Object not found')
  headers.set('content-length', String(part ? part.end - part.start + 1 : file.size))
  if (part) headers.set('content-range', `bytes ${part.start}-${part.end}/${file.size}`)
  return new Response(body, { status: part ? 206 : 200, headers })
}
