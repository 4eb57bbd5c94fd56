/*
 * Stacks an optional eyebrow, a heading and an optional lead in a block with `mv-reveal`, a class
 * that `useRevealOnScroll` looks for.
 */
import clsx from 'clsx'
import type { CSSProperties, ReactNode } from 'react'
import { Eyebrow } from './eyebrow'

interface Props {
  eyebrow?: ReactNode
  /**
   * Passed on to the eyebrow, so without `eyebrow` it does not show.
   */
  n?: string | number
  title: ReactNode
  lead?: ReactNode
  center?: boolean
  className?: string
  style?: CSSProperties
  /**
   * Changes the tag alone; the class stays `lp-h2`.
   */
  as?: 'h1' | 'h2' | 'h3'
}

export function SectionHead({
  eyebrow,
  n,
  title,
  lead,
  center,
  className,
  style,
  as: Heading = 'h2',
}: Props) {
  return (
    <div className={clsx('lp-head', center && 'lp-head--center', 'mv-reveal', className)} style={style}>
      {eyebrow && <Eyebrow n={n}>{eyebrow}</Eyebrow>}
      <Heading className="lp-h2">{title}</Heading>
      {lead && <p className="lp-lead">{lead}</p>}
    </div>
  )
}
