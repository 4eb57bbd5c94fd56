import type { ReactNode } from 'react'

/** A table cell with a name and, where there is one, a detail under it. */
export function TwoLines({ children, detail }: { children: ReactNode; detail?: ReactNode }) {
  return (
    <>
      <div className="font-medium text-ink">{children}</div>
      {detail && <div className="text-ink-soft text-xs">{detail}</div>}
    </>
  )
}
