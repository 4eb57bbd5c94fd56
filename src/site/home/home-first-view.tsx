import { MarketingHeader } from '../frame/marketing-header'
import { HomeHero } from './sections/home-hero'

/** The top of the home page, to be read until the page's scripts are there. */
export function HomeFirstView() {
  return (
    <div className="mv-v2">
      <MarketingHeader />
      <main className="overflow-x-clip">
        <HomeHero onSeeItInAction={() => undefined} />
      </main>
    </div>
  )
}
