/*
 * Reads supplier applications and invites and sends the operator's decisions about them. Reads go
 * through query options whose keys share one prefix, so one invalidation reaches both lists.
 * Approve, reject, resend and revoke pass through a single edge function wrapper, while a
 * clarification request calls a database function directly.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { saveFile } from '@/foundation/files/save-file'
import { type ClosedStore, withClosedStores } from './closed-stores'

/**
 * closed_stores is not part of the table row; withClosedStores supplies it after the fetch, so a
 * row selected directly does not satisfy this type.
 */
export type SupplierApplication = Row<'b2b_supplier_applications'> & { closed_stores: ClosedStore[] }
export type SupplierInvite = Row<'b2b_supplier_invites'>

/**
 * Every query key here must begin with this prefix, or the mutations that invalidate it will miss
 * that query.
 */
export const SUPPLIERS_KEY = ['operator', 'suppliers']

/**
 * Keeps the part after the last slash: "a/b/tax.pdf" gives "tax.pdf", and a name without a slash
 * is returned whole.
 */
export const documentFileName = (name: string) => name.split('/').at(-1) ?? name

/**
 * The newest rows come first and the cap applies after that order, so when there are more matches
 * than the cap, the oldest are the ones left out.
 */
export async function listSupplierApplications(status: SupplierApplication['status'] | '') {
  const rows = backendClient.from('b2b_supplier_applications').select('*')
  const filtered = status ? rows.eq('status', status) : rows
  return withClosedStores(
    unwrap(await filtered.order('created_at', { ascending: false }).limit(DEFAULT_QUERY_CAP)),
  )
}

/**
 * The status is part of the key, so each filter has its own cache entry and switching cannot show
 * one filter's rows under another.
 */
export const supplierApplicationsQuery = (status: SupplierApplication['status'] | '') =>
  queryOptions({
    queryKey: [...SUPPLIERS_KEY, 'applications', status],
    queryFn: () => listSupplierApplications(status),
  })

/**
 * Storage reports failure in the result, so the error is thrown here for the calling mutation to
 * see it. The saved file takes its short name from the path and its type from the downloaded data.
 */
export async function downloadApplicantDocument(name: string): Promise<void> {
  const storage = await backendClient.storage()
  const { data, error } = await storage.from('documents').download(name)
  if (error) throw error
  saveFile(new File([data], documentFileName(name), { type: data.type }))
}

export async function listSupplierInvites(status: SupplierInvite['status'] | '') {
  const rows = backendClient.from('b2b_supplier_invites').select('*')
  const filtered = status ? rows.eq('status', status) : rows
  return unwrap(await filtered.order('created_at', { ascending: false }).limit(DEFAULT_QUERY_CAP))
}

export const supplierInvitesQuery = (status: SupplierInvite['status'] | '') =>
  queryOptions({
    queryKey: [...SUPPLIERS_KEY, 'invites', status],
    queryFn: () => listSupplierInvites(status),
  })

/**
 * Failures are rethrown with a message suited to display, and the original error is kept as the
 * cause for debugging.
 */
async function callSupplierOnboarding(action: string, params: Record<string, unknown>): Promise<void> {
  try {
    await invokeEdgeFunction('b2b-supplier-onboarding', { action, ...params }, { skipLog: true })
  } catch (cause) {
    throw new Error(getEdgeErrorMessage(cause, `b2b-supplier-onboarding ${action} failed`), { cause })
  }
}

export const approveSupplierApplication = (application_id: string) =>
  callSupplierOnboarding('approve', { application_id })
/**
 * An empty reason is sent as null, so the function receives either real text or no reason at all.
 */
export const rejectSupplierApplication = (application_id: string, reason: string) =>
  callSupplierOnboarding('reject', { application_id, reason: reason || null })
export const resendSupplierInvite = (invite_id: string) => callSupplierOnboarding('resend', { invite_id })
export const revokeSupplierInvite = (invite_id: string) => callSupplierOnboarding('revoke', { invite_id })

export async function requestSupplierClarification(id: string, reason: string): Promise<void> {
  unwrap(
    await backendClient.rpc('brellix_request_supplier_clarification', {
      p_application_id: id,
      p_reason: reason,
    }),
  )
}
