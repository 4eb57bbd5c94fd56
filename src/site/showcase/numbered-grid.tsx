/*
 * Lays out titled points in a ruled grid and numbers them by position, from "01".
 */
import clsx from 'clsx'
import { twoDigits } from './two-digits'

export interface Point {
  /**
   * Also the React key, so it must be unique within a grid.
   */
  title: string
  text: string
}

export function NumberedGrid({
  points,
  columns,
  className,
}: {
  points: Point[]
  /**
   * Becomes part of a class name, `lp-grid-rules--3` or `lp-grid-rules--4`.
   */
  columns: 3 | 4
  className?: string
}) {
  return (
    <div className={clsx('lp-grid-rules lp-stagger', `lp-grid-rules--${columns}`, className)}>
      {points.map(({ title, text }, index) => (
        <div key={title}>
          <span className="lp-index">{twoDigits(index)}</span>
          <h3 className="lp-h4 mt-5 mb-2">{title}</h3>
          <p className="lp-small">{text}</p>
        </div>
      ))}
    </div>
  )
}
