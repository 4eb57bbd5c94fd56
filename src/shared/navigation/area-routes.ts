import type { ComponentType } from 'react'

export interface PageRoute {
  path: string
  /** Imports the module whose default export is the page. */
  load: () => Promise<{ default: ComponentType }>
}

/** Mounted below `/app/` and at top level; `path` has no leading slash. */
export interface BackOfficeRoute extends PageRoute {
  /** Without one, being signed in is enough. */
  permission?: string
  /** What the top-level path requires, where it differs. */
  topLevelPermission?: string
  /** Mounts the page in just one of the two places. */
  only?: 'app' | 'top'
  /** Redirects to the dashboard unless the store sells wholesale. */
  wholesale?: boolean
  /** Requests slow data when the app opens on this page, while its scripts are still loading. */
  prefetch?: (storeId: string) => void
}

/**
 * The default export of an area's `routes.ts`. The shell finds these files by itself and loads them with the first
 * page, so they import pages only through `load`, and little else.
 */
export interface AreaRoutes {
  /** Pages inside the back office's frame. */
  backOffice?: BackOfficeRoute[]
  /** Pages without the frame and without a guard; `path` has a leading slash. */
  standalone?: PageRoute[]
}
