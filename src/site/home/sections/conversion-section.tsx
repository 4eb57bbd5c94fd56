/*
 * Lays out the conversion funnel section: a chart card and a recovered-revenue card in one column,
 * a ledger of levers beside or below them, and a closing call to register. The chart, the
 * recovered amount and the lever list carry data-demo attributes as hooks. The component holds no
 * state and draws nothing itself, so its markup is only the starting picture.
 */
import { Section } from '../../blocks/section'
import { Serif } from '../../blocks/serif'
import { LandingButton } from '../../kit/landing-button'
import { SectionHead } from '../../kit/section-head'
import { HOME_FUNNEL_LEVERS } from '../home-content'

export function ConversionSection() {
  // The canvas is blank until something draws on it, and the recovered amount starts at $0. Each
  // lever takes its number from its place in HOME_FUNNEL_LEVERS, so index 0 shows as 1 and
  // reordering the list renumbers the rows. Its stage goes into data-stage, separate from that
  // number, and its title is the key and must be unique. The role and tabIndex let a div be
  // announced as a button and reached with the Tab key.
  return (
    <Section tone="dark" className="lp-dark--edge overflow-hidden">
      <div className="lp-glow lp-glow--top -z-10" />
      <SectionHead
        center
        eyebrow="The conversion engine"
        title={
          <>
            Built to turn more visitors into <Serif>customers.</Serif>
          </>
        }
        lead="Every part of the platform pulls a lever on the same funnel. Walk the loop and see where each one acts."
      />
      <div className="lp-conv mv-reveal">
        <div className="grid grid-cols-1 gap-4">
          <div className="lp-conv-card">
            <div className="show-row mb-5 font-semibold">
              Your conversion funnel{' '}
              <span className="lp-mono show-muted flex-none font-normal text-[12px]">last 7 days</span>
            </div>
            <canvas data-demo="funnel" className="h-[236px] w-full" />
          </div>
          <div className="lp-conv-card flex flex-wrap items-center gap-x-8 gap-y-2">
            <div>
              <div className="show-muted text-[13px]">Recovered this week</div>
              <div
                data-demo="win-back"
                className="lp-mono font-semibold text-(--lp-green-deep) text-[34px] leading-tight"
              >
                $0
              </div>
            </div>
            <p className="show-muted flex-1 basis-52 text-[13.5px]">
              Carts and checkouts that hesitated, handed to your marketing tools while it still matters.
            </p>
          </div>
        </div>
        <div data-demo="levers" className="lp-ledger">
          {HOME_FUNNEL_LEVERS.map(({ stage, title, text }, index) => (
            // biome-ignore lint/a11y/useSemanticElements: it holds a heading and a paragraph, which a button can't.
            <div key={title} className="lp-lever" data-stage={stage} role="button" tabIndex={0}>
              <span className="n">{index + 1}</span>
              <div>
                <h4 className="lp-h4 text-base">{title}</h4>
                <p className="lp-small text-[14px]">{text}</p>
              </div>
            </div>
          ))}
        </div>
      </div>
      <div className="mv-reveal mx-auto mt-14 max-w-[600px] text-center">
        <p className="lp-body mb-7">
          Discovery brings shoppers to the right product and recovery brings them back. Analytics show what
          worked, and the loop starts again.
        </p>
        <LandingButton size="lg" to="/register/owner">
          Start free
        </LandingButton>
      </div>
    </Section>
  )
}
