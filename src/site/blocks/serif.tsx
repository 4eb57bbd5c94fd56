import type { ReactNode } from 'react'

/** The accented word of a heading. */
export function Serif({ children }: { children: ReactNode }) {
  return <span className="lp-serif">{children}</span>
}
