/**
 * Holds the intervals offered for standing workflows, the shortest one allowed for a template, and
 * the wording of an interval in hours. The wording takes an option's label first and works out
 * weeks, days or hours only for other values.
 */
export interface Choice<Value> {
  value: Value
  label: string
}

/** How often a standing workflow may run, in hours. */
export const WORKFLOW_INTERVAL_OPTIONS: Choice<number>[] = [
  { value: 1, label: 'Every hour' },
  { value: 6, label: 'Every 6 hours' },
  { value: 12, label: 'Twice a day' },
  { value: 24, label: 'Once a day' },
  { value: 48, label: 'Every 2 days' },
  { value: 72, label: 'Every 3 days' },
  { value: 168, label: 'Once a week' },
  { value: 336, label: 'Every 2 weeks' },
  { value: 720, label: 'Once a month' },
  { value: 1440, label: 'Every 2 months' },
  { value: 2160, label: 'Every 3 months' },
]
export const MIN_WORKFLOW_INTERVAL_HOURS = 1
export const MAX_WORKFLOW_INTERVAL_HOURS = 2160

/**
 * Only templates with a longer minimum belong here; the rest fall back to the general one.
 */
const SLOWER_TEMPLATES: Record<string, number> = {
  seo_sweep: 336,
  draft_recurring_post: 168,
  draft_recurring_lookbook: 168,
}

/** Work whose results take days to show gains nothing from running more often. */
export const minWorkflowIntervalHours = (templateKey: string) =>
  SLOWER_TEMPLATES[templateKey] ?? MIN_WORKFLOW_INTERVAL_HOURS

export function formatWorkflowInterval(hours: number): string {
  const namedInterval = WORKFLOW_INTERVAL_OPTIONS.find(({ value }) => value === hours)
  if (namedInterval) return namedInterval.label
  // Weeks go before days, since 504 divides by both 168 and 24 and should read "Every 3 weeks"; 96
  // gives "Every 4 days".
  if (hours % 168 === 0) return `Every ${hours / 168} weeks`
  if (hours % 24 === 0) return `Every ${hours / 24} days`
  return `Every ${hours} hours`
}
