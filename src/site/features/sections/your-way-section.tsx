/*
 * Renders a static section in three steps: a pair of cards on extensions and self-run services, a
 * split that sets text beside a framed checkout screenshot, and a grid of points on running the
 * shop. The points come from a constant in this module, while the capability names come from a
 * list shared with the showcase code. There are no props, state or effects, so the output depends
 * on those two lists and the markup alone.
 */
import { PointGrid } from '../../blocks/point-grid'
import { Section } from '../../blocks/section'
import { ArrowLink } from '../../kit/arrow-link'
import { BrowserFrame } from '../../kit/browser-frame'
import { SectionHead } from '../../kit/section-head'
import { EXTENSION_CAPABILITIES } from '../../showcase/extension-capabilities'
import { FeatureCard } from '../feature-card'

/**
 * Each entry is a pair in a fixed order, title first and text second. The const assertion keeps
 * that shape in the type: without it TypeScript would infer plain string arrays, and the length
 * and order of a pair would no longer be known to the code that receives them.
 */
const SHOP_FLOOR_CARDS = [
  [
    'Sell in person too',
    'A counter checkout with cash, card and split payments, PDF receipts and a full transaction history.',
  ],
  [
    'Track stock your way',
    'Count by quantity, or track each unit by barcode and serial number. Import a spreadsheet and reconcile its messy rows.',
  ],
  [
    'A team with the right keys',
    'People work as owner, admin, manager, cashier or staff, each with their permissions and an activity log.',
  ],
  ['Your data, on request', "An owner can ask for a full copy of the store's data."],
] as const

/**
 * The capability line is joined from the list at render time, so an entry added there shows up
 * here without an edit, with a middle dot between neighbours and none at the ends. The grid's
 * column count matches the four cards in the constant above, so change the two together.
 */
export function YourWaySection() {
  return (
    <Section tone="band">
      <SectionHead eyebrow="Make it work your way" title="Your shop floor, your team, your rules." />
      <div className="show-pair lp-stagger">
        <FeatureCard
          eyebrow="Extensions"
          title="Bring your own provider for any capability."
          text="Automate with no-code recipes, and choose your own provider for email, SMS, marketing, sales channels, or tax and payments at the counter. The built-in one stays the default until you switch."
          footer="Test it before you rely on it, then watch a live run log."
        >
          <p className="lp-mono mb-2 text-(--lp-ink-2) text-[12.5px] leading-6">
            {EXTENSION_CAPABILITIES.join(' · ')}
          </p>
        </FeatureCard>
        <FeatureCard
          eyebrow="Bring your own compute"
          title="Or run it entirely yourself."
          text="A service of your own, running outside the platform, can hear of every event through webhooks and keep your catalog current through the import API."
          footer={<ArrowLink to="/integrations">See integrations</ArrowLink>}
        />
      </div>
      <div className="show-split mv-reveal my-16 md:grid-cols-[1fr_1.7fr]">
        <div className="show-stack">
          <div className="lp-chapter-kicker">At the counter</div>
          <h3 className="lp-h3">The same store, on the shop floor.</h3>
          <p className="lp-body">
            A counter sale lands in the same catalog, customer record and books as an online order. There is
            one stock figure, whichever way it sold.
          </p>
        </div>
        <BrowserFrame
          src="/landing/screens/checkout.png"
          alt="The Merovant checkout: a cart being rung up at the counter with payment methods and totals."
          path="sales/checkout"
        />
      </div>
      <PointGrid points={SHOP_FLOOR_CARDS} columns={4} />
    </Section>
  )
}
