/*
 * Lays out one tool as a block of copy with an optional panel next to it. The brand line combines
 * a coloured name, an optional default tag and a status tag that is always present. Kicker, title
 * and panel leave no empty element behind when they are omitted.
 */
import clsx from 'clsx'
import type { ReactNode } from 'react'
import { Dot } from '../blocks/mock-ups'

function BrandTag({
  colour,
  square = colour,
  children,
}: {
  colour: string
  /**
   * Falls back to the text colour when undefined, which is also what ToolItem passes on if it got
   * no square. A separate value allows darker text beside a brighter dot.
   */
  square?: string
  children: ReactNode
}) {
  return (
    <span className="lp-tag px-0 font-semibold text-[13px]" style={{ color: colour }}>
      <Dot square colour={square} />
      {children}
    </span>
  )
}

interface Props {
  kicker?: string
  brand: string
  colour: string
  square?: string
  /**
   * Adds a tag next to the status, so a default tool shows both "Default" and "Live".
   */
  isDefault?: boolean
  /** It can be connected, but nothing uses it yet. */
  isPlanned?: boolean
  title?: string
  panel?: ReactNode
  children: ReactNode
}

/** One tool of the tour, with its sample panel beside it. */
export function ToolItem({
  kicker,
  brand,
  colour,
  square,
  isDefault,
  isPlanned,
  title,
  panel,
  children,
}: Props) {
  // The second grid column exists just when there is a panel; otherwise the copy would be squeezed
  // into half the width.
  return (
    <div
      className={clsx('grid items-center gap-6 border-(--lp-line) border-t py-7', panel && 'md:grid-cols-2')}
    >
      <div className="grid gap-3">
        {kicker && <p className="lp-caption">{kicker}</p>}
        <div className="flex items-center gap-2">
          <BrandTag colour={colour} square={square}>
            {brand}
          </BrandTag>
          {isDefault && <span className="lp-tag lp-tag--gray">Default</span>}
          <span className={clsx('lp-tag', isPlanned ? 'lp-tag--gray' : 'lp-tag--green')}>
            {isPlanned ? 'Planned' : 'Live'}
          </span>
        </div>
        {title && <h4 className="lp-h4 text-xl">{title}</h4>}
        <p className="lp-small">{children}</p>
      </div>
      {panel}
    </div>
  )
}
