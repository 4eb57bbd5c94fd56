/*
 * Leaves applications, listing reviews, seller fields and the saving of templates to `operator`.
 * The other side of a review has its own entries: an `owner` submits a listing and reads its
 * status, a signed-in applicant reads their application, and `accounts` resolves an onboarding
 * template.
 */
import type { Procedures } from '../audiences.ts'

export default {
  brellix_b2b_conversion_queue: 'operator',
  brellix_request_conversion_clarification: 'operator',
  brellix_request_supplier_clarification: 'operator',
  brellix_review_b2b_conversion: 'operator',
  get_listing_review: 'operator',
  list_closed_stores_of_applicants: 'operator',
  list_moderation_threads: 'operator',
  list_pending_listing_reviews: 'operator',
  list_seller_fields: 'operator',
  merchant_listing_status: 'owner',
  own_merchant_application: 'signedIn',
  provision_merchant_from_application: 'operator',
  provision_seller_field: 'operator',
  reject_merchant_application: 'operator',
  resolve_onboarding_template: 'accounts',
  review_merchant_listing: 'operator',
  save_onboarding_template: 'operator',
  set_default_onboarding_template: 'operator',
  submit_merchant_listing: 'owner',
  withdraw_seller_field: 'operator',
} satisfies Procedures
