import type { TableAccess } from '../../testing/table-access.ts'

export default {
  campaigns: { cashier: ['select'] },
  customer_stores: { cashier: ['select'] },
  customer_tiers: { cashier: ['select'] },
  customers: { cashier: ['select', 'insert', 'update'] },
  gift_card_automation_rules: { cashier: ['select'] },
  gift_cards: { cashier: ['select'] },
  promotions: { cashier: ['select'] },
} satisfies TableAccess
