/*
 * Gives one button look to three elements: an anchor for `href`, a router link for `to`, and a
 * plain button otherwise.
 */
import clsx from 'clsx'
import type { CSSProperties, ReactNode } from 'react'
import { Link } from 'react-router'

interface Props {
  variant?: 'primary' | 'secondary' | 'ghost' | 'on-dark'
  size?: 'sm' | 'lg'
  /** A path of the application: a real link that navigates without a page load. */
  to?: string
  /** An outside address. */
  href?: string
  target?: string
  onClick?: () => void
  children: ReactNode
  className?: string
  style?: CSSProperties
  ariaLabel?: string
}

export function LandingButton({
  variant = 'primary',
  size,
  to,
  href,
  target,
  onClick,
  className,
  ariaLabel,
  ...rest
}: Props) {
  // `children` and `style` travel in `rest`; a new prop that is not destructured above would land
  // on the element as well.
  const sharedProps = {
    ...rest,
    className: clsx('lp-btn', `lp-btn--${variant}`, size && `lp-btn--${size}`, className),
    'aria-label': ariaLabel,
  }
  // Tested before `to`, so `href` wins when both are given.
  if (href)
    return (
      <a href={href} target={target} rel={target === '_blank' ? 'noopener' : undefined} {...sharedProps} />
    )
  if (to) return <Link to={to} onClick={onClick} {...sharedProps} />
  // The explicit type keeps a click from submitting a surrounding form.
  return <button type="button" onClick={onClick} {...sharedProps} />
}
