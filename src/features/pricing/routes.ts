/*
 * Registers the dynamic pricing page in the back office, behind a permission and loaded on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    {
      path: 'dynamic-pricing',
      permission: PERMISSIONS.VIEW_PRICING_RULES,
      load: () => import('./dynamic-pricing-page'),
    },
  ],
} satisfies AreaRoutes
