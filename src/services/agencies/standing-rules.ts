/**
 * Holds the catalogue of rule kinds and turns intervals in hours into choices and labels. A kind's
 * key leads to its minHours, which narrows the named intervals to the ones offered for that kind.
 * The formatter also words hours outside the named intervals, so such a value still gets a
 * readable label.
 */
export const MAX_STANDING_RULES = 8

/** The kinds that an agency can hand out. One with `money` only prepares a draft for the merchant to approve. */
export const STANDING_RULE_TEMPLATES = [
  {
    key: 'seo_sweep',
    label: 'Keep product pages searchable',
    blurb:
      'Fills in the search title, description and keywords on products that have none, so they can be found on Google.',
    money: false,
    minHours: 336,
  },
  {
    key: 'tag_top_sellers',
    label: 'Tag the best sellers',
    blurb:
      'Keeps a tag on whatever is currently selling best, so it can be featured anywhere that tag is used.',
    money: false,
    minHours: 24,
  },
  {
    key: 'propose_dormant_stock_promo',
    label: 'Offer on stock that stopped moving',
    blurb: 'When products stop selling, prepares a discount for the merchant to approve.',
    money: true,
    minHours: 24,
  },
  {
    key: 'propose_clearance_for_aging_stock',
    label: 'Clearance on aging stock',
    blurb: 'Prepares a deeper discount on older stock that carries enough margin to absorb it.',
    money: true,
    minHours: 24,
  },
  {
    key: 'propose_loyalty_gift_cards',
    label: 'Reward the best customers',
    blurb: 'Prepares a gift card for each customer who spends over a threshold in a window.',
    money: true,
    minHours: 168,
  },
  {
    key: 'propose_pricing_rule_for_aging_stock',
    label: 'Mark down what stopped selling',
    blurb: 'Prepares a markdown rule scoped to products that stopped moving and can absorb it.',
    money: true,
    minHours: 24,
  },
  {
    key: 'propose_search_rule_for_failing_query',
    label: 'Fix a search that is not working',
    blurb: 'Watches what shoppers search for and prepares a rule when a busy search converts badly.',
    money: false,
    minHours: 24,
  },
  {
    key: 'draft_recurring_post',
    label: 'Write a blog post regularly',
    blurb: 'Writes a draft post on a recurring basis for the merchant to review and publish.',
    money: false,
    minHours: 168,
  },
  {
    key: 'draft_recurring_lookbook',
    label: 'Build a lookbook regularly',
    blurb: 'Builds a draft shoppable lookbook on a recurring basis for the merchant to review.',
    money: false,
    minHours: 168,
  },
]

/**
 * Keep the entries in ascending hours: intervalsFor returns the keys in insertion order and sorts
 * nothing itself.
 */
const STANDING_RULE_INTERVALS = new Map([
  [24, 'Every day'],
  [72, 'Every 3 days'],
  [168, 'Every week'],
  [336, 'Every 2 weeks'],
  [720, 'Every month'],
])

/**
 * Gives undefined for null or an unknown key. intervalsFor then takes a minimum of 1 hour and
 * offers all the intervals, while 'seo_sweep' with its 336 leaves 336 and 720.
 */
export const standingRuleTemplate = (key: string | null) =>
  STANDING_RULE_TEMPLATES.find((one) => one.key === key)

/** The hours offered for a kind, shortest first. */
export const intervalsFor = (key: string) =>
  [...STANDING_RULE_INTERVALS.keys()].filter((hours) => hours >= (standingRuleTemplate(key)?.minHours ?? 1))

export function formatStandingRuleInterval(hours: number): string {
  const intervalName = STANDING_RULE_INTERVALS.get(hours)
  if (intervalName) return intervalName
  // Weeks are tried before days because a multiple of 168 is also one of 24: 504 reads "Every 3
  // weeks", not "Every 21 days". One day and one week have names above, so the plural never meets
  // a count of one.
  if (hours % 168 === 0) return `Every ${hours / 168} weeks`
  // 2160 is not a whole number of weeks but is 90 days; 36 is neither, so it stays in hours.
  return hours % 24 === 0 ? `Every ${hours / 24} days` : `Every ${hours} hours`
}
