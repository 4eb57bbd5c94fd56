/*
 * Gives the gallery's sections their common frame, and rows that wrap.
 */
import type { ReactNode } from 'react'

/**
 * The title also makes the id, "One record" becoming `one-record`, so renaming "Lists" would break
 * the link to `#lists`.
 */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section id={title.toLowerCase().replaceAll(' ', '-')} className="flex min-w-0 flex-col gap-4">
      <h2 className="border-line border-b pb-2 font-semibold text-base">{title}</h2>
      {children}
    </section>
  )
}

export function Row({ children }: { children: ReactNode }) {
  return <div className="flex flex-wrap items-center gap-3">{children}</div>
}
