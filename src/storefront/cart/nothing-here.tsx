/*
 * Draws a centred icon, heading and text with a link to the product list, for a place that has no
 * items to show. The icon is hidden from screen readers, so the title and description must carry
 * the meaning alone.
 */
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { buttonStyles } from '@/ui/button'

interface NothingHereProps {
  icon: ReactNode
  title: string
  description: string
  /** The label of the link to the product list. */
  action: string
  /**
   * Runs on a click of the link, before the router moves to /products.
   */
  onNavigate?: () => void
}

/** The empty state of a bag, wishlist or order history. */
export function NothingHere({ icon, title, description, action, onNavigate }: NothingHereProps) {
  return (
    <div className="flex flex-col items-center px-4 py-16 text-center">
      <div
        aria-hidden="true"
        className="grid size-20 place-items-center rounded-full bg-brand-50 text-brand-600 [&_svg]:size-8 [&_svg]:stroke-[1.5]"
      >
        {icon}
      </div>
      <h2 className="mt-6 font-semibold text-ink text-xl tracking-tight">{title}</h2>
      <p className="mt-2 max-w-sm text-pretty text-ink-soft">{description}</p>
      <Link
        to="/products"
        onClick={onNavigate}
        className={buttonStyles({ variant: 'primary', size: 'lg', className: 'mt-7' })}
      >
        {action}
      </Link>
    </div>
  )
}
