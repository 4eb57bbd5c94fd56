/*
 * Draws the top of a page in one of two layouts, chosen by whether `visual` is given. The copy is
 * built once and then placed either in a grid beside the visual or alone and centred. `RiseIn`
 * brings the parts in one after another by their delays, and `children` follow below in both
 * layouts.
 */
import clsx from 'clsx'
import type { ReactNode } from 'react'
import { RiseIn } from '../kit/rise-in'

interface Props {
  kicker: ReactNode
  /**
   * Exactly two lines. They stand under each other from the `md` width up; below it they run on as
   * one text, which is why a space is kept between them.
   */
  lines: [ReactNode, ReactNode]
  lead: ReactNode
  /**
   * `proof` is drawn inside the same block, so leaving out the actions leaves out the proof as
   * well.
   */
  actions?: ReactNode
  /** Stands under the actions. */
  proof?: ReactNode
  /** Stands beside the copy; without it the copy is centred. */
  visual?: ReactNode
  dark?: boolean
  /** Stands under the copy, at full width. */
  children?: ReactNode
}

export function Hero({ kicker, lines, lead, actions, proof, visual, dark, children }: Props) {
  // The delays run down the text: 80 and 200 ms for the lines, 340 for the lead, 440 for the
  // actions. The visual's 260 ms puts it between the second line and the lead.
  const copy = (
    <div className={clsx('lp-hero-copy', !visual && 'mx-auto max-w-5xl items-center text-center')}>
      <RiseIn soft>{kicker}</RiseIn>
      <h1
        className={clsx(
          'lp-display',
          visual ? 'text-[clamp(38px,4.2vw,58px)]' : 'text-[clamp(38px,5.2vw,74px)]',
        )}
      >
        <RiseIn as="span" delay={80} className="md:block">
          {lines[0]}
        </RiseIn>{' '}
        <RiseIn as="span" delay={200} className="md:block">
          {lines[1]}
        </RiseIn>
      </h1>
      <RiseIn as="p" soft delay={340} className="lp-lead max-w-2xl">
        {lead}
      </RiseIn>
      {actions && (
        <RiseIn soft delay={440} className="w-full">
          <div className={clsx('lp-hero-ctas', !visual && 'justify-center')}>{actions}</div>
          {proof}
        </RiseIn>
      )}
    </div>
  )
  return (
    <section className={clsx('lp-hero', dark && 'lp-dark')}>
      <div className="lp-dots" />
      <div className={clsx('lp-glow', visual ? 'lp-glow--tr' : 'lp-glow--top')} />
      <div className="lp-container">
        {visual ? (
          <div className="lp-hero-grid">
            {copy}
            <RiseIn soft delay={260}>
              {visual}
            </RiseIn>
          </div>
        ) : (
          copy
        )}
        {children}
      </div>
    </section>
  )
}

export function HeroPill({ children }: { children: ReactNode }) {
  return (
    <span className="lp-hero-pill">
      <span className="lp-chip-dot" />
      {children}
    </span>
  )
}
