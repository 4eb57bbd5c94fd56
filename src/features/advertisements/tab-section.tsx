/*
 * Lays out one tab's content under a shared header, with title and description on one side and an
 * optional action on the other.
 */
import type { ReactNode } from 'react'

interface TabSectionProps {
  title: string
  description: string
  /**
   * Usually a button or similar control; when omitted, the header holds the texts alone.
   */
  action?: ReactNode
  children: ReactNode
}

export function TabSection({ title, description, action, children }: TabSectionProps) {
  return (
    <section className="flex flex-col gap-4">
      <header className="flex flex-wrap items-start justify-between gap-3">
        <div>
          <h2 className="font-semibold text-base text-ink">{title}</h2>
          <p className="max-w-3xl text-ink-soft text-sm">{description}</p>
        </div>
        {action}
      </header>
      {children}
    </section>
  )
}
