/*
 * Draws the title and description of a settings section, with optional buttons beside them that
 * wrap below when space is short.
 */
import type { ReactNode } from 'react'

export interface SectionHeadingProps {
  title: string
  description: string
  /**
   * Without actions the container is left out too, so no empty box takes part in the layout.
   */
  actions?: ReactNode
}

/** The head of one section of the settings. */
export function SectionHeading({ title, description, actions }: SectionHeadingProps) {
  return (
    <header className="flex flex-wrap items-start justify-between gap-x-6 gap-y-3">
      <div className="min-w-0 grow basis-80">
        <h2 className="font-semibold text-base text-ink">{title}</h2>
        <p className="mt-0.5 text-pretty text-ink-soft text-sm">{description}</p>
      </div>
      {actions && <div className="flex items-center gap-2">{actions}</div>}
    </header>
  )
}
