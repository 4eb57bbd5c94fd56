/*
 * Registers the onboarding-templates path, whose page is fetched by dynamic import when load runs.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'onboarding-templates', load: () => import('./onboarding-templates-page') },
] satisfies OperatorRoute[]
