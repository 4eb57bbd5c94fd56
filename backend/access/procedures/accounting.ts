/*
 * Reserves writing journal entries for the owner, not for cashiers.
 */
import type { Procedures } from '../audiences.ts'

export default {
  create_journal_entry: 'owner',
} satisfies Procedures
