/*
 * Translates between a stored pricing rule and the fields of its editor, and checks those fields.
 * ruleFields fills the form from a rule, a product or nothing; the schema validates it;
 * ruleChanges turns the result back into what is to be saved. For an existing rule, the stored
 * conditions are first rewritten the way the form would write them, so that only real edits stand
 * out. The same rewriting precedes the merge with a rule that was read again.
 */
import * as z from 'zod'
import type { PricingRule, PricingRuleCondition } from '@/services/pricing/pricing-rules'
import type { RuleChanges } from '@/services/pricing/pricing-service'
import { editedFields } from '@/shared/forms/edited-fields'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { requiredNumber } from '@/shared/forms/schemas'

/** What the editor is opened for. Without any of these it creates a store-wide rule. */
export interface EditorSubject {
  rule?: PricingRule
  product?: { id: string; name: string; price: number; online_sale_price: number | null }
  /** The products that a new rule is limited to. */
  selection?: string[]
}

const INVALID_VALUE = 'Please enter a valid discount value'

/**
 * A percentage may be 100 but not 100.5, while a markup has no upper limit. Dates and times are
 * compared as text, which relies on zero-padded forms: "17:00" < "08:00" is false, so that window
 * is refused, as are two equal times. One day may be both start and end.
 */
export const ruleSchema = z
  .object({
    name: z.string().trim(),
    description: z.string(),
    type: z.string(),
    value: requiredNumber(INVALID_VALUE, z.number().positive(INVALID_VALUE)),
    priority: z.string(),
    isActive: z.boolean(),
    currency: z.string(),
    regions: z.array(z.string()),
    segment: z.string(),
    tier: z.string(),
    startDate: z.string(),
    endDate: z.string(),
    hasTimes: z.boolean(),
    startTime: z.string(),
    endTime: z.string(),
    days: z.array(z.string()),
  })
  .refine(({ type, value }) => type !== 'percentage' || !(value > 100), {
    path: ['value'],
    error: INVALID_VALUE,
  })
  .refine(({ startDate, endDate }) => !startDate || !endDate || startDate <= endDate, {
    path: ['endDate'],
    error: 'End date must be on or after the start date',
  })
  // A window that lacks an end would hold all day, and one that crosses midnight never.
  .refine(
    ({ hasTimes, startTime, endTime }) =>
      !hasTimes || startTime + endTime === '' || (startTime !== '' && startTime < endTime),
    { path: ['endTime'], error: 'Enter a start time and a later end time, or neither' },
  )

/**
 * The value may still be null while the form is being filled in; RuleValues has it as a number.
 */
export type RuleFields = z.input<typeof ruleSchema>
export type RuleValues = z.output<typeof ruleSchema>

export function ruleFields({ rule, product }: EditorSubject): RuleFields {
  // Collects the values of one kind of condition and skips those without a single value, which
  // conditionsOf carries over separately.
  const valuesOf = (type: PricingRuleCondition['condition_type']) =>
    (rule?.conditions ?? []).flatMap((one) => (one.condition_type === type && one.value ? [one.value] : []))
  // The form has one place each for segment and tier, so the last condition of that kind is taken.
  // A new rule for a product starts at priority 1, and otherwise a missing priority becomes 3.
  return {
    name: rule?.name ?? (product ? `${product.name} - Discount` : ''),
    description: rule?.description ?? '',
    type: rule?.rule_type ?? 'percentage',
    value: rule?.discount_value ?? null,
    priority: String(rule?.priority ?? (product && !rule ? 1 : 3)),
    isActive: rule ? rule.is_active === true : true,
    currency: rule?.currency_code ?? 'all',
    regions: valuesOf('location_region'),
    segment: valuesOf('customer_segment').at(-1) ?? '',
    tier: valuesOf('customer_tier').at(-1) ?? '',
    startDate: rule?.start_date ?? '',
    endDate: rule?.end_date ?? '',
    hasTimes: rule?.has_time_restrictions ?? false,
    startTime: rule?.start_time ?? '',
    endTime: rule?.end_time ?? '',
    days: rule?.apply_to_days ?? [],
  }
}

/**
 * Regions Coast and Lakes with the tier Gold give "Coast, Lakes - Gold". It is both the
 * placeholder and the name saved when the field is left blank.
 */
export const defaultName = ({ regions, segment, tier }: RuleFields) =>
  [regions.join(', '), segment, tier].filter(Boolean).join(' - ') || 'New Pricing Rule'

function conditionsOf(
  { regions, segment, tier }: Pick<RuleFields, 'regions' | 'segment' | 'tier'>,
  rule?: PricingRule,
): PricingRuleCondition[] {
  // An empty segment or tier means any customer, so it yields no condition.
  const equalTo = (condition_type: PricingRuleCondition['condition_type'], values: string[]) =>
    values.filter(Boolean).map((value) => ({ condition_type, operator: 'equals', value }))
  // Dropping a condition that the form can't show would widen the rule.
  const unseen = (rule?.conditions ?? []).filter(
    (one) => one.condition_type === 'location_country' || !one.value,
  )
  return [
    ...equalTo('location_region', regions),
    ...equalTo('customer_segment', [segment]),
    ...equalTo('customer_tier', [tier]),
    ...unseen,
  ]
}

/**
 * These belong together because a value of 5 means something else as a percentage, in EUR or in
 * USD. Both the comparison and the merge receive the list.
 */
const TOGETHER: ('rule_type' | 'discount_value' | 'currency_code')[] = [
  'rule_type',
  'discount_value',
  'currency_code',
]

/** The rule as the form would write it unedited, to compare with. */
const asWritten = (rule: PricingRule) => ({ ...rule, conditions: conditionsOf(ruleFields({ rule }), rule) })

/** Asks if somebody else has changed the same since the editor opened, such as whom the rule is for. */
export const mergedRuleChanges = (
  changes: RuleChanges,
  seen: PricingRule,
  readAgain: () => Promise<PricingRule | null>,
): Promise<RuleChanges> =>
  mergedEdits(changes, asWritten(seen), async () => asWritten((await readAgain()) ?? seen), TOGETHER)

/** An existing rule keeps its targets, also when it is edited from one of its products. */
export function ruleChanges(values: RuleValues, { rule, product, selection }: EditorSubject): RuleChanges {
  // A product takes precedence over a selection. With neither, a new rule applies to everything.
  const targets = product ? [product.id] : selection
  // Targets are written for new rules only. Conditions are left out when a product is given, since
  // the editor doesn't show them then and must not overwrite them.
  const changes = {
    name: values.name || defaultName(values),
    description: values.description,
    rule_type: values.type,
    discount_value: values.value,
    priority: Number(values.priority),
    currency_code: values.currency === 'all' ? null : values.currency,
    is_active: values.isActive,
    start_date: values.startDate || null,
    end_date: values.endDate || null,
    has_time_restrictions: values.hasTimes,
    apply_to_days: values.hasTimes ? values.days : [],
    ...(values.hasTimes && { start_time: values.startTime, end_time: values.endTime }),
    ...(!rule && { applies_to: targets ? 'product' : 'all', target_ids: targets ?? null }),
    ...(!product && { conditions: conditionsOf(values, rule) }),
  }
  if (!rule) return changes
  // Compares with the rewritten rule because the form groups conditions by kind. Against the
  // stored order, untouched conditions could look edited.
  return editedFields(changes, asWritten(rule), TOGETHER)
}
