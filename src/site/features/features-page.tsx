/*
 * Assembles the features page as a fixed sequence of sections inside SitePage, ending with the
 * trust strip and the sign-up panel. The sections take their copy from their own modules; the
 * "hard parts" band, the trust strip and the closing panel get theirs here. The one link between
 * siblings is a ref: the hero's button calls back to this page, which scrolls to the explorer
 * section.
 */
import { useRef } from 'react'
import { PointGrid } from '../blocks/point-grid'
import { Section } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { SectionHead } from '../kit/section-head'
import { HARD_PARTS } from '../showcase/hard-parts'
import '../showcase/showcase.css'
import { StartFreePanel } from '../showcase/start-free-panel'
import { TrustStrip } from '../showcase/trust-strip'
import './features.css'
import { AdvertisingSection } from './sections/advertising-section'
import { ChannelsSection } from './sections/channels-section'
import { ExplorerSection } from './sections/explorer-section'
import { FeaturesHero } from './sections/features-hero'
import { FeaturesTour } from './sections/features-tour'
import { InsightSection } from './sections/insight-section'
import { MerchandisingSection } from './sections/merchandising-section'
import { QuestionsSection } from './sections/questions-section'
import { RoomToGrowSection } from './sections/room-to-grow-section'
import { YourWaySection } from './sections/your-way-section'

export default function FeaturesPage() {
  // The ref lives here because the hero that triggers the scroll and the section it scrolls to are
  // siblings. ExplorerSection has to pass it on to an element: while current is null, the optional
  // call makes a click do nothing, without an error. The callback reads current at the moment of
  // the click, so it finds the section although the hero renders first.
  const explorer = useRef<HTMLElement>(null)
  return (
    <SitePage label="Features">
      <FeaturesHero
        onExplore={() => explorer.current?.scrollIntoView({ behavior: 'smooth', block: 'center' })}
      />
      <ChannelsSection />
      <FeaturesTour />
      <InsightSection />
      <ExplorerSection ref={explorer} />
      <QuestionsSection />
      <MerchandisingSection />
      <AdvertisingSection />
      <Section tone="dark" className="lp-dark--edge overflow-hidden">
        <div className="lp-glow lp-glow--bl -z-10" />
        <SectionHead
          eyebrow="Under the surface"
          title="The hard parts of commerce, handled for you."
          lead="Edge cases multiply as sales grow. Merovant handles them, so that you lose neither customers nor money to them."
        />
        <PointGrid points={HARD_PARTS} columns={3} />
      </Section>
      <YourWaySection />
      <RoomToGrowSection />
      <TrustStrip
        data="Isolated, never mixed with another business's data, and yours to export or delete."
        noCode="Everything runs from a visual dashboard. Developers join when you want them."
      />
      <StartFreePanel
        title={
          <>
            See it running on your own <Serif>store.</Serif>
          </>
        }
        lead="Start free, and bring your catalog along."
        contactLabel="Book a demo"
      />
    </SitePage>
  )
}
