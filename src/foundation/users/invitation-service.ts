/*
 * Lists, creates, resends and revokes the invitations to a store. The list comes from a database
 * function, while the three changes go to one edge function that tells them apart by `action`.
 * Each call sets the store context before its request and also sends the store's id along.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'

export async function getEmployeeInvitationsByStore(storeId: string) {
  await setStoreContext(storeId)
  const data = unwrap(await backendClient.rpc('list_user_invitations', { p_store_id: storeId }))
  // Callers can loop over the result even when the database function gives null.
  return data ?? []
}

export interface InvitationResult {
  /** False when the invitation stands but no mail went out. */
  emailed: boolean
}

export async function createUserInvitation(
  storeId: string,
  invitation: { email: string; name: string; role: string; avatar: string | null },
): Promise<InvitationResult> {
  await setStoreContext(storeId)
  return invokeEdgeFunction('user-invitations', { action: 'create', store_id: storeId, ...invitation })
}

export async function resendUserInvitation(storeId: string, inviteId: string): Promise<InvitationResult> {
  await setStoreContext(storeId)
  return invokeEdgeFunction('user-invitations', { action: 'resend', store_id: storeId, invite_id: inviteId })
}

export async function revokeUserInvitation(storeId: string, inviteId: string): Promise<void> {
  await setStoreContext(storeId)
  await invokeEdgeFunction('user-invitations', { action: 'revoke', store_id: storeId, invite_id: inviteId })
}
