/*
 * Sets two columns side by side from the same `Side` shape. The `alone` points are a bare list,
 * while the `platform` points go through `TickList` and end in a bold blue foot, so the ticks and
 * colour mark out the second column.
 */
import { Eyebrow } from '../kit/eyebrow'
import { TickList } from './tick-list'

interface Side {
  /**
   * Both columns are built from these same four fields, and the caller has to fill in all of them.
   */
  eyebrow: string
  title: string
  /**
   * Each point is also its React key in both columns, so the strings within one side must differ.
   */
  items: string[]
  foot: string
}

/** Going it alone, beside doing it on the platform. */
export function Contrast({ alone, platform }: { alone: Side; platform: Side }) {
  return (
    <div className="lp-contrast mv-reveal">
      <div className="flex flex-col">
        <Eyebrow plain className="text-(--lp-ink-2)">
          {alone.eyebrow}
        </Eyebrow>
        <h3 className="lp-h3 mt-3 text-[22px]">{alone.title}</h3>
        <ul className="mb-7">
          {alone.items.map((item) => (
            <li key={item}>{item}</li>
          ))}
        </ul>
        <p className="lp-contrast-foot">{alone.foot}</p>
      </div>
      <div className="flex flex-col">
        <Eyebrow plain>{platform.eyebrow}</Eyebrow>
        <h3 className="lp-h3 mt-3 text-[22px]">{platform.title}</h3>
        <TickList items={platform.items} className="mb-7" />
        <p className="lp-contrast-foot font-bold text-(--lp-blue)">{platform.foot}</p>
      </div>
    </div>
  )
}
