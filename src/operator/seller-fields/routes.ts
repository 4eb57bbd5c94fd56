/*
 * Loads the page for sellers' custom fields when its path is opened.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'marketplace-custom-fields', load: () => import('./seller-fields-page') },
] satisfies OperatorRoute[]
