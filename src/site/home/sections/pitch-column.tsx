/*
 * Stacks an eyebrow, heading, lead and ruled list of points above a link to the features page, all
 * supplied by the calling section.
 */
import type { ReactNode } from 'react'
import { ArrowLink } from '../../kit/arrow-link'
import { Eyebrow } from '../../kit/eyebrow'

interface Props {
  eyebrow: string
  title: ReactNode
  lead: string
  /**
   * Each title is also the key of its row, so titles must differ within a list. The text lands
   * inside a paragraph, so pass inline content such as a link, not block elements.
   */
  points: { title: string; text: ReactNode }[]
  /** The text of the link to the features page. */
  more: string
}

/** The text half of a two-column section. */
export function PitchColumn({ eyebrow, title, lead, points, more }: Props) {
  return (
    <div className="mv-reveal">
      <Eyebrow>{eyebrow}</Eyebrow>
      <h2 className="lp-h2 my-[18px]">{title}</h2>
      <p className="lp-lead">{lead}</p>
      <div className="my-7 border-(--lp-line) border-t">
        {points.map((point) => (
          <div key={point.title} className="border-(--lp-line) border-b py-4">
            <h3 className="lp-h4">{point.title}</h3>
            <p className="lp-small mt-1">{point.text}</p>
          </div>
        ))}
      </div>
      <ArrowLink to="/features">{more}</ArrowLink>
    </div>
  )
}
