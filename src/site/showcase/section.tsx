import clsx from 'clsx'
import type { ComponentProps } from 'react'

/** A section of a page with its content column. */
export function Section({
  band = false,
  className,
  children,
  ...rest
}: ComponentProps<'section'> & { band?: boolean }) {
  return (
    <section className={clsx('lp-section', band && 'lp-band', className)} {...rest}>
      <div className="lp-container">{children}</div>
    </section>
  )
}
