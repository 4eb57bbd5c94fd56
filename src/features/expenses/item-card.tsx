/*
 * Lays out a bordered card and the label and value lines that can go inside it, without any state.
 * `ItemCard` renders an `li`, so it belongs inside a list element.
 */
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

interface ItemCardProps {
  title: string
  /**
   * Null, undefined and an empty text all leave the paragraph out.
   */
  description?: string | null
  /**
   * Placed to the right of the title, as given.
   */
  actions: ReactNode
  children: ReactNode
}

/** A category or a recurring template in its grid. */
export function ItemCard({ title, description, actions, children }: ItemCardProps) {
  return (
    <li className="flex min-w-0 flex-col gap-2 rounded-xl border border-line bg-surface px-4 pt-2.5 pb-4 text-sm">
      <div className="-mr-2 flex items-start">
        <div className="wrap-anywhere min-w-0 grow pt-1.5">
          <h3 className="font-semibold">{title}</h3>
          {description && <p className="text-ink-soft">{description}</p>}
        </div>
        {actions}
      </div>
      {children}
    </li>
  )
}

/**
 * `className` reaches the value and not the label, so a caller can style an amount by itself.
 */
export function CardLine({
  label,
  className,
  children,
}: {
  label: string
  className?: string
  children: ReactNode
}) {
  return (
    <p className="flex items-center justify-between gap-3">
      <span className="text-ink-soft">{label}</span>
      <span className={cn('font-medium tabular-nums', className)}>{children}</span>
    </p>
  )
}
