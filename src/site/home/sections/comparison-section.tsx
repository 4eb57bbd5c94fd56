/*
 * Sets the usual stack of separate tools against the single platform. The heading comes first,
 * then Contrast receives two objects of the same shape, one for each side.
 */
import { Contrast } from '../../blocks/contrast'
import { SectionHead } from '../../kit/section-head'
import { ONE_PLATFORM, SEPARATE_TOOLS } from '../home-content'

export function ComparisonSection() {
  // The lists come from the home content, while the titles and foot lines are written here.
  // SEPARATE_TOOLS belongs to alone and ONE_PLATFORM to platform; swapping them would still put
  // each list under the other's title.
  return (
    <section className="lp-section lp-container lp-container--narrow">
      <SectionHead
        center
        eyebrow="One platform, or ten tools"
        title="Run it all in one place — or stitch it together yourself."
        lead="Most stores rent a storefront, then bolt on search, a marketplace app, analytics and a spreadsheet. Each is another bill, another login and another sync. Merovant is one system that already does all of it."
      />
      <Contrast
        alone={{
          eyebrow: 'The usual setup',
          title: 'A stack of separate tools',
          items: SEPARATE_TOOLS,
          foot: 'Many bills · many logins · syncs that break',
        }}
        platform={{
          eyebrow: 'Merovant',
          title: 'One platform, one source of truth',
          items: ONE_PLATFORM,
          foot: 'One bill · one login · always in sync',
        }}
      />
    </section>
  )
}
