import type { TableAccess } from '../../testing/table-access.ts'

export default {
  avalara_tax_code_map: { cashier: ['select'] },
  integration_settings: { cashier: ['select'] },
  payment_settings: { cashier: ['select'] },
  printer_settings: { cashier: ['select'] },
  store_logo_variants: { cashier: ['select'] },
  tax_settings: { cashier: ['select'] },
} satisfies TableAccess
