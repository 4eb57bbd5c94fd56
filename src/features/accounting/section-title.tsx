/*
 * Renders a heading with a description; the optional ref reaches the outer div, for instance as a
 * scroll target.
 */
import type { Ref } from 'react'

export function SectionTitle({
  title,
  description,
  ref,
}: {
  title: string
  description: string
  ref?: Ref<HTMLDivElement>
}) {
  return (
    <div ref={ref} className="text-sm">
      <h2 className="font-semibold text-ink">{title}</h2>
      <p className="text-ink-soft">{description}</p>
    </div>
  )
}
