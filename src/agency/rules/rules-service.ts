/*
 * Reads and changes two sets of rules: the defaults that an agency gives to new stores, and the
 * rules running in its merchants' stores. Each set has its own query key, so a change to one
 * doesn't refetch the other. Direct table writes count the rows they touched to notice a refusal,
 * while the merchant call returns its refusal as data for the caller to handle.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

export async function listAgencyWorkflowDefaults(agencyId: string) {
  // Oldest first, and at most 50 rows. `RuleDialog` uses this same read to find a rule again
  // before it saves.
  const rows = unwrap(
    await backendClient
      .from('agency_workflow_defaults')
      .select('id, name, description, template_key, interval_hours, enabled')
      .eq('agency_id', agencyId)
      .order('created_at')
      .limit(50),
  )
  // Fills in nulls so that the components needn't check for them: a missing interval becomes 168
  // hours, and a rule counts as enabled only when the column is exactly true.
  return rows.map(({ id, name, description, template_key, interval_hours, enabled }) => ({
    id,
    name: name ?? '',
    description,
    templateKey: template_key ?? '',
    intervalHours: interval_hours ?? 168,
    enabled: enabled === true,
  }))
}

/**
 * Taken from the reader's result, so a field added to the mapping above reaches the components
 * without a second edit.
 */
export type AgencyWorkflowDefault = Awaited<ReturnType<typeof listAgencyWorkflowDefaults>>[number]

export const workflowDefaultsQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'rules'],
    queryFn: () => listAgencyWorkflowDefaults(agencyId),
  })

/** Changes the rule with the `id`, or creates one with the `newId`, once however often it is sent. */
export async function saveAgencyWorkflowDefault(
  agencyId: string,
  rule: {
    /**
     * Leave it out to create a rule; it is then sent as null.
     */
    id?: string
    newId: string
    name: string
    templateKey: string
    description?: string
    intervalHours: number
  },
) {
  // The condition and the action are sent empty on every save, including an edit, so this call
  // can't carry any other value for them.
  const response = await backendClient.rpc('agency_workflow_default_save', {
    p_agency_id: agencyId,
    p_id: rule.id ?? null,
    p_new_id: rule.newId,
    p_name: rule.name,
    p_template_key: rule.templateKey,
    p_description: rule.description ?? null,
    p_condition: {},
    p_action: {},
    p_interval_hours: rule.intervalHours,
  })
  return unwrap(response).id
}

/** Row-level security refuses by matching no row. */
function requireChanged(rows: unknown[]): void {
  if (!rows.length)
    throw new Error('This takes an owner or admin of the agency, and a rule that still exists.')
}

export async function setAgencyWorkflowDefaultEnabled(agencyId: string, id: string, enabled: boolean) {
  // `select('id')` makes the update return the rows it changed. Without it no rows would come
  // back, and `requireChanged` could not tell a success from a refusal.
  const response = await backendClient
    .from('agency_workflow_defaults')
    .update({ enabled, updated_at: new Date().toISOString() })
    .match({ id, agency_id: agencyId })
    .select('id')
  requireChanged(unwrap(response))
}

/**
 * Deleting a rule that is already gone matches no row, so it throws the same error as a refusal.
 */
export async function deleteAgencyWorkflowDefault(agencyId: string, id: string) {
  const deleted = await backendClient
    .from('agency_workflow_defaults')
    .delete()
    .match({ id, agency_id: agencyId })
    .select('id')
  requireChanged(unwrap(deleted))
}

/**
 * Asks for at most 500 rules across all merchants, so the number on the page's tab is limited by
 * that too.
 */
async function listAgencyMerchantWorkflows(agencyId: string) {
  return unwrap(await backendClient.rpc('agency_merchant_workflows', { p_agency_id: agencyId, p_limit: 500 }))
}

export type AgencyMerchantWorkflow = Awaited<ReturnType<typeof listAgencyMerchantWorkflows>>[number]

export const merchantWorkflowsQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'merchant-workflows'],
    queryFn: () => listAgencyMerchantWorkflows(agencyId),
  })

export type MerchantWorkflowAction = 'pause' | 'resume' | 'delete'

/** A refusal is an answer that isn't `ok`. */
export async function setAgencyMerchantWorkflow(workflowId: string, action: MerchantWorkflowAction) {
  // `unwrap` deals with a failed call only. `RunningRulesList` has to read `ok` and `reason` from
  // the result itself.
  return unwrap(
    await backendClient.rpc('agency_set_merchant_workflow', { p_workflow_id: workflowId, p_action: action }),
  )
}
