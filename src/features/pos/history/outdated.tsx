import type { ReactNode } from 'react'

/** Dims the previous filter's results until the new ones have loaded. */
export function Outdated({ when, children }: { when: boolean; children: ReactNode }) {
  return (
    <div aria-busy={when} className={when ? 'opacity-60' : undefined}>
      {children}
    </div>
  )
}
