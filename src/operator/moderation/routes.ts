/*
 * Registers the messaging-moderation path, whose page is fetched by dynamic import when load runs.
 */
import type { OperatorRoute } from '../operator-route'

export default [
  { path: 'messaging-moderation', load: () => import('./messaging-moderation-page') },
] satisfies OperatorRoute[]
