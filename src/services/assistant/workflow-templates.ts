// The backend's runner reads this file too, so it imports nothing.

export const WORKFLOW_CATEGORY_LABELS = {
  collections: 'Collections',
  promotions: 'Promotions',
  gift_cards: 'Gift cards',
  pricing_rules: 'Pricing rules',
  content: 'Content',
  search: 'Search',
  seo: 'Search engines',
  wholesale: 'Wholesale',
}

/**
 * Describes one workflow to the merchant and holds no behaviour: no schedule, no threshold and no
 * function to run. The table below is checked against this shape with `satisfies`, so an entry
 * that lacks a field, misspells one or adds an undeclared one fails the type check. A new required
 * field therefore has to be filled in for every entry at once.
 */
export interface WorkflowTemplate {
  /**
   * Plain display text that nothing in this module looks up. It can be reworded freely, while the
   * entry's key cannot, because stored records refer to the key.
   */
  label: string
  /**
   * Several blurbs promise a limit, such as never contacting a buyer or never taking a collection
   * below a minimum size. These are only sentences here and nothing in this module enforces them,
   * so a change to what a workflow does has to be checked against its blurb.
   */
  blurb: string
  /** Its work involves money, so it asks before acting. */
  money: boolean
  /**
   * Tied to the keys of the label map, so a heading can be found for each entry: 'gift_cards'
   * leads to 'Gift cards'. A new category needs its label first, and removing a label that is
   * still used here fails the type check.
   */
  category: keyof typeof WORKFLOW_CATEGORY_LABELS
}

/**
 * Checked with `satisfies` rather than given a type annotation, so that the compiler keeps the
 * exact keys, from which the key type below is derived. Each key is also the stored
 * `template_key`: renaming one leaves the records that hold the old name without an entry. `money`
 * does not answer whether a workflow waits for approval. The search rule has it false, yet its
 * blurb says that it needs approval.
 */
const TEMPLATES = {
  seo_sweep: {
    label: 'Keep product pages searchable',
    category: 'seo',
    money: false,
    blurb:
      'Fills in the missing search title, description and keywords of your products, so that search engines find them. Never changes wording you wrote.',
  },
  propose_campaign_for_slow_period: {
    label: 'Advertise into a quiet stretch',
    category: 'promotions',
    money: true,
    blurb:
      'Watches for trade falling against the period before and prepares a discount for your approval, instead of letting a slow month pass.',
  },
  propose_search_rule_for_failing_query: {
    label: 'Fix a search that is not working',
    category: 'search',
    money: false,
    blurb:
      'Watches shoppers’ searches and, when a busy one converts badly, prepares a rule that shows a better product first. Needs your approval.',
  },
  rotate_collection_by_performance: {
    label: 'Rotate a collection by performance',
    category: 'collections',
    money: false,
    blurb: 'Keeps a collection showing whatever is actually selling, and drops what has stopped.',
  },
  refresh_trending_collection: {
    label: 'Refresh a trending collection',
    category: 'collections',
    money: false,
    blurb: 'Same idea over a shorter window — what is selling right now, not what sells generally.',
  },
  retire_stale_collection_members: {
    label: 'Retire stale members from a collection',
    category: 'collections',
    money: false,
    blurb: 'Removes products that have stopped selling, never taking the collection below a minimum size.',
  },
  tag_top_sellers: {
    label: 'Tag the top sellers',
    category: 'collections',
    money: false,
    blurb: 'Adds a tag like “Bestseller” to whatever is currently selling best.',
  },
  propose_dormant_stock_promo: {
    label: 'Suggest a promotion for slow stock',
    category: 'promotions',
    money: true,
    blurb: 'When products stop selling, prepares a discount for your approval. Never runs on its own.',
  },
  propose_clearance_for_aging_stock: {
    label: 'Suggest a clearance for aging stock',
    category: 'promotions',
    money: true,
    blurb: 'Prepares a deeper discount for old stock that carries enough margin. Needs your approval.',
  },
  propose_loyalty_gift_cards: {
    label: 'Reward your best customers with gift cards',
    category: 'gift_cards',
    money: true,
    blurb:
      'Prepares a gift card for each customer who spends more than your threshold within a window, up to a cap per run. Always needs your approval.',
  },
  propose_pricing_rule_for_aging_stock: {
    label: 'Mark down aging stock with a pricing rule',
    category: 'pricing_rules',
    money: true,
    blurb:
      'Prepares a markdown limited to products that stopped selling and can bear it. The rule stays off until you approve it.',
  },
  draft_recurring_post: {
    label: 'Write a blog post on a schedule',
    category: 'content',
    money: false,
    blurb:
      'Writes a new post each week on a topic you chose, around products you sell, and saves it as a draft for you to publish.',
  },
  draft_recurring_lookbook: {
    label: 'Create a lookbook on a schedule',
    category: 'content',
    money: false,
    blurb:
      'Builds a new shoppable lookbook each week around a theme you chose, saved as a draft for you to add pictures and publish.',
  },
  draft_quote_for_stale_rfq: {
    label: 'Send a quote before it goes cold',
    category: 'wholesale',
    money: true,
    blurb:
      'Finds quotes left too long in draft and puts the oldest before you for sending. A quote in time is worth more than a better one sent late.',
  },
  chase_overdue_invoice: {
    label: 'Watch for overdue invoices',
    category: 'wholesale',
    money: false,
    blurb:
      'Tells you which buyers are past their payment terms and how much they owe. Never contacts a buyer itself.',
  },
  review_credit_at_threshold: {
    label: 'Flag a buyer near their credit limit',
    category: 'wholesale',
    money: true,
    blurb:
      'Raises a review with the figures when a buyer is close to their credit limit, before an order is refused at checkout. Never changes a limit itself.',
  },
  refresh_stale_price_list: {
    label: 'Notice a price list going stale',
    category: 'wholesale',
    money: false,
    blurb:
      'Tells you when a price list that buyers are on has not been reviewed for a while. Never edits one.',
  },
} satisfies Record<string, WorkflowTemplate>

/**
 * The union of the exact keys, so it grows with the table and needs no upkeep. It has to come from
 * `TEMPLATES`: the exported record is widened to string keys, and `keyof` on that would accept any
 * string. Use this type for keys written in code. A key read from storage goes through the record,
 * where an unknown one gives undefined even though the declared type does not say so.
 */
export type WorkflowTemplateKey = keyof typeof TEMPLATES

/** By `template_key`; a stored key may be unknown here. */
export const WORKFLOW_TEMPLATES: Record<string, WorkflowTemplate> = TEMPLATES
