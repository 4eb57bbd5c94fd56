/*
 * Holds the content of the integrations tour as data: four chapters, each with a label, a title
 * and a ready-made visual built from ToolItem blocks. The elements are created once, when the
 * module loads, and carry fixed sample figures, so nothing here reads a real store. A ToolItem
 * that gets a panel shows it beside the copy from the medium breakpoint up, while one without a
 * panel stays in a single column. Several figures, such as 1,284 products, $64.00 for PayPal and
 * $10.43 for USPS, also appear in the hub's sample events and have to be changed in both places to
 * stay consistent.
 */
import { Line, LiveDot, Panel, Stat } from '../blocks/mock-ups'
import { TickList } from '../blocks/tick-list'
import { ArrowLink } from '../kit/arrow-link'
import type { TourChapter } from '../showcase/capability-tour'
import { ToolItem } from './tool-item'

/**
 * Wraps a value in a coloured span, which Line accepts because its value may be an element as well
 * as a string. It marks the good outcomes: the two "312 live" counts and the $142.00 sale, while
 * the other values stay plain strings. It must be declared above INTEGRATION_CHAPTERS, since the
 * array calls it while the module is still loading and a const cannot be read before its
 * declaration has run.
 */
const green = (text: string) => <span className="text-(--lp-green-ink)">{text}</span>
/**
 * Tones down the options that are not the highlighted choice: the gift card tile and the UPS and
 * FedEx rates. The class is spelled out as one literal because Tailwind finds class names by
 * scanning the source text, so a name put together from pieces would get no CSS. Like the helper
 * above, it has to exist before the array is evaluated.
 */
const MUTED = 'text-(--lp-ink-3)'

/**
 * Chapters are listed in reading order, and text is left out where the title is enough, as in the
 * last one. ToolItem puts its children inside a paragraph, so they must stay inline content; that
 * is why the Stripe copy separates its link with a line break instead of a block. Where both
 * colours are given, colour tints the brand name and square fills the dot: Shopify is written in
 * #4D7A1A next to a #95BF47 dot. Without square the dot takes colour too. An item is tagged Live
 * unless it sets isPlanned, as Shippo does.
 */
