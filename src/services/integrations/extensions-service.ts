/*
 * Reads and changes a store's extensions through one backend function, which is told by an action
 * name what to do. Each call sets the store context first and rewords failures into messages fit
 * to show, keeping the original error as the cause. The query builders put the store id at the
 * front of their keys, so stores don't share cached answers. Secrets take a separate backend
 * function but follow the same steps.
 */
import { queryOptions } from '@tanstack/react-query'
import { setStoreContext } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Extension, ExtensionDraft, ExtensionTestResult, SecretRef } from './extension-catalogue'

/**
 * The list leaves out code, definition, endpoint and secret references; whoever needs those must
 * fetch the single extension.
 */
export type ListedExtension = Omit<
  Extension,
  'code' | 'definition' | 'endpoint_url' | 'endpoint_secret_vault_id' | 'secret_refs'
>

export interface ExtensionList {
  extensions: ListedExtension[]
  selections: { interface: string; extension_id: string | null }[]
}

export interface ExtensionRun {
  id: string
  /**
   * Plain text, not the fixed set of outcomes that a trial run has.
   */
  status: string
  trigger: string | null
  duration_ms: number | null
  created_at: string
  error: string | null
  output: unknown
  log: string[] | null
}

/** The queries to invalidate when an extension changes: the list, and the till's providers. */
export const AGENCY_APPS_KEY = ['agency-apps']
/**
 * These carry no store id, while the query keys built here begin with one, so the id has to be put
 * in front before they match.
 */
export const EXTENSION_KEYS = [
  ['extensions'],
  AGENCY_APPS_KEY,
  ['payment-providers'],
  ['custom-tax-provider'],
]

/**
 * Takes the fallback first and returns a handler for a promise's catch. It always throws, so a
 * failed call stays rejected and never resolves to undefined.
 */
const inWords = (fallback: string) => (error: unknown) => {
  throw new Error(getEdgeErrorMessage(error, fallback), { cause: error })
}

/**
 * The extra fields are spread last and would replace a store id or action of the same name, so
 * they must not use those names.
 */
async function callExtensionsManage<Answer>(storeId: string, action: string, fields = {}): Promise<Answer> {
  await setStoreContext(storeId)
  return invokeEdgeFunction<Answer>(
    'extensions-manage',
    { storeId, action, ...fields },
    { skipLog: true },
  ).catch(inWords('Extension action failed'))
}

const listExtensions = (storeId: string) => callExtensionsManage<ExtensionList>(storeId, 'list')

export const extensionsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'extensions'], queryFn: () => listExtensions(storeId) })

export const getExtension = async (storeId: string, id: string) =>
  (await callExtensionsManage<{ extension: Extension }>(storeId, 'get', { id })).extension

/** Not kept, so that the editor never opens on an old version. */
export const extensionQuery = (storeId: string, id: string) =>
  queryOptions({ queryKey: [storeId, 'extension', id], queryFn: () => getExtension(storeId, id), gcTime: 0 })

/** `id` is the idempotency key. */
export const createExtension = (storeId: string, newExtension: { id: string; extension: ExtensionDraft }) =>
  callExtensionsManage(storeId, 'create', newExtension)

export const updateExtension = (storeId: string, change: { id: string; patch: ExtensionDraft }) =>
  callExtensionsManage(storeId, 'update', change)

/**
 * Accepts the name along with the id, but sends only the id.
 */
export const deleteExtension = (storeId: string, { id }: Pick<Extension, 'id' | 'name'>) =>
  callExtensionsManage(storeId, 'delete', { id })

export const toggleExtension = (storeId: string, change: { id: string; enabled: boolean }) =>
  callExtensionsManage(storeId, 'toggle', change)

/** A null `extension_id` chooses the built-in provider. */
export const selectProvider = (storeId: string, choice: ExtensionList['selections'][number]) =>
  callExtensionsManage(storeId, 'select_provider', { ...choice, environment: 'production' })

const listExtensionRuns = async (storeId: string, id: string, limit = 50) =>
  (await callExtensionsManage<{ runs: ExtensionRun[] }>(storeId, 'runs', { extension_id: id, limit })).runs

/**
 * Uses the default limit of 50 runs, and counts as stale at once, so a view that mounts again asks
 * for newer runs.
 */
export const extensionRunsQuery = (storeId: string, id: string) =>
  queryOptions({
    queryKey: [storeId, 'extension-runs', id],
    queryFn: () => listExtensionRuns(storeId, id),
    staleTime: 0,
  })

export async function testRunExtension(storeId: string, trial: { extension_id: string; input: unknown }) {
  // The environment comes after the spread, so nothing in the trial can turn a test into a
  // production run.
  const fields = { ...trial, environment: 'sandbox' }
  return (await callExtensionsManage<{ result: ExtensionTestResult }>(storeId, 'test_run', fields)).result
}

/** Stores a secret. Attaching the reference to an extension is the caller's next write. */
export async function saveExtensionSecret(
  storeId: string,
  secret: { alias: string; secret: string },
): Promise<SecretRef> {
  await setStoreContext(storeId)
  return invokeEdgeFunction<SecretRef>('encrypt-extension-credential', { storeId, ...secret }).catch(
    inWords('Failed to save secret'),
  )
}
