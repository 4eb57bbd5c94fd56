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

export interface NewAccount {
  email: string
  password: string
  /** Given in a request to join, which doesn't tell before the code is right that the address has an account. */
  joinsAs?: string
}

const bodyOf = ({ email, password, joinsAs }: NewAccount) => ({
  email,
  password,
  ...(joinsAs !== undefined && { purpose: 'join', name: joinsAs }),
})

/** Mails a code to someone new, unless the address or the password is refused. */
export async function sendSignupVerificationCode(
  account: NewAccount,
  fallback = 'Could not send the verification code. Please try again.',
): Promise<void> {
  await callSignupVerification({ action: 'send', ...bodyOf(account) }, fallback)
}

/** Whether the request was refused because the address has an account already. */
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
export async function verifySignupCode(account: NewAccount, code: string): Promise<string> {
  try {
    const answer = await callSignupVerification({ action: 'verify', code, ...bodyOf(account) }, NOT_VERIFIED)
    if (answer.verified) return answer.agency_id ?? ''
  } catch (cause) {
    if (cause instanceof Error && isAccountTaken(cause)) throw cause
    const message = cause instanceof EdgeFunctionError && CODE_ERRORS[cause.code ?? '']
    if (message) throw new Error(message, { cause })
  }
  throw new Error(NOT_VERIFIED)
}
