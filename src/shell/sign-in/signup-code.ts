import { backendClient } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError, readEdgeErrorBody } from '@/foundation/backend/edge-functions'
import { PAGE_ID } from '@/foundation/runtime/page-id'

/** Bypasses `invokeEdgeFunction`: a mistyped code doesn't belong in the system error log. */
async function callSignupVerification(
  body: Record<string, string>,
  fallback: string,
): Promise<{ verified?: boolean; agency_id?: string }> {
  const { data, error } = await backendClient.functions.invoke('merchant-signup-verify', {
    body: { ...body, page: PAGE_ID },
  })
  if (!error) return data
  const refusal: { error?: string; code?: string } = (await readEdgeErrorBody(error)) ?? {}
  const message = refusal.error || getErrorMessage(error, fallback)
  throw new EdgeFunctionError(message, refusal.code)
}

/** Mails a code to someone new, unless the address or the password is refused. */
export async function sendSignupVerificationCode(
  email: string,
  password: string,
  fallback = 'Could not send the verification code. Please try again.',
): Promise<void> {
  await callSignupVerification({ action: 'send', email, password }, fallback)
}

/** Whether no code was sent because the address has an account already. */
export const isAccountTaken = (error: Error) => error instanceof EdgeFunctionError && error.code === 'exists'

const NOT_VERIFIED = 'Could not verify the code. Please try again.'
const CODE_ERRORS: Record<string, string> = {
  bad_code: 'That code is incorrect.',
  expired: 'Code expired — resend.',
  locked: 'Too many attempts — resend.',
  no_code: 'Please request a new code.',
  no_user: 'Please request a new code.',
}

/** Creates the account if the code is right. Returns the agency that its store belongs to, or ''. */
export async function verifySignupCode(email: string, password: string, code: string): Promise<string> {
  try {
    const answer = await callSignupVerification({ action: 'verify', email, code, password }, NOT_VERIFIED)
    if (answer.verified) return answer.agency_id ?? ''
  } catch (cause) {
    const known = cause instanceof EdgeFunctionError && CODE_ERRORS[cause.code ?? '']
    if (known) throw new Error(known, { cause })
  }
  throw new Error(NOT_VERIFIED)
}
