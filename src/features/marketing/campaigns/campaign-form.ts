/*
 * Defines what the campaign form holds and translates it in both directions. `campaignValues`
 * turns a saved campaign, or null, into form values, `campaignSchema` checks them, and
 * `campaignColumns` turns them into the columns to store. Each step starts with the part shared by
 * all offers and adds the campaign's own fields.
 */
import * as z from 'zod'
import type { Campaign } from '@/services/marketing/campaigns-service'
import { addIssues } from '@/shared/forms/schemas'
import { parseMoney } from '@/ui/money-text'
import { offerColumns, offerMessages, offerSchema, offerValues, timeMessages } from '../offer-form'

export const CAMPAIGN_TYPES = [
  { value: 'seasonal', label: 'Seasonal' },
  { value: 'clearance', label: 'Clearance' },
  { value: 'flash', label: 'Flash Sale' },
  { value: 'holiday', label: 'Holiday' },
] as const

/**
 * Amounts stay text while they are edited, so an empty or half-typed field can be held and then
 * reported by the checks below.
 */
const fields = offerSchema.extend({
  type: z.string(),
  budget: z.string(),
  budgetType: z.string(),
  appliesTo: z.string(),
  discountType: z.string(),
  discountValue: z.string(),
  targetAudience: z.string(),
  channels: z.array(z.string()),
})

export type CampaignFormValues = z.infer<typeof fields>

/**
 * Returns false when there is nothing to report. '100.1' is refused as a percentage, while '150'
 * passes as a fixed amount.
 */
function discountMessage({ discountType, discountValue }: CampaignFormValues) {
  const discount = parseMoney(discountValue, 2)
  if (discount === null) return 'Discount value is required'
  if (discount <= 0) return 'Discount value must be greater than 0'
  return discountType === 'percentage' && discount > 100 && 'Percentage discount cannot exceed 100%'
}

/**
 * A budget of 0 is accepted, unlike a discount of 0.
 */
function budgetMessage({ budget: text }: CampaignFormValues) {
  const budget = parseMoney(text, 2)
  return budget === null ? 'Budget is required' : budget < 0 && 'Budget cannot be below 0'
}

/**
 * With time restrictions off, spreading `false` adds nothing, so leftover times cannot block the
 * save.
 */
export const campaignSchema = (savedStartDate?: string) =>
  fields.superRefine((values, context) =>
    addIssues(context, {
      ...offerMessages(values, 'Campaign', savedStartDate),
      budget: budgetMessage(values),
      discountValue: discountMessage(values),
      ...(values.hasTimeRestrictions && timeMessages(values)),
    }),
  )

/**
 * Note the two fallbacks: a saved budget of 0 stays '0' through `??`, but a missing or zero
 * discount becomes '5' through `||`.
 */
export const campaignValues = (campaign: Campaign | null, storeTimeZone: string): CampaignFormValues => ({
  ...offerValues(campaign, storeTimeZone),
  type: campaign?.type ?? 'seasonal',
  budget: String(campaign?.budget ?? ''),
  budgetType: campaign?.budget_type ?? 'immediate',
  appliesTo: campaign?.applies_to ?? 'all',
  discountType: campaign?.discount_type ?? 'percentage',
  discountValue: String(campaign?.discount_value || 5),
  targetAudience: campaign?.target_audience ?? '',
  channels: campaign?.channels ?? [],
})

/**
 * Expects values that passed the schema, where both amounts parse.
 */
export const campaignColumns = (values: CampaignFormValues) => ({
  ...offerColumns(values),
  type: values.type,
  budget: parseMoney(values.budget, 2) ?? 0,
  budget_type: values.budgetType,
  applies_to: values.appliesTo,
  discount_type: values.discountType,
  discount_value: parseMoney(values.discountValue, 2),
  target_audience: values.targetAudience,
  channels: values.channels,
})
