import type { PageRoute } from '@/shared/navigation/area-routes'

/** A page of the console. `path` is relative to `/super`; the dashboard's is empty. */
export type OperatorRoute = PageRoute
