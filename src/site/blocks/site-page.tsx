/*
 * Wraps a page in one labelled root, loads the stylesheet for the blocks and calls
 * `useRevealOnScroll` once for the whole page.
 */
import type { ReactNode, Ref } from 'react'
import { useRevealOnScroll } from '../kit/use-reveal-on-scroll'
import './blocks.css'

interface Props {
  label: string
  ref?: Ref<HTMLDivElement>
  children: ReactNode
}

/** The root of every page. */
export function SitePage({ label, ref, children }: Props) {
  useRevealOnScroll()
  return (
    <div ref={ref} data-screen-label={label}>
      {children}
    </div>
  )
}
