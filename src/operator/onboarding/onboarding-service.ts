/*
 * Reads and writes onboarding templates and rejection reasons for the operator pages. The reads
 * are wrapped as query options with keys under 'operator'; nothing here touches the query cache,
 * so callers invalidate those keys after a write. Database answers go through unwrap first.
 * Deletes and the reason writes add their audit entry after that, so a write on which unwrap
 * throws leaves no entry.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { listActiveCategories } from '@/services/taxonomy/platform-categories'
import { writeOperatorAudit } from '../audit/audit-service'
import type { TemplateDraft } from './template-form'

export type RejectionReason = Row<'marketplace_rejection_reasons'>

/**
 * The alias puts each template's scope rows under `scopes`, the shape the editor reads. The editor
 * also calls this directly while saving, past the query cache, to see what is stored at that
 * moment.
 */
export async function listOnboardingTemplates() {
  return unwrap(
    await backendClient
      .from('merchant_onboarding_templates')
      .select('*, scopes:merchant_template_scopes(scope, category_id)')
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

export const templatesQuery = queryOptions({
  queryKey: ['operator', 'onboarding-templates'],
  queryFn: listOnboardingTemplates,
})

export const categoriesQuery = queryOptions({
  queryKey: ['operator', 'platform-categories'],
  queryFn: listActiveCategories,
})

/** Creates or updates the template with this id, with its scopes and default mark, in one transaction. */
export async function saveOnboardingTemplate(id: string, { template, scopes }: TemplateDraft): Promise<void> {
  unwrap(
    await backendClient.rpc('save_onboarding_template', {
      p_template_id: id,
      p_template: template,
      p_scopes: scopes,
    }),
  )
}

export async function setDefaultOnboardingTemplate(id: string): Promise<void> {
  unwrap(await backendClient.rpc('set_default_onboarding_template', { p_template_id: id }))
}

export async function deleteOnboardingTemplate(id: string): Promise<void> {
  unwrap(await backendClient.from('merchant_onboarding_templates').delete().eq('id', id))
  await writeOperatorAudit('DELETE_ONBOARDING_TEMPLATE', 'merchant_onboarding_templates', id)
}

const REASONS = 'marketplace_rejection_reasons'

/**
 * created_at settles ties: two operators who add a reason from the same loaded list compute the
 * same sort_order.
 */
async function listRejectionReasons() {
  return unwrap(
    await backendClient
      .from(REASONS)
      .select('*')
      .order('sort_order')
      .order('created_at')
      .limit(DEFAULT_QUERY_CAP),
  )
}

export const rejectionReasonsQuery = queryOptions({
  queryKey: ['operator', 'rejection-reasons'],
  queryFn: listRejectionReasons,
})

/**
 * The caller supplies the id, and upsert makes a repeat with that id land on the same row instead
 * of adding a second one.
 */
export async function createRejectionReason(
  fields: Pick<RejectionReason, 'id' | 'label' | 'sort_order'>,
): Promise<void> {
  const created = backendClient.from(REASONS).upsert(fields).select('id')
  const { id } = unwrap(await created.single())
  await writeOperatorAudit('CREATE_REJECTION_REASON', REASONS, id, fields)
}

/**
 * Sends just the columns passed in: `{ id, is_active: false }` leaves the label as stored, and the
 * audit entry records that same change.
 */
export async function updateRejectionReason({
  id,
  ...changes
}: Pick<RejectionReason, 'id'> & Partial<Pick<RejectionReason, 'label' | 'is_active'>>): Promise<void> {
  const updated = backendClient.from(REASONS).update(changes).eq('id', id).select('id')
  unwrap(await updated.single())
  await writeOperatorAudit('UPDATE_REJECTION_REASON', REASONS, id, changes)
}

export async function deleteRejectionReason(id: string): Promise<void> {
  unwrap(await backendClient.from(REASONS).delete().eq('id', id))
  await writeOperatorAudit('DELETE_REJECTION_REASON', REASONS, id)
}
