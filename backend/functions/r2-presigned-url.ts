/*
 * Decides whether a person may upload one file, and where it goes, then hands out an address for
 * that upload. The body either names a scope, resolved by `scopeTarget`, or a store with perhaps
 * one of its records, resolved by `recordTarget`. Both yield a folder and an owner after checking
 * the caller's rights. `presign` then checks type, size and free space against that target, and
 * only builds the key and the address once all of it has passed.
 */
import { randomBytes } from 'node:crypto'
import { type EdgeCall, type EdgeFunction, HttpError, requireUserId } from '../server/edge-function.ts'
import { bareType, kindOfType, PHOTOS, safeFileName } from '../server/storage/file-types.ts'
import {
  type Bucket,
  MAX_FILE_BYTES,
  type Owner,
  requireDiskSpace,
  requireRoom,
} from '../server/storage/files.ts'
import { uploadAddress } from '../server/storage/links.ts'
import { isUuid } from '../server/uuid.ts'

const MB = 1024 * 1024
const YEAR = 365 * 86400

/**
 * The rules for one kind of upload. Where a field is left out, `presign` falls back to the `media`
 * bucket, the types that `kindOfType` knows and `MAX_FILE_BYTES`.
 */
interface Scope {
  /**
   * Selects the check in `scopeTarget`. It is not always who ends up owning the file: a
   * receivable's file belongs to its store, and an application's to the caller.
   */
  owner: 'store' | 'receivable' | 'caller' | 'agency' | 'application'
  bucket?: Bucket
  types?: string[]
  limit?: number
}

/**
 * The key also begins the folder, so renaming one changes where its new files are put.
 */
const SCOPES: Record<string, Scope> = {
  'store-logo': { owner: 'store', types: PHOTOS, limit: 5 * MB },
  'user-avatars': { owner: 'caller', types: PHOTOS, limit: 2 * MB },
  lookbooks: { owner: 'store' },
  'product-images': { owner: 'store' },
  'ai-media-reference': { owner: 'store' },
  'subcategory-media': { owner: 'store' },
  'promotion-media': { owner: 'store' },
  'campaign-media': { owner: 'store' },
  'collection-media': { owner: 'store' },
  returns: { owner: 'store' },
  invoices: { owner: 'receivable' },
  onboarding: { owner: 'caller' },
  kyb: { owner: 'agency', bucket: 'documents' },
  'agency-taxonomy': { owner: 'agency' },
  'dev-apps': { owner: 'application', types: PHOTOS, limit: 5 * MB },
}

/** The records that a store's file may belong to, by the field that names them, the first one given winning. */
const RECORDS = {
  variant_id: 'product_variants',
  product_id: 'products',
  category_id: 'categories',
  subcategory_id: 'subcategories',
  promotion_id: 'promotions',
  campaign_id: 'campaigns',
  collection_id: 'product_collections',
}

interface Target extends Omit<Scope, 'owner'> {
  /** The folder, which begins with the scope or the kind of record. */
  folder: string
  owner: Owner
}

const notYours = () => new HttpError('forbidden', 'You may not upload files here.', 403)

/**
 * Evaluates a condition with the caller's own database rights. `sql` becomes part of the
 * statement, so it must be fixed text, with input passed in `values`. A null result counts as no.
 */
async function holds(call: EdgeCall, sql: string, values: unknown[]): Promise<boolean> {
  const [answer] = await call.asCaller((inside) =>
    inside.query<{ yes: boolean }>(`select ${sql} as yes`, values),
  )
  return answer?.yes === true
}

/**
 * Gives a folder such as `product-variants/<store>/<id>`, or `stores/<store>` when the body names
 * no record.
 */
async function recordTarget(call: EdgeCall, store: unknown): Promise<Target> {
  // The format is checked first, because Postgres would fail on text that is not a UUID.
  if (!isUuid(store) || !(await holds(call, 'app.may($1)', [store]))) throw notYours()
  for (const [field, table] of Object.entries(RECORDS)) {
    const id = call.body[field]
    // An empty field counts as not given. A field that is filled in wrongly ends in a 404 and does
    // not fall through to the next one.
    if (id === undefined || id === null || id === '') continue
    // The table name comes from `RECORDS`, never from the body. The `store_id` condition makes
    // another store's record look absent.
    const [record] = isUuid(id)
      ? await call.backend.database.query(`select from ${table} where id = $1 and store_id = $2`, [id, store])
      : []
    if (!record) throw new HttpError('not_found', 'The record that this file belongs to was not found.', 404)
    return { folder: `${table.replaceAll('_', '-')}/${store}/${id}`, owner: { store } }
  }
  return { folder: `stores/${store}`, owner: { store } }
}

