import type { ReactNode } from 'react'

/** Around every page that isn't `bare`; the router renders it. A page sets its own width with `PAGE_WIDTH`. */
export function StorefrontLayout({ children }: { children: ReactNode }) {
  return (
    <div className="flex min-h-dvh flex-col bg-surface">
      <main className="flex-1">{children}</main>
    </div>
  )
}
