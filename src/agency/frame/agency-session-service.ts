import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { callAgencyFunction } from '@/services/agencies/agency-service'

async function needsSignInCode(agencyId: string): Promise<boolean> {
  const [required, session] = await Promise.all([
    backendClient.rpc('agency_session_required', { p_agency_id: agencyId }),
    backendClient.rpc('has_agency_session', { p_agency_id: agencyId, p_user_id: null }),
  ])
  return unwrap(required) && !unwrap(session)
}

/** Asked once each time that the console opens. */
export const needsSignInCodeQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency-sign-in', agencyId],
    queryFn: () => needsSignInCode(agencyId),
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })

/** Fails with the function's error code as the message. A wrong code is no system error. */
export const callAgencyOtp = (action: 'send_agency_login' | 'verify', agencyId: string, code?: string) =>
  callAgencyFunction('agency-otp', action, { agency_id: agencyId, code }, { skipLog: true })
