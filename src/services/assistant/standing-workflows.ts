import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { Tone } from '@/ui/badge'

/** In force where a store has stored none of its own. */
export const DEFAULT_WORKFLOW_SETTINGS = { maxWorkflows: 25, runRetentionDays: 90, breakerThreshold: 5 }
export const MAX_WORKFLOWS_CHOICES = [10, 25, 50, 100, 200]
/** For how many days runs stay stored. */
export const RUN_RETENTION_DAY_CHOICES = [30, 90, 180, 365]
/** After how many failures in a row a workflow pauses. */
export const BREAKER_THRESHOLD_CHOICES = [3, 5, 10, 20]

export const WORKFLOW_CADENCE_LABELS: Record<string, string> = {
  hourly: 'Every hour',
  daily: 'Once a day',
  weekly: 'Once a week',
}

export const WORKFLOW_RUN_OUTCOMES: Record<string, { label: string; tone: Tone }> = {
  acted: { label: 'Made a change', tone: 'success' },
  proposed: { label: 'Awaiting approval', tone: 'brand' },
  evaluated: { label: 'No change needed', tone: 'neutral' },
  skipped: { label: 'Skipped', tone: 'warning' },
  error: { label: 'Failed', tone: 'danger' },
}

/** The question that the settings put into the assistant's panel. */
export const WORKFLOW_IDEAS_PROMPT =
  "What standing workflows could you run for my store? I'd like to see a few options — things like keeping a collection showing what actually sells, watching for stock that stops moving, or fixing searches that are not converting."

/** Whether the assistant itself keeps the list of workflows. */
export interface AutonomyState {
  enabled: boolean
  pausedReason: string | null
  lastCuratedAt: string | null
  enabledBy: string | null
  enabledAt: string | null
}

export const DEFAULT_AUTONOMY_STATE: AutonomyState = {
  enabled: false,
  pausedReason: null,
  lastCuratedAt: null,
  enabledBy: null,
  enabledAt: null,
}

export async function setAutonomyEnabled(storeId: string, enabled: boolean): Promise<{ enabled: boolean }> {
  await setStoreContext(storeId)
  const data = unwrap(
    await backendClient.rpc('autonomy_set_enabled', {
      p_store_id: storeId,
      p_enabled: enabled,
    }),
  )
  return { enabled: data?.enabled === true }
}
