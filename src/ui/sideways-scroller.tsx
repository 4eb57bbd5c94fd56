import { type ReactNode, useState } from 'react'
import { useNeedsTabStop } from '@/ui/use-needs-tab-stop'

/** Scrolls content that is wider than the screen, by keyboard too. */
export function SidewaysScroller({ children }: { children: ReactNode }) {
  const [box, setBox] = useState<HTMLElement | null>(null)
  const needsTabStop = useNeedsTabStop(box)
  return (
    <div
      ref={setBox}
      tabIndex={needsTabStop ? 0 : undefined}
      className="focus-ring w-full min-w-0 overflow-x-auto"
    >
      {children}
    </div>
  )
}
