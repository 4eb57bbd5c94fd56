/*
 * Lists the notices that go to an agency's applicants, and lets the agency edit one, send one, or
 * set the notification mode. Reading and editing use the backend client, while sending goes
 * through an agency function. None of the writes refreshes the cached list, so that is left to the
 * caller.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { callAgencyFunction } from '@/services/agencies/agency-service'
import { wholesaleKey } from './applications-service'

export async function listApplicantNotices(agencyId: string) {
  return unwrap(
    await backendClient
      .from('agency_applicant_notices')
      .select('id, decision, recipient_email, subject, body, status, error')
      .eq('agency_id', agencyId)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

export type ApplicantNotice = Awaited<ReturnType<typeof listApplicantNotices>>[number]

/**
 * The key starts with the wholesale prefix, so a decision on an application that invalidates the
 * prefix refetches the notices too.
 */
export const applicantNoticesQuery = (agencyId: string) =>
  queryOptions({
    queryKey: [...wholesaleKey(agencyId), 'notices'],
    queryFn: () => listApplicantNotices(agencyId),
  })

/**
 * The response passes through unwrap but isn't returned, so the caller learns that the edit
 * succeeded, not the new row.
 */
export async function updateApplicantNotice(noticeId: string, subject: string, body: string) {
  unwrap(
    await backendClient.rpc('agency_update_applicant_notice', {
      p_notice_id: noticeId,
      p_subject: subject,
      p_body: body,
    }),
  )
}

export const sendApplicantNotice = (noticeId: string) =>
  callAgencyFunction('agency-decision-notify', 'send', { notice_id: noticeId })

export async function setApplicantNotificationMode(agencyId: string, mode: string) {
  unwrap(
    await backendClient.rpc('agency_set_applicant_notification_mode', {
      p_agency_id: agencyId,
      p_mode: mode,
    }),
  )
}
