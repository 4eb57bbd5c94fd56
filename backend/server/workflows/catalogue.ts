/*
 * Finds the template behind a workflow key, or refuses the key with an error. The templates come
 * from modules grouped by subject; some are built here by calling a factory with numbers, so that
 * one implementation serves two keys.
 */
import type { WorkflowTemplateKey } from '../../../src/services/assistant/workflow-templates.ts'
import { HttpError } from '../edge-function.ts'
import type { Template } from './template.ts'
import { retireStaleMembers, rotateCollection, tagTopSellers } from './templates/collections.ts'
import { recurringLookbook, recurringPost, seoSweep } from './templates/content.ts'
import {
  dormantStockPromotion,
  failingSearchRule,
  loyaltyGiftCards,
  markDownAgingStock,
  slowPeriodOffer,
} from './templates/offers.ts'
import { creditNearLimit, overdueInvoices, stalePriceLists, staleQuote } from './templates/wholesale.ts'

/**
 * `satisfies` makes the compiler reject a missing or unknown key, while the declared type still
 * allows a lookup by any string.
 */
export const TEMPLATES: Record<string, Template> = {
  seo_sweep: seoSweep,
  propose_campaign_for_slow_period: slowPeriodOffer,
  propose_search_rule_for_failing_query: failingSearchRule,
  rotate_collection_by_performance: rotateCollection(30),
  refresh_trending_collection: rotateCollection(7),
  retire_stale_collection_members: retireStaleMembers,
  tag_top_sellers: tagTopSellers,
  propose_dormant_stock_promo: dormantStockPromotion,
  propose_clearance_for_aging_stock: markDownAgingStock('Clearance', 120, 30),
  propose_loyalty_gift_cards: loyaltyGiftCards,
  propose_pricing_rule_for_aging_stock: markDownAgingStock('Markdown', 60, 15),
  draft_recurring_post: recurringPost,
  draft_recurring_lookbook: recurringLookbook,
  draft_quote_for_stale_rfq: staleQuote,
  chase_overdue_invoice: overdueInvoices,
  review_credit_at_threshold: creditNearLimit,
  refresh_stale_price_list: stalePriceLists,
} satisfies Record<WorkflowTemplateKey, Template>

export function templateOf(key: string): Template {
  // The table inherits from Object, so without the check for an own key "toString" would yield a
  // function instead of the error.
  const template = Object.hasOwn(TEMPLATES, key) ? TEMPLATES[key] : undefined
  if (!template) throw new HttpError('invalid_request', `There is no kind of workflow "${key}".`)
  return template
}
