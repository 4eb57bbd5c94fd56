import type { ReactNode } from 'react'

/** Pales what was read for the filter before, until the answer to the new one is there. */
export function Outdated({ when, children }: { when: boolean; children: ReactNode }) {
  return (
    <div aria-busy={when} className={when ? 'opacity-60' : undefined}>
      {children}
    </div>
  )
}
