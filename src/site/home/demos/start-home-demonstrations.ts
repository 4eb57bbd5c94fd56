/*
 * Connects the home page's demonstrations to the sections they play in. Each key of the table
 * names a part of the page, the section around that part is handed to runInView with the matching
 * start function, and what runInView returns is registered with the clock's onStop.
 */
import { type DemoClock, runInView } from '../../kit/use-demo'
import { startConversionFunnel } from './conversion-funnel'
import { findPart } from './demo-dom'
import { startJournalFeed } from './journal-feed'
import { startMarketplaceFlow } from './marketplace-flow'
import { startPromptTypewriter } from './prompt-typewriter'
import { startSalesSimulator } from './sales-simulator'
import { startTrafficChart } from './traffic-chart'

/** By a part of the section that each plays in. */
const DEMONSTRATIONS = {
  revenue: startSalesSimulator,
  traffic: startTrafficChart,
  flow: startMarketplaceFlow,
  prompt: startPromptTypewriter,
  funnel: startConversionFunnel,
  journal: startJournalFeed,
}

export function startHomeDemonstrations(root: Element, clock: DemoClock): void {
  for (const [part, start] of Object.entries(DEMONSTRATIONS)) {
    // A part that is absent, or that has no section around it, gives no section and its
    // demonstration is skipped.
    const section = findPart(root, part)?.closest('section')
    if (section) clock.onStop(runInView(section, clock.reduced, start))
  }
}
