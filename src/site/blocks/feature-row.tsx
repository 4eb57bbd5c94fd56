/*
 * Puts a block of text and a picture, passed as `children`, into one split row. The component
 * takes no index or side, so the swap between rows isn't decided in its markup. `extra` gets its
 * wrapper only when there is something in it.
 */
import type { ReactNode } from 'react'

interface Props {
  kicker: string
  title: string
  text: string
  extra?: ReactNode
  children: ReactNode
}

/** Copy beside an illustration; every second row swaps sides. */
export function FeatureRow({ kicker, title, text, extra, children }: Props) {
  return (
    <article className="lp-row lp-split mv-reveal">
      <div className="flex flex-col gap-4">
        <p className="lp-chapter-kicker">{kicker}</p>
        <h3 className="lp-h3">{title}</h3>
        <p className="lp-body">{text}</p>
        {extra && <div className="lp-small">{extra}</div>}
      </div>
      <div className="lp-chapter-visual mt-0">{children}</div>
    </article>
  )
}
