import { backendClient } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { readEdgeErrorBody } from '@/foundation/backend/edge-functions'

interface Refusal {
  error?: string
  code?: string
}

export interface CodeSent extends Refusal {
  ok: boolean
}

export interface CodeVerified extends Refusal {
  ok: boolean
  verified: boolean
  /** The agency that the new store belongs to, or empty. */
  agencyId: string
}

/** Refusals belong to the day's work here: they are shown, not reported. */
async function ask<Answer>(body: Record<string, string>, fallback: string): Promise<Answer | Refusal> {
  try {
    const { data, error } = await backendClient.functions.invoke<Answer>('merchant-signup-verify', { body })
    if (!error) return data ?? {}
    const refusal: Refusal = (await readEdgeErrorBody(error)) ?? {}
    return { error: refusal.error || getErrorMessage(error, fallback), code: refusal.code }
  } catch (failure) {
    return { error: getErrorMessage(failure, fallback) }
  }
}

/** Mails a code to someone new, unless the address or the password is refused. */
export async function sendSignupVerificationCode(email: string, password: string): Promise<CodeSent> {
  const answer = await ask<{ ok: boolean }>(
    { action: 'send', email, password },
    'Could not send the verification code',
  )
  return 'ok' in answer ? { ok: answer.ok } : { ok: false, ...answer }
}

/** Opens the account with this password if the code is right. */
export async function verifySignupCode(email: string, code: string, password: string): Promise<CodeVerified> {
  const answer = await ask<{ ok: boolean; verified: boolean; agency_id?: string }>(
    { action: 'verify', email, code, password },
    'Could not verify the code',
  )
  if (!('ok' in answer)) return { ok: false, verified: false, agencyId: '', ...answer }
  return { ok: answer.ok === true, verified: answer.verified === true, agencyId: answer.agency_id ?? '' }
}
