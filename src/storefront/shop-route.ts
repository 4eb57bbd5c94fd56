import type { ComponentType } from 'react'

/** A page of the storefront. A folder's `routes.ts` exports a list of these as its default. */
export interface ShopRoute {
  path: string
  load: () => Promise<{ default: ComponentType }>
  /** Rendered without the header and footer. */
  bare?: boolean
}
