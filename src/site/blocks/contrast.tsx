import { Eyebrow } from '../kit/eyebrow'
import { TickList } from './tick-list'

interface Side {
  eyebrow: string
  title: string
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
        <h3 className="lp-h3 mt-3">{alone.title}</h3>
        <ul>
          {alone.items.map((item) => (
            <li key={item}>{item}</li>
          ))}
        </ul>
        <p className="lp-mono mt-auto pt-8 text-xs">{alone.foot}</p>
      </div>
      <div className="flex flex-col">
        <Eyebrow plain>{platform.eyebrow}</Eyebrow>
        <h3 className="lp-h3 mt-3">{platform.title}</h3>
        <TickList items={platform.items} />
        <p className="lp-mono mt-auto pt-8 text-(--lp-blue) text-xs">{platform.foot}</p>
      </div>
    </div>
  )
}
