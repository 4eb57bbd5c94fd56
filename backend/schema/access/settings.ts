/*
 * Grants a cashier select on printer settings, logo variants and tax settings.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  printer_settings: { cashier: ['select'] },
  store_logo_variants: { cashier: ['select'] },
  tax_settings: { cashier: ['select'] },
} satisfies TableAccess
