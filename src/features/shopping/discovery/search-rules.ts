/*
 * Defines the rule type, list limits, the kinds of rule with their display texts, and the wording
 * of a rule's date range.
 */
import type { Row } from '@/foundation/backend/records'

export type SearchRule = Row<'search_rules'>

export const SEARCH_RULES_PAGE_SIZE = 10
export const SEARCH_RULE_MAX_PRODUCTS = 20

export const SEARCH_RULE_KINDS = [
  { action: 'pin', label: 'Pin', help: 'Show these products first', tone: 'brand' },
  { action: 'bury', label: 'Bury', help: 'Push these products to the bottom', tone: 'neutral' },
  { action: 'boost', label: 'Boost', help: 'Nudge these products up the results', tone: 'success' },
] as const

/**
 * The added time makes the date parse as local midnight; a bare date would be read as UTC and show
 * the previous day west of it. Missing dates pass through as falsy.
 */
export function formatRuleWindow({ starts_on, ends_on }: SearchRule): string {
  const [start, end] = [starts_on, ends_on].map(
    (date) =>
      date && new Date(`${date}T00:00:00`).toLocaleDateString(undefined, { month: 'short', day: 'numeric' }),
  )
  if (start && end) return `${start} – ${end}`
  if (start) return `From ${start}`
  return end ? `Until ${end}` : 'Always'
}
