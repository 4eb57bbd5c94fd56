/*
 * Registers the back office page behind its view permission and imports it on demand.
 */
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { AreaRoutes } from '@/shared/navigation/area-routes'

export default {
  backOffice: [
    { path: 'gift-cards', permission: PERMISSIONS.VIEW_GIFT_CARDS, load: () => import('./gift-cards-page') },
  ],
} satisfies AreaRoutes
