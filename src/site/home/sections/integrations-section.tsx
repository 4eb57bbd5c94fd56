/*
 * Shows the integration brands as two marquee rows running in opposite directions, with a link to
 * the full list below. Chips turns name and colour pairs into labels for both rows.
 */
import { Section } from '../../blocks/section'
import { ArrowLink } from '../../kit/arrow-link'
import { Marquee } from '../../kit/marquee'
import { SectionHead } from '../../kit/section-head'
import { HOME_RAIL_BRANDS } from '../home-content'

/**
 * The names are keys, so a row can't hold the same brand twice. The "default" tag depends on the
 * exact name "Stripe"; renaming it in the brand list would drop the tag.
 */
function Chips({ brands }: { brands: typeof HOME_RAIL_BRANDS }) {
  return brands.map(([name, background]) => (
    <span key={name} className="lp-chip h-11 px-5 text-[15px]">
      <span className="show-dot" style={{ background }} /> {name}
      {name === 'Stripe' && <span className="lp-tag lp-tag--blue">default</span>}
    </span>
  ))
}

export function IntegrationsSection() {
  // Both slices cut at 6, so no brand is lost or repeated between the rows.
  return (
    <Section tone="band" className="py-[88px]">
      <SectionHead
        center
        eyebrow="Integrations"
        title="Bring your stack. Keep one source of truth."
        lead="Merovant connects to the tools that move your business, and stays the single source of truth behind them."
      />
      {/* No wider than one copy of a row, or its end would come into view. */}
      <div className="mv-reveal mx-auto grid max-w-[760px] grid-cols-1 gap-3">
        <Marquee duration={52}>
          <Chips brands={HOME_RAIL_BRANDS.slice(0, 6)} />
        </Marquee>
        <Marquee duration={58} reverse>
          <Chips brands={[...HOME_RAIL_BRANDS.slice(6), ['Any storefront', '#2563EB']]} />
        </Marquee>
      </div>
      <div className="mv-reveal mt-9 text-center">
        <ArrowLink to="/integrations">Explore integrations</ArrowLink>
      </div>
    </Section>
  )
}
