/*
 * Explains the five priority levels of pricing rules and what happens when rules overlap. It is
 * static help text without props, state or requests. One list drives the coloured panels, and the
 * position of an entry in it gives the number on its badge. The worked case below the list shows
 * the lower number winning.
 */
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { Notice } from '@/ui/notice'
import { PriorityBadge } from '../priority-badge'

/**
 * Ordered from the strongest level to the weakest. The order carries meaning: the badge number is
 * the index plus one, so the first entry is shown as priority 1 and the last as 5. Inserting or
 * moving an entry renumbers those after it, and the texts that speak of P1 or P2 would no longer
 * fit. Titles are the React keys and must differ.
 */
const PRICING_PRIORITY_LEVELS = [
  {
    title: 'Product Override',
    panel: 'bg-danger-surface/50',
    description: 'Individual product price adjustments that override all other rules.',
    example:
      'Set a specific price for "iPhone 15 Pro" during a flash sale — this price applies regardless of customer tier or location.',
  },
  {
    title: 'Customer Segment',
    panel: 'bg-warning-surface',
    description: 'Pricing based on RFM segments or customer tiers (Gold, Platinum, etc.).',
    example: `"Champions" customers get 15% off all products — they're your best customers and deserve special treatment.`,
  },
  {
    title: 'Location-Based',
    panel: 'bg-warning-surface/50',
    description: 'Different prices for different countries or regions.',
    example:
      'Products cost 10% less in the UK than the global price — useful for regional market positioning.',
  },
  {
    title: 'Time-Based',
    panel: 'bg-brand-50/50',
    description: 'Discounts that apply during specific times or days.',
    example: 'Happy Hour pricing (4–6 PM) with 20% off — or weekend-only promotions.',
  },
  {
    title: 'Global / Default',
    panel: 'bg-canvas',
    description: 'Store-wide discounts that apply to everyone as a baseline.',
    example: '"Summer Sale — 5% off everything" applies unless a higher-priority rule exists.',
  },
]

/**
 * The overlap example makes the winner the smaller discount on purpose: 10% at P1 beats 15% at P2.
 * A price of 100 becomes 90, not 85, and the two are not added up to 75. Keep that property when
 * changing the numbers, or the example no longer shows that priority decides before the size of
 * the discount.
 */
export function PriorityLevelsGuide() {
  return (
    <div className="flex flex-col gap-4 text-sm">
      <Notice>
        Pricing rules run in priority order — a lower number wins. When more than one rule matches the same
        product, only the highest-priority rule applies. Use this as a reference when deciding which level to
        assign a new rule.
      </Notice>
      <Card title="Priority Levels & How They Work">
        <ol className="flex flex-col gap-2">
          {PRICING_PRIORITY_LEVELS.map(({ title, panel, description, example }, index) => (
            <li key={title} className={cn('flex flex-col gap-1 rounded-lg p-3', panel)}>
              <p className="flex items-center gap-2 font-medium">
                <PriorityBadge priority={index + 1} />
                {title}
              </p>
              <p>{description}</p>
              <p className="text-ink-soft">{`Example: ${example}`}</p>
            </li>
          ))}
        </ol>
      </Card>
      <Card title="When Rules Overlap">
        <p>If a "Champion" customer in the UK buys an iPhone during a flash sale:</p>
        <ul className="mt-2 list-disc space-y-1 pl-5">
          <li>
            <strong>P1 Flash Sale (10% off)</strong> beats P2 Champions (15% off).
          </li>
          <li>The customer pays the P1 price, not the P2 Champions discount.</li>
          <li>The highest priority (lowest number) always wins.</li>
        </ul>
      </Card>
    </div>
  )
}
