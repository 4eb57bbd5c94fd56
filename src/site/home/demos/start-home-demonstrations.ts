import type { DemoClock } from '../../kit/use-demo'
import { startConversionFunnel } from './conversion-funnel'
import { startJournalFeed } from './journal-feed'
import { startMarketplaceFlow } from './marketplace-flow'
import { startPromptTypewriter } from './prompt-typewriter'
import { startSalesSimulator } from './sales-simulator'
import { startTrafficChart } from './traffic-chart'

export function startHomeDemonstrations(root: Element, clock: DemoClock): void {
  startSalesSimulator(root, clock)
  startTrafficChart(root, clock)
  startMarketplaceFlow(root, clock)
  startPromptTypewriter(root, clock)
  startConversionFunnel(root, clock)
  startJournalFeed(root, clock)
}
