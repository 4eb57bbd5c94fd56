/*
 * Hides rejection reasons and applications from the owner, while strangers and cashiers get
 * entries for the onboarding templates.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  marketplace_rejection_reasons: { hiddenFromOwner: true },
  merchant_applications: { hiddenFromOwner: true },
  merchant_onboarding_templates: { strangers: 'anywhere', cashier: ['select'] },
  merchant_template_scopes: { strangers: 'anywhere', cashier: ['select'] },
} satisfies TableAccess
