import { Search } from 'lucide-react'
import type { ReactNode } from 'react'

/** Looks like a search field; nothing can be typed into it. */
export function SearchBox({ children }: { children: ReactNode }) {
  return (
    <div className="lp-tile flex items-center gap-2.5 bg-(--lp-bg)">
      <Search size={15} aria-hidden="true" className="flex-none text-(--lp-ink-4)" />
      {children}
    </div>
  )
}
