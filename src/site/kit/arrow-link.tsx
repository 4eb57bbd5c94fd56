import clsx from 'clsx'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { ArrowIcon } from './arrow-icon'

interface Props {
  /** A path of the application. */
  to?: string
  /** An outside address, opened in a new tab. */
  href?: string
  onClick?: () => void
  children: ReactNode
  white?: boolean
  className?: string
}

export function ArrowLink({ to, href, onClick, children, white = false, className }: Props) {
  const sharedProps = {
    className: clsx('lp-arrow', white && 'lp-arrow--white', className),
    children: (
      <>
        {children} <ArrowIcon />
      </>
    ),
  }
  if (href) return <a href={href} target="_blank" rel="noopener" {...sharedProps} />
  if (to) return <Link to={to} onClick={onClick} {...sharedProps} />
  // biome-ignore lint/a11y/useSemanticElements: it leads somewhere, but has no address.
  return <button type="button" role="link" onClick={onClick} {...sharedProps} />
}