async function scopeTarget(call: EdgeCall, name: string, caller: string): Promise<Target> {
  // A plain lookup would also find inherited names such as `constructor`.
  const scope = Object.hasOwn(SCOPES, name) ? SCOPES[name] : undefined
  if (!scope) throw new HttpError('unknown_scope', 'This kind of upload is not known.')
  const id = call.body.owner_id
  // `owner` comes after the spread so that it replaces the scope's word of the same name with the
  // actual owner.
  const target = (folder: unknown, owner: Owner): Target => ({ ...scope, folder: `${name}/${folder}`, owner })

  if (scope.owner === 'caller') {
    // The id may be left out here, but if given it has to be the caller's own.
    if (id && id !== caller) throw notYours()
    return target(caller, { person: caller })
  }
  if (scope.owner === 'application') {
    // An application that is not saved yet has an id like `new-17`, which no table knows. It is
    // accepted from developers only; other ids must match an application or client of the caller.
    const isDraft = typeof id === 'string' && /^new-\d+$/.test(id)
    const isOwnApplication = `exists (select from mv_connect_applications where id::text = $1 and applicant_user_id = $2)
      or exists (select from mv_connect_clients where client_id = $1 and applicant_user_id = $2)`
    const developer = `exists (select from users where id = $2 and is_developer)`
    // The ids are compared as text, so an absent or malformed one finds nothing instead of raising
    // a cast error.
    const [answer] = await call.backend.database.query<{ yes: boolean }>(
      `select ($3 and ${developer}) or ${isOwnApplication} as yes`,
      [String(id), caller, isDraft],
    )
    if (!answer?.yes) throw notYours()
    return target(caller, { person: caller })
  }
  // The remaining owners are found by `owner_id`, so from here on it is required.
  if (!isUuid(id)) throw notYours()
  if (scope.owner === 'agency') {
    if (!(await holds(call, 'app.owns_files(null, null, $1)', [id]))) throw notYours()
    return target(id, { agency: id })
  }
  const [receivable] =
    scope.owner === 'receivable'
      ? await call.backend.database.query<{ store_id: string }>(
          `select store_id from collections where id = $1`,
          [id],
        )
      : []
  // For a receivable the id leads to its store. If no receivable has that id, it is taken as the
  // store's own id, and the check below decides in both cases.
  const store = receivable?.store_id ?? id
  if (!(await holds(call, 'app.may($1)', [store]))) throw notYours()
  return target(store, { store })
}

/** Gives out an address that takes one file, for the record or purpose that the body names. */
const presign: EdgeFunction = async (call) => {
  const caller = requireUserId(call)
  const { filename, content_type, file_size, scope, store_id } = call.body
  if (typeof content_type !== 'string' || typeof file_size !== 'number' || !Number.isInteger(file_size))
    throw new HttpError('invalid_request', 'The upload needs a file name, a type and a size.')
  const target =
    typeof scope === 'string' && scope
      ? await scopeTarget(call, scope, caller)
      : await recordTarget(call, store_id)

  // A scope's own list replaces the general check and does not add to it.
  if (target.types ? !target.types.includes(bareType(content_type)) : !kindOfType(content_type)) {
    throw new HttpError('unsupported_media_type', 'This type of file is not supported.', 415)
  }
  const limit = target.limit ?? MAX_FILE_BYTES
  // The limit itself is still allowed: a logo of 5242880 bytes passes, and one byte more is
  // refused as larger than 5 MB.
  if (file_size > limit)
    throw new HttpError('file_too_large', `The file is larger than ${limit / MB} MB.`, 413)
  if (file_size <= 0) throw new HttpError('empty_file', 'The file is empty.')

  await requireRoom(call.backend, target.owner, file_size)
  // Local disk space matters only when no bucket is configured.
  if (!call.backend.settings.bucket) await requireDiskSpace(call.backend, file_size)

  const bucket = target.bucket ?? 'media'
  const name = safeFileName(typeof filename === 'string' ? filename : '', content_type)
  // Nine random bytes make 12 characters without padding, so two uploads of `a.png` get different
  // keys.
  const key = `${target.folder}/${randomBytes(9).toString('base64url')}/${name}`
  const address = await uploadAddress(call.backend, {
    bucket,
    name: key,
    contentType: content_type,
    size: file_size,
    owner: target.owner,
    // Every upload has a unique name, so its content never changes.
    cacheSeconds: YEAR,
  })
  const base = `${call.backend.settings.publicUrl}/storage/v1`
  // Files in `documents` get an address under `authenticated`, so `public_url` is not open to
  // everyone for them.
  return {
    presigned_url: address,
    public_url: `${base}/object/${bucket === 'documents' ? 'authenticated' : 'public'}/${bucket}/${key}`,
    r2_key: key,
  }
}

export default presign
