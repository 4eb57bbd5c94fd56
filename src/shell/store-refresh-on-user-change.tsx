import type { ReactNode } from 'react'

export function StoreRefreshOnUserChange({ children }: { children: ReactNode }) {
  return children
}
