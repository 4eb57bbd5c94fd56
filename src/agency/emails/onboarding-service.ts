/*
 * Reads and writes an agency's onboarding workflows, their emails and the triggers that start
 * them, through backend tables and remote procedures. The row types are derived from the list
 * functions, so a change to a select reaches the components through them. Reads for the screen go
 * through one query, whose key the components invalidate after a write.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

export async function listAgencyOnboardingWorkflows(agencyId: string) {
  const workflows = unwrap(
    await backendClient
      .from('agency_onboarding_workflows')
      .select('*, steps:agency_onboarding_steps(*)')
      .eq('agency_id', agencyId)
      .order('created_at')
      .limit(DEFAULT_QUERY_CAP),
  )
  // The query orders the workflows but not their nested steps, so these are sorted here, in place:
  // positions 2, 0, 1 come out as 0, 1, 2. Callers rely on this order to show and move emails.
  for (const { steps } of workflows) steps.sort((a, b) => a.position - b.position)
  return workflows
}

/**
 * Inactive triggers are left out, so a workflow can hold a `trigger_key` that has no match in this
 * list.
 */
async function listAgencyOnboardingTriggers() {
  return unwrap(
    await backendClient
      .from('agency_onboarding_triggers')
      .select('*')
      .eq('active', true)
      .order('sort_order')
      .limit(DEFAULT_QUERY_CAP),
  )
}

export type AgencyOnboardingWorkflow = Awaited<ReturnType<typeof listAgencyOnboardingWorkflows>>[number]
export type AgencyOnboardingStep = AgencyOnboardingWorkflow['steps'][number]
export type AgencyOnboardingTrigger = Awaited<ReturnType<typeof listAgencyOnboardingTriggers>>[number]

export const onboardingQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'onboarding'],
    async queryFn() {
      // Both lists load side by side, and the query fails if either of them does.
      const [workflows, triggers] = await Promise.all([
        listAgencyOnboardingWorkflows(agencyId),
        listAgencyOnboardingTriggers(),
      ])
      return { workflows, triggers }
    },
  })

/** Without an id it creates one. */
export async function upsertAgencyOnboardingWorkflow(
  agencyId: string,
  workflow: { id?: string; trigger_key: string; name: string; enabled?: boolean },
) {
  // Leaving out `enabled` sends true, so an edit of a paused workflow must pass its current value
  // or it is switched on.
  return unwrap(
    await backendClient.rpc('upsert_agency_onboarding_workflow', {
      p_agency_id: agencyId,
      p_workflow_id: workflow.id ?? null,
      p_trigger_key: workflow.trigger_key,
      p_name: workflow.name,
      p_enabled: workflow.enabled ?? true,
    }),
  )
}

export async function deleteAgencyOnboardingWorkflow(agencyId: string, workflowId: string) {
  unwrap(
    await backendClient.rpc('delete_agency_onboarding_workflow', {
      p_agency_id: agencyId,
      p_workflow_id: workflowId,
    }),
  )
}

/** Changes the email with the `id`, or creates one with the `newId`, once however often it is sent. */
export async function upsertAgencyOnboardingStep(
  agencyId: string,
  step: Omit<AgencyOnboardingStep, 'id' | 'position' | 'send_if'> & {
    id?: string
    newId?: string
    send_if: string | null
  },
) {
  // The position goes as null here; a new order is sent through `reorderAgencyOnboardingSteps`.
  return unwrap(
    await backendClient.rpc('upsert_agency_onboarding_step', {
      p_agency_id: agencyId,
      p_workflow_id: step.workflow_id,
      p_step_id: step.id ?? null,
      p_new_id: step.newId,
      p_subject: step.subject,
      p_body: step.body,
      p_position: null,
      p_delay_seconds: step.delay_seconds,
      p_enabled: step.enabled,
      p_send_if: step.send_if,
    }),
  )
}

/** Switches an email on or off with the texts that it has by now: a colleague may have changed them. */
export async function setAgencyOnboardingStepEnabled(
  agencyId: string,
  step: AgencyOnboardingStep,
  enabled: boolean,
) {
  const steps = (await listAgencyOnboardingWorkflows(agencyId)).flatMap((workflow) => workflow.steps)
  const stored = steps.find(({ id }) => id === step.id)
  // `enabled` comes last so that it overrides the stored value. An email that is no longer found
  // is sent as the caller had it.
  return upsertAgencyOnboardingStep(agencyId, { ...(stored ?? step), enabled })
}

export async function deleteAgencyOnboardingStep(agencyId: string, stepId: string) {
  unwrap(
    await backendClient.rpc('delete_agency_onboarding_step', { p_agency_id: agencyId, p_step_id: stepId }),
  )
}

export async function reorderAgencyOnboardingSteps(agencyId: string, workflowId: string, stepIds: string[]) {
  unwrap(
    await backendClient.rpc('reorder_agency_onboarding_steps', {
      p_agency_id: agencyId,
      p_workflow_id: workflowId,
      p_step_ids: stepIds,
    }),
  )
}