export const INTEGRATION_CHAPTERS: TourChapter[] = [
  {
    label: 'Get paid',
    title: 'Take the payment however they want to pay.',
    text: 'Cards and wallets, settled into accounts that are your own.',
    visual: (
      <>
        <ToolItem brand="Stripe" colour="#635BFF" isDefault title="Cards, built in — powered by Stripe.">
          Merovant comes with <strong>Stripe as the default payment processor</strong>, with a sandbox to test
          in. On a marketplace, Merovant works out each seller’s share of every order.
          <br />
          <ArrowLink to="/marketplaces" className="mt-3">
            See marketplace payments
          </ArrowLink>
        </ToolItem>
        <ToolItem
          kicker="Alongside cards"
          brand="PayPal"
          colour="#0070BA"
          title="Offer PayPal alongside cards."
          panel={
            <Panel
              title="Checkout"
              aside="$64.00"
              foot="Every method the store turns on shows up here — in the store's currency."
            >
              <div className="grid grid-cols-3 gap-2 text-center font-medium *:px-1">
                <span className="lp-tile border-[#635BFF]">Card</span>
                <span className="lp-tile border-[#0070BA]">PayPal</span>
                <span className={`lp-tile ${MUTED}`}>Gift card</span>
              </div>
            </Panel>
          }
        >
          Switch it on in your settings, try it in the sandbox, and it stands next to cards and gift cards at
          the counter.
        </ToolItem>
      </>
    ),
  },
  {
    label: 'Reach shoppers',
    title: 'Your catalog goes where the buying happens.',
    text: 'Keep one catalog, and let every channel and message draw on it.',
    visual: (
      <>
        <ToolItem
          kicker="01 — Bring your catalog"
          brand="Shopify"
          colour="#4D7A1A"
          square="#95BF47"
          title="Switch from Shopify without losing your catalog."
          panel={
            <Panel
              title="Import preview"
              aside={<span className="lp-tag lp-tag--gray">Nothing imported yet</span>}
            >
              <Line label="Products" value="1,284" />
              <Line label="Variants" value="3,972" />
              <Line label="Images" value="5,108" />
              <Line boxed highlighted label="Duplicates created" value="0" />
            </Panel>
          }
        >
          Connect your store or paste a product’s address. <strong>Preview before anything imports</strong>,
          then keep both sides in sync. Running it again never makes duplicates.
        </ToolItem>
        <ToolItem
          kicker="02 — List once, stay live"
          brand="Google + Meta"
          colour="#2563EB"
          square="#4285F4"
          title="Put your catalog where shoppers are searching."
          panel={
            <Panel title="Channel status" foot="The same catalog, pushed and kept current on both.">
              <Line boxed label="Google" note="4 need a fix" value={green('312 live')} />
              <Line boxed label="Meta" note="all accepted" value={green('312 live')} />
            </Panel>
          }
        >
          Sync your products to <strong>Google and Meta shopping channels</strong>. See what will be pushed,
          what was accepted and what needs a fix.
        </ToolItem>
        <ToolItem
          kicker="03 — Spend that pays back"
          brand="Google Ads"
          colour="#2563EB"
          square="#4285F4"
          title="Run your ads — and know they actually pay off."
          panel={
            <Panel
              title="Autonomous Marketing"
              aside={
                <>
                  <LiveDot /> on
                </>
              }
            >
              <div className="grid grid-cols-2 gap-2">
                <Stat label="Return on ad spend" value="6.2×" />
                <Stat label="Measured on" value="Real orders" />
              </div>
              <TickList
                size={13}
                colour="#10B981"
                className="mt-1 text-[13px]"
                items={[
                  'Paused ads for an out-of-stock product',
                  'Trimmed a keyword that never converted',
                  'Moved budget to the ad group earning most',
                ]}
              />
            </Panel>
          }
        >
          Build campaigns with AI and let autopilot tune them. You see the{' '}
          <strong>return on ad spend measured against real orders</strong>, in-store sales included.
        </ToolItem>
        <ToolItem
          brand="Klaviyo"
          colour="#C43C18"
          square="#FF5C35"
          title="Feed Klaviyo the moments that matter."
        >
          Orders and abandoned checkouts arrive as events for your flows. Only customers who opted in are
          subscribed.
        </ToolItem>
        <ToolItem
          brand="Twilio · Resend"
          colour="#C8202F"
          square="#F22F46"
          title="Keep customers in the loop, automatically."
        >
          Order, shipping, welcome and gift-card messages send themselves: SMS through your own{' '}
          <strong>Twilio</strong> account, and <strong>email via Resend</strong>. Each one is a template you
          can edit.
        </ToolItem>
      </>
    ),
  },
  {
    label: 'Deliver & stay compliant',
    title: 'The two numbers a checkout has to get right.',
    text: 'What it costs to ship, and what is owed in tax.',
    visual: (
      <>
        <ToolItem
          brand="Shippo"
          isPlanned
          colour="#0B7285"
          title="Live rates from the carriers your customers trust."
          panel={
            <Panel>
              <Line boxed highlighted label="USPS Priority" value="$10.43" />
              <Line boxed className={MUTED} label="UPS Ground" value="$12.80" />
              <Line boxed className={MUTED} label="FedEx 2Day" value="$21.15" />
            </Panel>
          }
        >
          Connect your account today. Live <strong>USPS, UPS, FedEx, and DHL</strong> rates, labels and
          tracking are not available yet: the checkout uses your own delivery zones and flat rates.
        </ToolItem>
        <ToolItem
          brand="Avalara"
          colour="#B84F10"
          title="The right tax, every sale, every jurisdiction."
          panel={
            <Panel>
              <Line boxed label="New York, US" value="8.875%" />
              <Line boxed label="United Kingdom" value="20.0% VAT" />
              <Line boxed label="Ontario, CA" value="13.0% GST/HST" />
            </Panel>
          }
        >
          <strong>US sales tax, UK/EU VAT, and GST</strong> are calculated at the moment of sale at the
          counter. If the service can’t be reached, your store’s own rate covers it.
        </ToolItem>
      </>
    ),
  },
  {
    label: 'Keep the books',
    title: 'Your books, kept up to date on their own.',
    visual: (
      <ToolItem
        brand="QuickBooks"
        colour="#177A4C"
        square="#2CA01C"
        panel={
          <Panel
            title="Today's entries"
            aside="mirrored automatically"
            foot="Merovant holds the definitive record; each entry is mirrored across."
          >
            <Line label="Sale · order #4821" value={green('$142.00')} />
            <Line label="Cost of goods" value="$61.40" />
            <Line label="Refund · order #4790" value="$28.00" />
            <Line label="Gift card issued" value="$50.00" />
          </Panel>
        }
      >
        Every sale, cost of goods, refund and gift card flows into your accounts. Merovant keeps the
        definitive record and mirrors each entry for your accountant.
      </ToolItem>
    ),
  },
]
