/*
 * Puts a title and an optional description above whatever list it is given.
 */
import type { ReactNode } from 'react'

interface ListSectionProps {
  title: string
  description?: string
  children: ReactNode
}

/** A heading over a list, which brings its own frame. */
export function ListSection({ title, description, children }: ListSectionProps) {
  // `min-w-0` lets the section shrink inside a flex or grid parent, so a wide list can't push it
  // out.
  return (
    <section className="min-w-0">
      <header className="mb-3">
        <h2 className="font-semibold text-ink text-sm">{title}</h2>
        {description && <p className="mt-0.5 max-w-3xl text-ink-soft text-sm">{description}</p>}
      </header>
      {children}
    </section>
  )
}
