/*
 * Puts the home page together from its sections, in reading order, and starts the demonstrations
 * within them. The page root gets its ref from useDemo, which is given the function that looks up
 * the demonstrations' parts below a root element. The ecosystem diagram isn't among those: it
 * keeps its own React state and its own observer.
 */
import { scrollToId } from '../blocks/scroll-to'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { useDemo } from '../kit/use-demo'
import '../showcase/showcase.css'
import { StartFreePanel } from '../showcase/start-free-panel'
import { TrustStrip } from '../showcase/trust-strip'
import { startHomeDemonstrations } from './demos/start-home-demonstrations'
import { EcosystemDiagram } from './diagram/ecosystem-diagram'
import './home.css'
import { AccountingSection } from './sections/accounting-section'
import { AssistantSection } from './sections/assistant-section'
import { ComparisonSection } from './sections/comparison-section'
import { ConversionSection } from './sections/conversion-section'
import { GrowthSection } from './sections/growth-section'
import { HardPartsSection } from './sections/hard-parts-section'
import { HomeHero } from './sections/home-hero'
import { HomeTour } from './sections/home-tour'
import { IntegrationsSection } from './sections/integrations-section'
import { RailsStrip } from './sections/rails-strip'
import { StorefrontSection } from './sections/storefront-section'
import { WholeBusinessSection } from './sections/whole-business-section'

export default function LandingHomePage() {
  // The demonstrations search inside a root element, so a section with a demonstration has to stay
  // within the element that takes this ref.
  const root = useDemo<HTMLDivElement>(startHomeDemonstrations)
  // The hero's button scrolls to the id of the wrapper around the diagram, so the two strings must
  // match. The wrapper's scroll margin leaves 72 pixels free above the diagram when the page stops
  // there.
  return (
    <SitePage ref={root} label="Home">
      <HomeHero onSeeItInAction={() => scrollToId('ecosystem')} />
      <RailsStrip />
      <div id="ecosystem" className="scroll-mt-[72px]">
        <EcosystemDiagram />
      </div>
      <WholeBusinessSection />
      <HomeTour />
      <ConversionSection />
      <AccountingSection />
      <AssistantSection />
      <StorefrontSection />
      <HardPartsSection />
      <ComparisonSection />
      <IntegrationsSection />
      <GrowthSection />
      <TrustStrip noCode="Run everything from a visual dashboard. Without a storefront, describe one and Quarro builds it. Bring developers in when you want them." />
      <StartFreePanel
        title={
          <>
            Your store, running the way it <Serif>should.</Serif>
          </>
        }
        lead="Start free today — no code, no card to begin."
      />
    </SitePage>
  )
}
