/*
 * Holds the same three entries as marketplace-sellers.ts, which also lists
 * marketplace_rejection_reasons, with identical rights.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  merchant_applications: { hiddenFromOwner: true },
  merchant_onboarding_templates: { strangers: 'anywhere', cashier: ['select'] },
  merchant_template_scopes: { strangers: 'anywhere', cashier: ['select'] },
} satisfies TableAccess
