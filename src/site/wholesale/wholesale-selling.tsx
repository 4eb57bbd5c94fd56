/*
 * Renders the "How you sell" section: three rows of text, each beside a mock panel, covering the
 * deal, the price per buyer and the open invoices. The panels are illustrations with fixed text,
 * not live data, yet they tell one story about the same sample buyer. Its 40 cases pass the
 * 25-case mark, so the Tier 2 price applies, and 40 × $73.80 gives the $2,952 on its invoice.
 */
import { FeatureRow } from '../blocks/feature-row'
import { Dot, Line, Panel } from '../blocks/mock-ups'
import { Section } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { CheckIcon } from '../kit/check-icon'
import { SectionHead } from '../kit/section-head'

/**
 * Each row is buyer, terms, amount, status and tone, read by position. The buyer is also the React
 * key, so names must differ. The tone becomes the end of a class name, 'blue' giving
 * `lp-tag--blue`, and since it is typed as a plain string the compiler does not notice a tone that
 * has no style.
 */
const INVOICES = [
  ['Riverside Cafés', 'Net 30 · due Aug 12', '$2,952', 'On terms', 'blue'],
  ['Northgate Grocers', 'Net 15 · paid', '$1,140', 'Paid', 'green'],
  ['Harbour Provisions', 'Net 60 · near limit', '$8,400', '86% used', 'gray'],
]

/**
 * The prices in the second panel follow from the $90.00 list price: 10% off gives $81.00, and 18%
 * off gives $73.80, the same −18% that the deal steps quote for Tier 2. Changing one figure means
 * working the others out again, the invoice amount included.
 */
export function WholesaleSelling() {
  // In the first panel three ticked lines and a highlighted dot place the deal at its last step,
  // and the "4 steps" beside the title is typed by hand, so it has to follow the number of lines.
  return (
    <Section>
      <SectionHead
        eyebrow="How you sell"
        className="mb-2"
        title={
          <>
            Wholesale the way it <Serif>actually</Serif> happens.
          </>
        }
      />
      <FeatureRow
        kicker="01 — QUOTE, ORDER, INVOICE"
        title="Sell the way wholesale actually works."
        text="A business doesn’t drop forty cases in a cart. It asks for a price, sends a purchase order and pays an invoice. Each step becomes the next, with nothing typed twice."
      >
        <Panel title="Deal · Riverside Cafés" aside="4 steps">
          <Line boxed icon={<CheckIcon />} label="Quote requested" value="40 cases" />
          <Line boxed icon={<CheckIcon />} label="Quote sent" value="Tier 2 rate" />
          <Line boxed icon={<CheckIcon />} label="Purchase order" value="PO #1043" />
          <Line
            boxed
            highlighted
            icon={<Dot colour="var(--lp-blue)" />}
            label="Invoice on terms"
            value="Net 30"
          />
        </Panel>
      </FeatureRow>
      <FeatureRow
        kicker="02 — YOUR PRICING, PER BUYER"
        title="Every buyer, their own price."
        text="Keep tiers, quantity breaks and negotiated rates in price lists. Each buyer sees the price that is theirs, and nobody else’s."
      >
        <Panel title="House Blend · Whole Bean" aside="per case">
          <Line boxed label="List price" note="Anyone" value="$90.00" />
          <Line boxed label="Tier 1 wholesale" note="From 10 cases" value="$81.00" />
          <Line boxed highlighted label="Tier 2 wholesale" note="From 25 cases" value="$73.80" />
          <Line boxed label="Negotiated" note="Riverside Cafés" value="$71.50" />
        </Panel>
      </FeatureRow>
      <FeatureRow
        kicker="03 — TERMS & CREDIT"
        title="Sell on terms, and see what is due."
        text="Give each buyer terms and a credit limit. Orders are checked against it, and you can see what is open and what is due at a glance."
        extra={<span className="lp-mono text-[13px]">Net 15 · Net 30 · Net 60 · Per-buyer credit limit</span>}
      >
        <Panel title="Open invoices" aside="this month">
          {INVOICES.map(([buyer, terms, amount, status, tone]) => (
            <Line
              key={buyer}
              boxed
              label={buyer}
              note={terms}
              value={
                <span className="grid justify-items-end gap-1">
                  {amount}
                  <span className={`lp-tag lp-tag--${tone}`}>{status}</span>
                </span>
              }
            />
          ))}
        </Panel>
      </FeatureRow>
    </Section>
  )
}
