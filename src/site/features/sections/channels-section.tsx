/*
 * Pairs a short pitch with a product card whose list of sales channels lights up one row at a
 * time. React renders the rows once from a constant, and useDemo links the list element to
 * stepThroughChannels, which then moves the highlight by toggling a class directly on the DOM.
 */
import { LiveDot } from '../../blocks/mock-ups'
import { Section } from '../../blocks/section'
import { type DemoClock, useDemo } from '../../kit/use-demo'

/**
 * The order here is also the order of lighting. Each text serves as a React key, so no two may be
 * equal.
 */
const SELLING_CHANNELS = ['Your website', 'In store', 'Social channels', 'A marketplace']

function stepThroughChannels(list: HTMLElement, clock: DemoClock): void {
  // Read once, so the rows must exist by now and must not be replaced later.
  const rows = [...list.querySelectorAll('.feat-chan')]
  let turn = 0
  const highlightNext = () => {
    // Wraps round by remainder: with four rows, turns 0 to 3 light rows 0 to 3, and turn 4 gives 4
    // % 4 = 0, the first again.
    const lit = rows[turn++ % rows.length]
    for (const row of rows) row.classList.toggle('on', row === lit)
  }
  // Lights the first row at once instead of after the first interval; with clock.reduced set, it
  // is also the last change, and that row stays lit.
  highlightNext()
  if (!clock.reduced) clock.every(1700, highlightNext)
}

export function ChannelsSection() {
  const list = useDemo<HTMLUListElement>(stepThroughChannels)
  return (
    <Section tone="band">
      <div className="show-split mv-reveal">
        <div>
          <h2 className="lp-h2">
            Not a shop window.
            <br />
            <span className="show-muted">The business behind it.</span>
          </h2>
          <p className="lp-lead mt-5">
            Inventory, orders, payments, taxes, shipping, customers, promotions, returns and reporting usually
            end up spread over several tools and a spreadsheet. Merovant is the one place that runs them,
            connected to the storefront and the tools you already use.
          </p>
        </div>
        <div className="lp-card mx-auto w-full max-w-[460px] p-6">
          <div className="show-row">
            <img src="/landing/rec-shell.png" alt="" loading="lazy" className="size-[30px] rounded-[7px]" />
            <div className="flex-1 leading-snug">
              <div className="font-semibold text-[14.5px]">Wool shell</div>
              <div className="show-muted text-[12.5px]">One product record</div>
            </div>
            <span className="lp-mono font-semibold">$128</span>
          </div>
          <div className="lp-caption mt-6 mb-3">Selling everywhere at once</div>
          <ul ref={list} className="mb-5 grid gap-2">
            {SELLING_CHANNELS.map((channel) => (
              <li key={channel} className="feat-chan">
                <span className="feat-chan-dot" /> {channel} <span className="lp-mono ml-auto">$128</span>
              </li>
            ))}
          </ul>
          <p className="show-foot show-muted flex items-center gap-2.5 text-[13px]">
            <LiveDot className="size-2" /> Stock, pricing and orders stay in step across all of them.
          </p>
        </div>
      </div>
    </Section>
  )
}
