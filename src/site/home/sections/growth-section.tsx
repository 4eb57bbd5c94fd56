/*
 * Shows two cards side by side, one leading to the marketplaces page and the other to the Quarro
 * page. The first has a canvas and the second a prompt line, both marked with data-demo and empty
 * in this markup.
 */
import { Section } from '../../blocks/section'
import { ArrowLink } from '../../kit/arrow-link'
import { Eyebrow } from '../../kit/eyebrow'
import { useSpotlight } from '../../kit/use-spotlight'

export function GrowthSection() {
  // The returned ref goes on the dark card alone. As a hook it must run on every render in the
  // same order, so keep it above any early return.
  const spotlight = useSpotlight()
  // The prompt span starts with no text; the tile's minimum height of 74px keeps the card from
  // collapsing around the caret alone.
  return (
    <Section>
      <div className="show-pair lp-stagger">
        <div ref={spotlight} className="lp-card lp-card--dark show-stack min-h-[340px]">
          <Eyebrow>Marketplaces</Eyebrow>
          <h3 className="lp-h3 text-[28px]">
            Ready to run a marketplace?
            <br />
            We set it up with you.
          </h3>
          <p className="lp-body">
            One storefront, many sellers, a single checkout that works out each merchant’s share.
          </p>
          <canvas data-demo="flow" className="mt-auto h-[96px] w-full" />
          <ArrowLink white to="/marketplaces">
            Explore marketplaces
          </ArrowLink>
        </div>
        <div className="lp-card lp-card--lift show-stack min-h-[340px]">
          <Eyebrow>Quarro</Eyebrow>
          <h3 className="lp-h3 text-[28px]">
            No storefront yet?
            <br />
            Describe it.
          </h3>
          <p className="lp-body">
            Describe your store and get a working storefront, wired to your catalog, checkout and payments.
          </p>
          <div className="lp-tile lp-mono mt-auto mb-2 min-h-[74px] bg-(--lp-bg) p-4 text-[13px]">
            <span className="show-muted">› </span>
            <span data-demo="prompt" />
            <span className="lp-caret h-[14px] w-[7px]" />
          </div>
          <ArrowLink to="/quarro">Meet Quarro</ArrowLink>
        </div>
      </div>
    </Section>
  )
}
