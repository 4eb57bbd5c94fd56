/*
 * Wraps its children in the chosen tag with an entrance class, and hands the delay to the
 * stylesheet as `--d`: 200 becomes `200ms`.
 */
import clsx from 'clsx'
import type { CSSProperties, ReactNode } from 'react'

interface Props {
  children: ReactNode
  /** In milliseconds. */
  delay?: number
  as?: 'div' | 'span' | 'p' | 'h1' | 'h2' | 'ul'
  soft?: boolean
  className?: string
  /**
   * `--d` is written after these, so `delay` wins over a `--d` given here.
   */
  style?: CSSProperties
}

/** An entrance that plays once, on mount. */
export function RiseIn({ children, delay = 0, as: Tag = 'div', soft = false, className, style }: Props) {
  return (
    <Tag
      className={clsx(soft ? 'lp-rise-soft' : 'lp-rise', className)}
      style={{ ...style, '--d': `${delay}ms` } as CSSProperties}
    >
      {children}
    </Tag>
  )
}
