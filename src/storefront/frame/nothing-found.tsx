import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'

interface NothingFoundProps {
  icon: ReactNode
  title: string
  description: string
  /** Where to go on from here. */
  link: { label: string; to: string }
}

/** In place of a page whose address leads nowhere. */
export function NothingFound({ link, ...rest }: NothingFoundProps) {
  return (
    <EmptyState
      {...rest}
      className="py-24"
      action={
        <Link to={link.to} className={buttonStyles({ variant: 'primary' })}>
          {link.label}
        </Link>
      }
    />
  )
}
