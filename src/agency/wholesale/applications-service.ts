/*
 * Reads an agency's supplier applications and the KYB requirements of a country, and sends the
 * agency's decision: forward with a dossier, or decline with a reason. The reads are exposed as
 * query options. The decisions are plain async functions that refresh no cache, so the caller has
 * to invalidate the wholesale key afterwards.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { KybDossier } from './kyb-dossier'

/** Applications and notices: a decision changes both. */
export const wholesaleKey = (agencyId: string) => ['agency', agencyId, 'wholesale']

async function listAgencySupplierApplications(agencyId: string) {
  return unwrap(
    await backendClient
      .from('b2b_supplier_applications')
      .select(
        'id, business_name, applicant_name, applicant_email, country, status, kyb_dossier, agency_recommendation, rejection_reason',
      )
      .eq('agency_id', agencyId)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

/**
 * Derived from the select list above: adding or dropping a column there changes this type, and
 * with it what the review dialog can read.
 */
export type SupplierApplication = Awaited<ReturnType<typeof listAgencySupplierApplications>>[number]

export const supplierApplicationsQuery = (agencyId: string) =>
  queryOptions({
    queryKey: [...wholesaleKey(agencyId), 'applications'],
    queryFn: () => listAgencySupplierApplications(agencyId),
  })

async function getKybRequirements(country: string | null) {
  return unwrap(await backendClient.rpc('kyb_requirements_for', { p_country: country }))
}

/**
 * Keyed by country without the agency, so applications from one country share an entry. Zero stale
 * time makes a newly opened dialog ask again instead of relying on the cached list.
 */
export const kybRequirementsQuery = (country: string | null) =>
  queryOptions({
    queryKey: ['agency', 'kyb', country],
    queryFn: () => getKybRequirements(country),
    staleTime: 0,
  })

export async function forwardSupplierApplication(input: {
  applicationId: string
  dossier: KybDossier
  recommendation: string
}) {
  return unwrap(
    await backendClient.rpc('agency_forward_supplier_application', {
      p_application_id: input.applicationId,
      p_dossier: input.dossier,
      p_recommendation: input.recommendation,
    }),
  )
}

export async function declineSupplierApplication(applicationId: string, reason: string) {
  unwrap(
    await backendClient.rpc('agency_reject_supplier_application', {
      p_application_id: applicationId,
      p_reason: reason,
    }),
  )
}
