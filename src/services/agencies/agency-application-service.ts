/*
 * Sends an agency's application to the backend and proves by a mailed code that the applicant owns
 * the address. The expected order is to send a code, verify it, then submit, since the backend
 * refuses an unverified address. The two halves report failure differently: submission passes the
 * RPC response through `unwrap`, while both code calls share one helper that turns failures into a
 * result with `ok: false`. No state is kept here between the steps, so the caller carries the
 * address from one to the next.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { readEdgeErrorBody } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { PAGE_ID } from '@/foundation/runtime/page-id'

export const AGENCY_EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
export const AGENCY_CLIENT_COUNT_OPTIONS = [
  'Just me / a handful',
  '5 – 20 clients',
  '20 – 50 clients',
  '50 – 200 clients',
  'Over 200 clients',
]
const AGENCY_TERMS_VERSION = 'reseller-v1'

export interface AgencyApplication {
  applicant_name: string
  applicant_email: string
  business_name: string
  country?: string | null
  phone?: string | null
  desired_slug?: string | null
  business_details?: Record<string, string>
  terms_version?: string
}

/** Files an application; the backend demands that its address was verified. */
export async function submitAgencyApplication(application: AgencyApplication): Promise<string> {
  // Omitted optional fields go out as explicit nulls. `??` replaces only null and undefined, so an
  // empty string from a form is sent as it stands.
  return unwrap(
    await backendClient.rpc('submit_agency_application', {
      p_applicant_name: application.applicant_name,
      p_applicant_email: application.applicant_email,
      p_business_name: application.business_name,
      p_country: application.country ?? null,
      p_phone: application.phone ?? null,
      p_desired_slug: application.desired_slug ?? null,
      p_business_details: application.business_details ?? null,
      p_terms_version: application.terms_version ?? AGENCY_TERMS_VERSION,
    }),
  )
}

export interface VerificationResult {
  ok: boolean
  verified?: boolean
  error?: string
  code?: string
}

/** Bypasses `invokeEdgeFunction`: a mistyped code doesn't belong in the system error log. */
async function callVerification(body: Record<string, string>, fallback: string): Promise<VerificationResult> {
  try {
    const { data, error } = await backendClient.functions.invoke<VerificationResult>(
      'application-verify-email',
      { body: { ...body, page: PAGE_ID } },
    )
    // The strict comparisons turn a missing body or field into false. A reply without `ok`
    // therefore gives `ok: false` with no `error`, and callers need their own text for that case.
    if (!error) return { ok: data?.ok === true, verified: data?.verified === true }
    // The refusal body is unchecked input, so each field is used only if it is a string; otherwise
    // the message comes from the error itself and `code` stays undefined.
    const refusal: { error?: unknown; code?: unknown } = (await readEdgeErrorBody(error)) ?? {}
    return {
      ok: false,
      error: typeof refusal.error === 'string' ? refusal.error : getErrorMessage(error, fallback),
      code: typeof refusal.code === 'string' ? refusal.code : undefined,
    }
  } catch (error) {
    return { ok: false, error: getErrorMessage(error, fallback) }
  }
}

export const sendApplicationEmailCode = (email: string, purpose: 'agency') =>
  callVerification({ action: 'send', email, purpose }, 'Could not send the verification code')

export const verifyApplicationEmailCode = (email: string, purpose: 'agency', code: string) =>
  callVerification({ action: 'verify', email, purpose, code }, 'Could not verify the code')
