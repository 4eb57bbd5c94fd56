/*
 * Draws a centred dark card inside a tight `Section`, with a heading, an optional lead and a row
 * for the children. When the children render nothing, `empty:hidden` takes the row away, so the
 * card keeps no gap for it.
 */
import type { ReactNode } from 'react'
import { Section } from './section'

export function ClosingCard({
  title,
  lead,
  children,
}: {
  title: ReactNode
  lead?: string
  children: ReactNode
}) {
  return (
    <Section tight>
      <div className="lp-dark mv-reveal flex flex-col items-center gap-6 overflow-hidden rounded-[28px] px-5 py-[clamp(56px,8vw,104px)] text-center">
        <div className="lp-glow lp-glow--top -z-1" />
        <h2 className="lp-h2">{title}</h2>
        {lead && <p className="lp-lead max-w-xl">{lead}</p>}
        <div className="lp-hero-ctas justify-center empty:hidden">{children}</div>
      </div>
    </Section>
  )
}
