/*
 * Puts the pitch for using any storefront beside a picture of one. PitchColumn renders the text
 * half from POINTS, and the other half is drawn here: a framed sample shop, an arrow, and a dark
 * block naming the parts of the engine behind it. The sample is static markup, and the working
 * links of the section sit in the text half.
 */
import { ArrowDown } from 'lucide-react'
import { Link } from 'react-router'
import { Section } from '../../blocks/section'
import { Serif } from '../../blocks/serif'
import { ProductTiles } from '../../showcase/product-tiles'
import { PitchColumn } from './pitch-column'

/**
 * The last text is an element rather than a string, because it holds a link to the Quarro page. It
 * is created once at module load, but the Link needs a router around it when it renders.
 * PitchColumn places each text inside a paragraph, so the fragment keeps to inline content.
 */
const POINTS = [
  { title: 'Any front end', text: 'A website, an app or a kiosk reads the same catalog from one feed.' },
  {
    title: 'No template prison',
    text: 'Design it the way your brand looks, and redesign it without moving your data.',
  },
  {
    title: 'No storefront yet? Describe it.',
    text: (
      <>
        <Link to="/quarro" className="font-bold text-(--lp-blue)">
          Quarro
        </Link>{' '}
        generates a complete storefront from a description, connected to your store on day one.
      </>
    ),
  },
]

export function StorefrontSection() {
  // The shop's menu items and its "Shop now" button are plain spans, so they can't be followed or
  // focused, and ProductTiles is asked for its decorative form. Menu items and engine parts use
  // their own text as keys, so each list needs distinct words. The six parts fill two rows of
  // three on small screens and one row of six from the lg breakpoint; a seventh would start a new
  // row.
  return (
    <Section>
      <div className="show-split">
        <PitchColumn
          eyebrow="Power any storefront"
          title={
            <>
              Your storefront, exactly how you want it. The commerce, <Serif>handled.</Serif>
            </>
          }
          lead="You decide what customers see. Merovant runs the engine behind whatever storefront you put in front of them."
          points={POINTS}
          more="See how it works"
        />
        <div className="mv-reveal">
          <div className="lp-store lp-frame">
            <div className="flex items-center gap-3 px-4 py-3 text-(--lp-ink-2) text-[11.5px] sm:gap-5 sm:px-5 sm:text-[12.5px]">
              <span className="lp-serif mr-auto text-(--lp-ink) text-[22px] not-italic">yourbrand</span>
              {['Shop', 'Lookbook', 'Journal', 'Cart · 2'].map((item) => (
                <span key={item} className="whitespace-nowrap">
                  {item}
                </span>
              ))}
            </div>
            <div className="lp-store-hero">
              <div className="lp-serif text-[34px] leading-none">New season, outside.</div>
              <div className="mt-2 text-[13.5px]">Layers for the cold months</div>
              <span className="mt-5 inline-block rounded-full bg-white px-4 py-1.5 font-semibold text-(--lp-ink) text-[12.5px]">
                Shop now
              </span>
            </div>
            <div className="p-5">
              <ProductTiles decorative />
            </div>
          </div>
          <div className="lp-mono show-muted my-4 flex items-center justify-center gap-2 text-[12px]">
            <ArrowDown size={13} aria-hidden="true" /> powered by your commerce engine
          </div>
          <div className="grid grid-cols-3 gap-1.5 rounded-[16px] bg-(--lp-dark) p-3 lg:grid-cols-6">
            {['Catalog', 'Cart', 'Checkout', 'Payments', 'Customers', 'Stock'].map((part) => (
              <span
                key={part}
                className="lp-tag justify-center bg-(--lp-dark-line) px-0 py-2 text-(--lp-dark-text)"
              >
                {part}
              </span>
            ))}
          </div>
        </div>
      </div>
    </Section>
  )
}
