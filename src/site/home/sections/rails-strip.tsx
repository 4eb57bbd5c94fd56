/*
 * A strip with a short line of text beside a marquee of the home page brands.
 */
import { Marquee } from '../../kit/marquee'
import { HOME_RAIL_BRANDS } from '../home-content'

export function RailsStrip() {
  // The min-w-0 class lets the marquee shrink below the width of its content, which a flex item
  // otherwise refuses to do.
  return (
    <section className="border-(--lp-line-soft) border-t">
      <div className="lp-container lp-rails">
        <p className="lp-small flex-none">Runs on the rails you already trust.</p>
        <Marquee duration={46} className="min-w-0">
          {HOME_RAIL_BRANDS.map(([name, background]) => (
            <span key={name} className="lp-rail-item">
              <span className="show-dot" style={{ background }} /> {name}
            </span>
          ))}
        </Marquee>
      </div>
    </section>
  )
}
