/*
 * Reserves listing and posting for the owner; cashiers must be refused.
 */
import type { Procedures } from '../audiences.ts'

export default {
  list_unposted: 'owner',
  post_campaign_budget_journal: 'owner',
  post_collection_journal: 'owner',
  post_expense_journal: 'owner',
  post_unposted: 'owner',
} satisfies Procedures
