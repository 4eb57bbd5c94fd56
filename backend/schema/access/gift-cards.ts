/*
 * Gives a cashier select on gift cards and their automation rules.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  gift_card_automation_rules: { cashier: ['select'] },
  gift_cards: { cashier: ['select'] },
} satisfies TableAccess
