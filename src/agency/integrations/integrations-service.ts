/*
 * Reads and changes an agency's integrations and its API client settings on the backend. Reads are
 * wrapped in queries keyed by agency, and those keys are what a mutation invalidates after a
 * change. Saving or deleting an integration may be refused until the member confirms with a code,
 * and that refusal surfaces as its own error type. Changes to the API client take another path,
 * through callAgencyManage.
 */
import type { PostgrestSingleResponse } from '@supabase/postgrest-js'
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import { AgencyStepUpRequiredError, callAgencyManage } from '@/services/agencies/agency-service'

type Functions = Database['public']['Functions']

export type AgencyIntegration = Functions['list_agency_integrations']['Returns'][number]
export type AgencyApiClient = Functions['agency_api_client_get']['Returns']

const listAgencyIntegrations = async (agencyId: string) =>
  unwrap(await backendClient.rpc('list_agency_integrations', { p_agency_id: agencyId }))

export const agencyIntegrationsQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'integrations'],
    queryFn: () => listAgencyIntegrations(agencyId),
  })

export const getAgencyApiClient = async (agencyId: string) =>
  unwrap(await backendClient.rpc('agency_api_client_get', { p_agency_id: agencyId }))

export const agencyApiClientQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'api-client'],
    queryFn: () => getAgencyApiClient(agencyId),
    // The domains page changes its host.
    staleTime: 0,
  })

/**
 * The refusal is recognised by its message text, and has to be tested before the general unwrap
 * handles the response.
 */
function unwrapConfirmed<Data>(response: PostgrestSingleResponse<Data>): Data {
  if (response.error?.message.includes('step_up_required'))
    throw new AgencyStepUpRequiredError('agency_integrations')
  return unwrap(response)
}

interface IntegrationValues {
  provider: string
  config: Record<string, string>
  /** A blank one keeps what is stored. */
  secrets: Record<string, string>
  enabled: boolean
}

/** The secrets take effect with the configuration, and one code covers all of the calls. */
export async function saveAgencyIntegration(
  agencyId: string,
  { provider, config, secrets, enabled }: IntegrationValues,
  otpCode: string | null,
): Promise<void> {
  const common = { p_agency_id: agencyId, p_provider: provider, p_otp_code: otpCode }
  // Collects what the backend returns for each secret written, by alias. A blank secret is
  // skipped, so a form with only blank ones writes nothing and sends null below instead of an
  // empty record.
  const references: Record<string, string> = {}
  for (const [p_alias, p_secret] of Object.entries(secrets)) {
    if (!p_secret) continue
    references[p_alias] = unwrapConfirmed(
      await backendClient.rpc('write_agency_integration_secret', { ...common, p_alias, p_secret }),
    )
  }
  // Comes last because it needs the references. If a write above throws, this call is not made.
  unwrapConfirmed(
    await backendClient.rpc('agency_integration_config_set', {
      ...common,
      p_config: config,
      p_secret_refs: Object.keys(references).length > 0 ? references : null,
      p_enabled: enabled,
    }),
  )
}

export async function deleteAgencyIntegration(
  agencyId: string,
  provider: string,
  otpCode: string | null,
): Promise<void> {
  unwrapConfirmed(
    await backendClient.rpc('agency_integration_config_delete', {
      p_agency_id: agencyId,
      p_provider: provider,
      p_otp_code: otpCode,
    }),
  )
}

/**
 * The texts an agency may edit: the flag is changed on its own, and the host and URL are only read
 * here.
 */
export type ApiTexts = Omit<AgencyApiClient, 'enabled' | 'api_host' | 'spec_url'>

export const setAgencyApiClient = (agencyId: string, change: { enabled: boolean } | ApiTexts) =>
  callAgencyManage('set_api_client', { agency_id: agencyId, ...change })
