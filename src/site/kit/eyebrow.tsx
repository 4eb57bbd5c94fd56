/*
 * Renders a label in a div, with an optional number in a span before it.
 */
import clsx from 'clsx'
import type { CSSProperties, ReactNode } from 'react'

interface Props {
  children: ReactNode
  /**
   * Tested for truth, so 0 leaves the span out while the string `'0'` shows.
   */
  n?: string | number
  plain?: boolean
  className?: string
  style?: CSSProperties
}

export function Eyebrow({ children, n, plain = false, className, style }: Props) {
  return (
    <div className={clsx('lp-eyebrow', plain && 'lp-eyebrow--plain', className)} style={style}>
      {n ? <span className="lp-eyebrow-n">{n}</span> : null}
      {children}
    </div>
  )
}
