import { CheckIcon } from '../../kit/check-icon'
import { Eyebrow } from '../../kit/eyebrow'
import { SectionHead } from '../../kit/section-head'
import { ONE_PLATFORM, SEPARATE_TOOLS } from '../home-content'

export function ComparisonSection() {
  return (
    <section className="lp-section lp-container lp-container--narrow">
      <SectionHead
        center
        eyebrow="One platform, or ten tools"
        title="Run it all in one place — or stitch it together yourself."
        lead="Most stores rent a storefront, then bolt on search, a marketplace app, analytics and a spreadsheet. Each is another bill, another login and another sync. Merovant is one system that already does all of it."
      />
      <div className="lp-contrast mv-reveal">
        <div className="flex flex-col">
          <Eyebrow plain className="text-(--lp-ink-2)">
            The usual setup
          </Eyebrow>
          <h3 className="lp-h3 mt-3 text-[22px]">A stack of separate tools</h3>
          <ul className="mb-7">
            {SEPARATE_TOOLS.map((item) => (
              <li key={item}>{item}</li>
            ))}
          </ul>
          <p className="show-foot border-(--lp-line) text-[14px]">
            Many bills · many logins · syncs that break
          </p>
        </div>
        <div className="flex flex-col">
          <Eyebrow plain>Merovant</Eyebrow>
          <h3 className="lp-h3 mt-3 text-[22px]">One platform, one source of truth</h3>
          <ul className="mb-7">
            {ONE_PLATFORM.map((item) => (
              <li key={item}>
                <CheckIcon color="#2563EB" size={15} /> {item}
              </li>
            ))}
          </ul>
          <p className="show-foot font-bold text-(--lp-blue) text-[14px]">
            One bill · one login · always in sync
          </p>
        </div>
      </div>
    </section>
  )
}
