/*
 * Shows gift card figures at the `till`, while issuing, changing and journalling need `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  gift_card_analytics: 'till',
  gift_card_figures: 'till',
  gift_card_rule_performance: 'till',
  issue_gift_card: 'owner',
  post_gift_card_issuance_journal: 'owner',
  update_gift_card: 'owner',
} satisfies Procedures
