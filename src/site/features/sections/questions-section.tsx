/*
 * Introduces an assistant that answers questions about the store. A fixed sample conversation
 * stands next to a list of typical questions, and two feature cards below cover what needs
 * approval and how standing instructions run. Everything is drawn from constants and literal text;
 * nothing is asked or fetched.
 */
import { Section } from '../../blocks/section'
import { SectionHead } from '../../kit/section-head'
import { FeatureCard } from '../feature-card'

/**
 * Units held by product. Each number is used twice, as the printed count and directly as the bar's
 * width in percent: 62 gives a bar 62% wide labeled 62. That works for values from 0 to 100; 120
 * would ask for a bar wider than its track, so larger counts would first have to be scaled.
 */
const STALLED_STOCK = { 'Field jacket': 62, 'Ceramic mug': 38, 'Desk lamp': 21 }

/**
 * The text of each question is its React key, so a repeated question would cause a duplicate-key
 * warning.
 */
const QUESTIONS = [
  'How are sales and online orders going this month?',
  'Which products are selling best, and which have stopped?',
  "What's my Business Health, and what would move it?",
  "What's low on stock right now?",
  'How do I enable returns?',
]

/**
 * A question on the right and its answer on the left, laid out as chat bubbles. The reply says
 * "Three lines", which has to match the number of entries in STALLED_STOCK, since the sentence is
 * not derived from it. Names sit in a column of fixed width so that the bars start at the same
 * point and can be compared.
 */
function ConversationMock() {
  return (
    <div className="lp-chapter-visual show-stack mt-0 text-[14.5px]">
      <p className="self-end rounded-[16px] rounded-br-[4px] bg-(--lp-blue) px-4 py-2.5 text-white">
        Which products have stopped selling?
      </p>
      <div className="show-mock mx-0 rounded-bl-[4px] sm:mr-10">
        <p>Three lines haven't sold in 30 days, holding stock:</p>
        <div className="my-4 grid gap-3 text-[13px]">
          {Object.entries(STALLED_STOCK).map(([product, units]) => (
            <div key={product} className="show-row">
              <span className="w-24">{product}</span>
              <div className="feat-track h-2 flex-1">
                <div style={{ width: `${units}%` }} />
              </div>
              <span className="lp-mono">{units}</span>
            </div>
          ))}
        </div>
        <p className="show-foot show-muted">
          A clearance promotion is ready for you to review — priced above cost.
        </p>
      </div>
    </div>
  )
}

/**
 * The two cards make overlapping statements that have to agree: both say that housekeeping runs
 * without approval and that whatever affects money waits for it. Change one, and check the other.
 * The first card passes four items and gets a grid of two columns; the second uses ticks and a
 * footer instead.
 */
export function QuestionsSection() {
  return (
    <Section tone="band">
      <SectionHead
        eyebrow="Ask the business a question"
        title="An assistant that reads your actual numbers."
        lead="Ask in plain language about revenue and orders by day and channel, top and stalling products or low stock. Answers come from your live store, as charts as well as prose, and only your team sees them."
      />
      <div className="show-split mv-reveal">
        <ConversationMock />
        <div>
          <h3 className="lp-h3 text-[22px]">The kind of thing it answers</h3>
          <ul className="show-rules lp-body my-3">
            {QUESTIONS.map((question) => (
              <li key={question}>{question}</li>
            ))}
          </ul>
          <p className="lp-small">
            It also explains how any part of the platform works, and points you to the screen to use.
          </p>
        </div>
      </div>
      <div className="show-pair mv-reveal mt-14">
        <FeatureCard
          eyebrow="It can act — you approve"
          title="Nothing that touches money goes live on its own."
          text="Gift cards, promotions and pricing rules are prepared from your own data as proposals, which must be approved before any shopper sees them. Approving is a permission that an owner can delegate."
          items={{
            'Margin is protected': 'Discounts are weighed against your cost prices.',
            'It declines when unsure': 'Without the figures to go on, it says so.',
            'Your currency, always': "Amounts are in your store's own currency.",
            'Tidying it just does': 'Housekeeping that moves no money needs no approval.',
          }}
        />
        <FeatureCard
          eyebrow="Standing instructions"
          title="Turn a one-off request into one that keeps working."
          text="“Keep the featured collection fresh.” “Draft a promotion when stock stalls.” Each instruction re-reads the current numbers on a schedule, and decides whether to act."
          ticks={[
            'Housekeeping runs on its own and is reported to you',
            'Anything affecting money arrives as a draft to approve',
            'Gift-card runs are capped on count and combined value',
            'Named, pausable, and it logs why it acted',
          ]}
          footer="One that keeps failing turns itself off and tells you."
        />
      </div>
    </Section>
  )
}
