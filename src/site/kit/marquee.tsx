/*
 * Renders its children twice in one track and hides the second copy from assistive technology, so
 * that they are read out once.
 */
import clsx from 'clsx'
import type { CSSProperties, ReactNode } from 'react'

interface Props {
  /**
   * Mounted twice, so an `id` in here would occur twice in the page.
   */
  children: ReactNode
  reverse?: boolean
  /** Seconds a cycle. */
  duration?: number
  className?: string
}

export function Marquee({ children, reverse = false, duration = 42, className }: Props) {
  return (
    <div className={clsx('lp-marquee', reverse && 'lp-marquee--reverse', className)} aria-hidden={false}>
      <div className="lp-marquee-track" style={{ '--dur': `${duration}s` } as CSSProperties}>
        {children}
        <div aria-hidden="true" className="lp-marquee-copy">
          {children}
        </div>
      </div>
    </div>
  )
}
