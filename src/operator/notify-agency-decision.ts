import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'

/** Has the agency's notice to its applicant prepared. A failure is logged as a system error; the decision stands. */
export async function notifyAgencyDecision(
  subject_kind: 'b2b_conversion' | 'supplier_application',
  subject_id: string,
  decision: 'approved' | 'rejected' | 'needs_clarification',
  reason?: string,
): Promise<void> {
  const body = { action: 'prepare', subject_kind, subject_id, decision, reason: reason || null }
  await invokeEdgeFunction('agency-decision-notify', body).catch(() => undefined)
}
