/*
 * Asks the backend about the token of an invitation link and turns the answer into either the
 * invitation's details or a reason for refusal. The reasons are the keys of the table of texts.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

/** Why an invitation opens no store. */
export const SUPPLIER_INVITE_ERRORS: Record<string, string> = {
  not_found: "This invite link isn't valid. Please use the link from your approval email.",
  expired: "This invite link has expired. Reply to your approval email and we'll send a fresh one.",
  accepted: 'This invite has already been used to set up a store.',
  revoked: 'This invite has been withdrawn. Please contact us if you think this is a mistake.',
  invalid: "This invite link isn't valid.",
}

/**
 * `valid` tells the two shapes apart: the details can be read only after it was found true, the
 * reason only after false.
 */
export type SupplierInvitation =
  | { valid: false; reason: string }
  | { valid: true; email: string; businessName: string; vendorType: string; hasAccount: boolean }

/** Throws when it gets no answer: the link may well be good. */
export async function checkSupplierInvitation(token: string): Promise<SupplierInvitation> {
  // Without a token no request is made.
  if (!token) return { valid: false, reason: 'not_found' }
  const [invitation] = unwrap(await backendClient.rpc('validate_supplier_invite', { p_token: token }))
  // No row at all counts as a refusal too. A missing or empty reason becomes 'invalid', so there
  // is a text for it.
  if (!invitation?.valid) return { valid: false, reason: invitation?.reason || 'invalid' }
  // Absent details become '', which callers can test simply as false.
  return {
    valid: true,
    email: invitation.applicant_email ?? '',
    businessName: invitation.business_name ?? '',
    vendorType: invitation.vendor_type ?? '',
    hasAccount: invitation.has_account === true,
  }
}
