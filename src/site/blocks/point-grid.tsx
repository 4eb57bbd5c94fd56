/*
 * Lays out points in a ruled grid, each drawn by `Point`, which can also stand alone. The grid
 * passes a position counted from 1, which `twoDigits` prints as `01`, `02` and so on, or none when
 * `numbered` is off.
 */
import clsx from 'clsx'
import type { ReactNode } from 'react'
import { twoDigits } from './two-digits'

interface PointProps {
  /**
   * Counted from 1; left out, the point has no number.
   */
  position?: number
  title: string
  text?: string
  foot?: ReactNode
  className?: string
}

export function Point({ position, title, text, foot, className }: PointProps) {
  return (
    <div className={clsx('flex flex-col gap-2', className)}>
      {position && <span className="lp-index mb-2">{twoDigits(position)}</span>}
      <h3 className="lp-h4">{title}</h3>
      {text && <p className="lp-small">{text}</p>}
      {foot && <p className="mt-auto pt-3 text-(--lp-ink-3) text-[13px]">{foot}</p>}
    </div>
  )
}

interface Props {
  /**
   * The title is the React key, so titles must differ. A foot without a text needs `undefined` in
   * the second place.
   */
  points: readonly (readonly [title: string, text?: string, foot?: ReactNode])[]
  /**
   * Becomes part of a class name, so 3 gives `lp-grid-rules--3`; another count needs its own style
   * rule.
   */
  columns: 2 | 3 | 4
  numbered?: boolean
  className?: string
}

/** A ruled grid of titled points. */
export function PointGrid({ points, columns, numbered = true, className }: Props) {
  return (
    <div className={clsx('lp-grid-rules lp-stagger', `lp-grid-rules--${columns}`, className)}>
      {points.map(([title, text, foot], index) => (
        <Point
          key={title}
          position={numbered ? index + 1 : undefined}
          title={title}
          text={text}
          foot={foot}
        />
      ))}
    </div>
  )
}
