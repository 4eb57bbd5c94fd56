/*
 * Maps the generator's console paths to their pages; each page module is imported only when its
 * load function is called, and satisfies checks the entries without widening their type.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'quarro', load: () => import('./overview-page') },
  { path: 'quarro/workspaces', load: () => import('./workspaces-page') },
  { path: 'quarro/users', load: () => import('./users-page') },
  { path: 'quarro/automations', load: () => import('./automations-page') },
  { path: 'quarro/storefront-health', load: () => import('./storefront-health-page') },
  { path: 'quarro/agencies', load: () => import('./agencies-page') },
] satisfies OperatorRoute[]
