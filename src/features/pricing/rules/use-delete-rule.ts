/*
 * Deletes a pricing rule, with its toasts and query invalidation, and supplies the text that tells
 * the user beforehand what the deletion does to prices.
 */
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { PricingService } from '@/services/pricing/pricing-service'
import { errorToast, successToast } from '../labels'

export const DELETED_RULE_EFFECT =
  'Products priced by this rule fall back to the next matching rule, or to their base price.'

/**
 * The optional onSuccess is for callers with a follow-up; RulesTab passes none.
 */
export const useDeleteRule = (onSuccess?: () => void) =>
  useStoreMutation({
    mutationFn: PricingService.deleteRule,
    invalidates: [['pricing', 'rules']],
    successToast: successToast('Pricing rule deleted'),
    errorToast: errorToast('Failed to delete pricing rule'),
    onSuccess,
  })
