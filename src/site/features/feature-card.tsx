/*
 * Renders one titled card of body text, with optional parts around it that appear just when the
 * caller passes them. The eyebrow comes above the title; ticks, titled items, children and footer
 * follow the text in that order. It holds no state, so its output depends on its props alone.
 */
import clsx from 'clsx'
import type { ReactNode } from 'react'
import { TickList } from '../blocks/tick-list'
import { Eyebrow } from '../kit/eyebrow'

interface Props {
  eyebrow?: string
  title: string
  text: string
  ticks?: string[]
  /** Short texts by their titles. */
  items?: Record<string, string>
  children?: ReactNode
  footer?: ReactNode
  lift?: boolean
}

export function FeatureCard({ eyebrow, title, text, ticks, items, children, footer, lift = false }: Props) {
  // Missing items become an empty list, which leaves out the whole dl. Three entries get three
  // columns from the lg width up, while four, like two, get two columns from md.
  const entries = Object.entries(items ?? {})
  return (
    <div className={clsx('lp-card show-stack', lift && 'lp-card--lift')}>
      {eyebrow && <Eyebrow plain>{eyebrow}</Eyebrow>}
      <h3 className="lp-h3 text-[22px]">{title}</h3>
      <p className="lp-body text-[15px]">{text}</p>
      {ticks && <TickList items={ticks} className="my-2 text-[15px]" />}
      {entries.length > 0 && (
        <dl
          className={clsx(
            'mt-2 grid gap-x-6 gap-y-4',
            entries.length === 3 ? 'lg:grid-cols-3' : 'md:grid-cols-2',
          )}
        >
          {entries.map(([name, detail]) => (
            <div key={name} className="border-(--lp-line-soft) border-t pt-4">
              <dt className="font-semibold text-[14.5px]">{name}</dt>
              <dd className="lp-small mt-1 text-[13.5px]">{detail}</dd>
            </div>
          ))}
        </dl>
      )}
      {children}
      {footer && <div className="show-foot lp-small">{footer}</div>}
    </div>
  )
}
