/*
 * Reads and writes a store's workflows, their run history, the workflow limits and the autonomy
 * state. Every request function awaits setStoreContext before it contacts the backend, and also
 * names the store in its filter or its RPC arguments, so keep both when adding one. Table queries
 * go through filterProduction as well, and results pass through unwrap. The query option builders
 * put the store id first in their keys, which keeps the cached data of different stores apart.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { filterProduction } from '@/foundation/backend/production'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  type AutonomyState,
  DEFAULT_AUTONOMY_STATE,
  DEFAULT_WORKFLOW_SETTINGS,
} from '@/services/assistant/standing-workflows'

export const WORKFLOW_KEYS = [['workflows']]

export async function listWorkflows(storeId: string) {
  await setStoreContext(storeId)
  const query = backendClient
    .from('automation_workflows')
    .select(
      'id, store_id, name, description, template_key, condition, action, cadence, interval_hours, enabled, paused_reason, last_evaluated_at, last_action_at, consecutive_failures, created_at',
    )
    .eq('store_id', storeId)
  return unwrap(
    await filterProduction(query).order('created_at', { ascending: false }).limit(DEFAULT_QUERY_CAP),
  )
}

/**
 * The limit covers the store's runs as a whole, not each workflow. With the default of 200, a
 * workflow that runs very often can push the older runs of quieter ones out of the result.
 */
export async function listWorkflowRuns(storeId: string, limit = 200) {
  await setStoreContext(storeId)
  const query = backendClient
    .from('automation_workflow_runs')
    .select('id, workflow_id, outcome, summary, basis, error, created_at')
    .eq('store_id', storeId)
  return unwrap(await filterProduction(query).order('created_at', { ascending: false }).limit(limit))
}

/**
 * Row types follow from the select lists above, so adding or dropping a column there changes what
 * the components may read.
 */
export type AutomationWorkflow = Awaited<ReturnType<typeof listWorkflows>>[number]
export type AutomationWorkflowRun = Awaited<ReturnType<typeof listWorkflowRuns>>[number]

export const workflowsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'workflows', 'with-runs'],
    // Both lists load together under one key, so a run can be matched to its workflow from the
    // same fetch. If either request fails, the whole query fails. The staleTime of 0 makes the
    // result stale on arrival.
    queryFn: async () => {
      const [workflows, runs] = await Promise.all([listWorkflows(storeId), listWorkflowRuns(storeId)])
      return { workflows, runs }
    },
    staleTime: 0,
  })

export async function setWorkflowEnabled(storeId: string, { id, enabled }: { id: string; enabled: boolean }) {
  await setStoreContext(storeId)
  // Switching on clears the pause reason and sets the failure count to 0, so a workflow that
  // stopped after several failures starts a fresh count. Switching off records a reason and leaves
  // the count as it was.
  const state = enabled
    ? { paused_reason: null, consecutive_failures: 0 }
    : { paused_reason: 'Paused by you' }
  const query = backendClient
    .from('automation_workflows')
    .update({ enabled, updated_at: new Date().toISOString(), ...state })
    .match({ store_id: storeId, id })
  // Asking for a single id back makes an update that matched no workflow an error result, rather
  // than a quiet success that changed nothing.
  unwrap(await filterProduction(query).select('id').single())
}

export async function updateWorkflowByMerchant(
  storeId: string,
  changes: { id: string; name?: string; intervalHours?: number },
) {
  await setStoreContext(storeId)
  // Omitted fields go out as null. Renaming alone sends the new name with p_interval_hours null.
  // Because ?? replaces only null and undefined, an empty name or an interval of 0 is sent as it
  // stands.
  return unwrap(
    await backendClient.rpc('workflow_update_by_merchant', {
      p_store_id: storeId,
      p_workflow_id: changes.id,
      p_name: changes.name ?? null,
      p_interval_hours: changes.intervalHours ?? null,
    }),
  )
}

export async function deleteWorkflow(storeId: string, id: string) {
  await setStoreContext(storeId)
  const query = backendClient.from('automation_workflows').delete().match({ store_id: storeId, id })
  // As in setWorkflowEnabled, one id must come back, so deleting a workflow that is already gone
  // does not pass as a success.
  unwrap(await filterProduction(query).select('id').single())
}

export interface WorkflowSettings {
  /**
   * The limit in force, which may be the store's own or a default; isOverride tells which.
   */
  maxWorkflows: number
  isOverride: boolean
  runRetentionDays: number
  breakerThreshold: number
}

export async function getWorkflowSettings(storeId: string): Promise<WorkflowSettings> {
  await setStoreContext(storeId)
  const query = backendClient
    .from('store_workflow_settings')
    .select('max_workflows, run_retention_days, breaker_threshold')
    .eq('store_id', storeId)
  // The row holds what the store has chosen, while the RPC gives the limit that applies. They
  // don't depend on each other, so they run side by side once the store context is set.
  const [storedSettings, limit] = await Promise.all([
    filterProduction(query).maybeSingle(),
    backendClient.rpc('workflow_limit_for_store', { p_store_id: storeId }),
  ])
  const row = unwrap(storedSettings)
  // A store with no saved row gets null from maybeSingle, so retention and threshold fall back to
  // the defaults and isOverride is false. A row whose max_workflows is null also counts as no
  // override, while a stored 0 counts as one.
  return {
    maxWorkflows: unwrap(limit) ?? DEFAULT_WORKFLOW_SETTINGS.maxWorkflows,
    isOverride: typeof row?.max_workflows === 'number',
    runRetentionDays: row?.run_retention_days ?? DEFAULT_WORKFLOW_SETTINGS.runRetentionDays,
    breakerThreshold: row?.breaker_threshold ?? DEFAULT_WORKFLOW_SETTINGS.breakerThreshold,
  }
}

export const workflowSettingsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'workflow-settings'], queryFn: () => getWorkflowSettings(storeId) })

/** A `maxWorkflows` of null returns to the default limit. */
export async function saveWorkflowSettings(
  storeId: string,
  values: { maxWorkflows: number | null; runRetentionDays: number; breakerThreshold: number },
) {
  await setStoreContext(storeId)
  // maxWorkflows is passed on even when null, since null is the request to drop the override.
  return unwrap(
    await backendClient.rpc('workflow_settings_save', {
      p_store_id: storeId,
      p_max_workflows: values.maxWorkflows,
      p_run_retention_days: values.runRetentionDays,
      p_breaker_threshold: values.breakerThreshold,
    }),
  )
}

async function getAutonomyConfig(storeId: string): Promise<AutonomyState> {
  await setStoreContext(storeId)
  const query = backendClient
    .from('store_autonomy_config')
    .select('enabled, paused_reason, last_curated_at, enabled_by, enabled_at')
    .eq('store_id', storeId)
  const row = unwrap(await filterProduction(query).maybeSingle())
  // A store without a config row gets the default state instead of an error.
  if (!row) return DEFAULT_AUTONOMY_STATE
  return {
    enabled: row.enabled === true,
    pausedReason: row.paused_reason,
    lastCuratedAt: row.last_curated_at,
    enabledBy: row.enabled_by,
    enabledAt: row.enabled_at,
  }
}

export const autonomyQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'autonomy'], queryFn: () => getAutonomyConfig(storeId) })
