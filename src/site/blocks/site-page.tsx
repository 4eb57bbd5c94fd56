import type { ReactNode } from 'react'
import { useRevealOnScroll } from '../kit/use-reveal-on-scroll'
import './blocks.css'

/** The root of a page that is built from these blocks. */
export function SitePage({ label, children }: { label: string; children: ReactNode }) {
  useRevealOnScroll()
  return <div data-screen-label={label}>{children}</div>
}
