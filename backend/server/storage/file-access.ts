import type { Backend } from '../backend.ts'
import { callerOf } from '../caller.ts'
import { asCaller } from '../database/database.ts'
import { isUuid } from '../uuid.ts'
import {
  BUCKETS,
  type Bucket,
  findFile,
  findFiles,
  type Owner,
  StorageRefusal,
  type StoredFile,
} from './files.ts'

const EDITORS = ['manage_inventory', 'manage_settings', 'manage_cms', 'manage_campaigns', 'manage_ecommerce']

export const notAllowed = () =>
  new StorageRefusal(403, 'Unauthorized', 'You may only change files of a store that you belong to')

export const ownerOf = ({ store_id, person_id, agency_id }: StoredFile): Owner => ({
  store: store_id,
  person: person_id,
  agency: agency_id,
})

/** Whether the caller owns files of this owner or, only `reading`, may see them as an operator. */
export async function mayTouch(
  backend: Backend,
  request: Request,
  owner: Owner,
  reading = false,
): Promise<boolean> {
  const caller = await callerOf(request, backend)
  const [answer] = await asCaller(backend.database, caller, null, (inside) =>
    inside.query<{ may: boolean }>(
      `select app.owns_files($1, $2, $3, not $4::boolean) or ($4::boolean and (app.is_operator('merchant_admin')
         or $1::uuid is null and app.is_operator('agency_admin'))) as may`,
      [owner.store ?? null, owner.person ?? null, owner.agency ?? null, reading],
    ),
  )
  return answer?.may === true
}

/** A client writes into its own store's folder: the first part of the name that is an id names the store. */
export async function ownPlace(
  backend: Backend,
  request: Request,
  bucket: Bucket,
  name: string,
): Promise<Owner> {
  const owner = { store: name.split('/').find(isUuid) ?? null }
  if (bucket !== 'store-assets' || !(await mayTouch(backend, request, owner))) throw notAllowed()
  return owner
}

/** Pages go on showing the address of a replaced picture, so that takes the right to change what they show. */
export async function requireEditor(backend: Backend, request: Request, { store }: Owner): Promise<void> {
  const [answer] = await asCaller(backend.database, await callerOf(request, backend), null, (inside) =>
    inside.query<{ may: boolean }>('select app.may($1, variadic $2) as may', [store, EDITORS]),
  )
  if (!answer?.may)
    throw new StorageRefusal(403, 'Unauthorized', 'Your role does not allow replacing files of the store')
}

export async function findExisting(backend: Backend, bucket: Bucket, name: string) {
  const file = await findFile(backend.database, bucket, name)
  if (!file) throw new StorageRefusal(404, 'not_found', 'Object not found')
  return file
}

/** A file that the caller may read; any other is reported as not found. */
export async function findReadable(backend: Backend, request: Request, bucket: Bucket, name: string) {
  const file = await findExisting(backend, bucket, name)
  if (!BUCKETS[bucket].open && !(await mayTouch(backend, request, ownerOf(file), true)))
    throw new StorageRefusal(404, 'not_found', 'Object not found')
  return file
}

function decoded(name: string): string {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

/** Those of the named files that exist. Clients take the names from URLs without decoding them. */
export async function findAsWritten(
  backend: Backend,
  bucket: Bucket,
  names: string[],
): Promise<StoredFile[]> {
  const files = await findFiles(backend.database, bucket, names)
  const foundNames = new Set(files.map(({ name }) => name))
  const escapedNames = names.filter((name) => name.includes('%') && !foundNames.has(name))
  return [...files, ...(await findFiles(backend.database, bucket, escapedNames.map(decoded)))]
}
