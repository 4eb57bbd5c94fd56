/*
 * Turns raw audit values into the words that people read: who acted, what was done to which
 * record, where it came from and what a field held. The functions are pure and share the lookup
 * tables below. A code that a table lacks falls back to a tidied or unchanged form of itself, so a
 * new action or source still shows up as something.
 */
import { capitalize, humanizeSnakeCase } from '@/foundation/text/words'
import type { AuditLogEntry } from '@/foundation/users/audit-log-service'

/**
 * Counts the characters kept; the ellipsis comes on top, so a shortened value is 61 long.
 */
const LONGEST_VALUE = 60
/**
 * A Map finds just its own keys, whereas a plain object would also answer to inherited names such
 * as "constructor".
 */
const VERBS = new Map(Object.entries({ insert: 'created', update: 'updated', delete: 'deleted' }))
/** Records whose table is not named as people call them. */
const RECORDS = new Map(
  Object.entries({
    chart_of_accounts: 'account',
    collections: 'receivable',
    expense_categories: 'expense category',
    inventory_tracking: 'stock',
    invoice_payment_settings: 'payment details on invoices',
    journal_entries: 'journal entry',
    recurring_expense_templates: 'recurring expense',
    store_closure_exceptions: 'exception to the opening hours',
  }),
)
const SOURCES = new Map(
  Object.entries({
    api: 'via the API',
    worker: 'automated',
    edge: 'automated',
    cron: 'scheduled job',
    legacy: 'archived',
  }),
)

export const capitalizeFieldName = (text: string) => capitalize(humanizeSnakeCase(text))

export const describeAuditSource = (source: string) => SOURCES.get(source) ?? source

/** The members of a JSON object; none for any other value. */
export const fieldsOf = (json: unknown): Record<string, unknown> =>
  typeof json === 'object' && json !== null && !Array.isArray(json) ? { ...json } : {}

/**
 * The order decides: an AI entry is named after its assistant even if it carries an email, and an
 * email wins over the system and legacy labels.
 */
export function describeAuditActor(
  entry: Pick<AuditLogEntry, 'actor_type' | 'actor_email' | 'metadata'>,
): string {
  const { assistant_name, legacy_user_name } = fieldsOf(entry.metadata)
  if (entry.actor_type === 'ai') return String(assistant_name || 'AI assistant')
  if (entry.actor_email) return entry.actor_email
  if (entry.actor_type === 'system') return 'Automated'
  return entry.actor_type === 'legacy' ? String(legacy_user_name || 'Archived entry') : 'Unknown'
}

/**
 * The fallback drops one final "s" and nothing more, so a plural in "-ies" needs its own entry in
 * RECORDS, as expense_categories has.
 */
export const nameRecord = (entityType: string) =>
  RECORDS.get(entityType) ?? humanizeSnakeCase(entityType).toLowerCase().replace(/s$/, '')

export function describeAuditAction({
  action,
  entity_type,
}: Pick<AuditLogEntry, 'action' | 'entity_type'>): string {
  // Without a dot lastIndexOf gives -1, so the slice starts at 0 and keeps the whole action.
  // "product.update" leaves "update", which becomes "updated".
  const last = action.slice(action.lastIndexOf('.') + 1)
  const verb = VERBS.get(last) ?? humanizeSnakeCase(last)
  return entity_type ? `${verb} ${nameRecord(entity_type)}` : verb
}

export function formatAuditValue(value: unknown): string {
  // Comes before the object check, since typeof null is "object" too and would print as "null".
  if (value === null || value === undefined) return 'empty'
  if (typeof value === 'boolean') return value ? 'on' : 'off'
  const text = typeof value === 'object' ? JSON.stringify(value) : String(value)
  return text.length > LONGEST_VALUE ? `${text.slice(0, LONGEST_VALUE)}…` : text
}
