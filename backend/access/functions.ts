/*
 * Sorts edge functions and routes by who may use them, as text that listOf turns into pairs of
 * name and audience. The key decides what the access tests demand: under `till` a cashier must get
 * in, under `owner` a cashier must be refused. One function can be split over several keys, as
 * `user-invitations:accept` is open to anyone while `user-invitations:create` is the owner's. An
 * action found in a source but listed nowhere fails the tests, and so does an entry whose function
 * doesn't exist. ROUTES must match the served routes exactly, apart from those that the test
 * filters out.
 */
import { type Entries, wordsOf } from './audiences.ts'

/**
 * Spells out the entries of one function: `paypal-pos` with `capture create status` gives
 * `paypal-pos:capture paypal-pos:create paypal-pos:status`. The result is text again and not an
 * array, so that it can stand in a template beside bare names; listOf later splits the whole at
 * its white space. For the same reason neither a function nor an action may contain a space. Give
 * at least one action: an empty list would still yield one word, the name with a bare colon after
 * it. Names aren't checked here, so a misspelt action of an existing function is still sent as a
 * request.
 */
const actions = (name: string, names: string) =>
  wordsOf(names)
    .map((action) => `${name}:${action}`)
    .join(' ')

/**
 * The actions that `google-ads` and `meta-ads` share. A word added here becomes an entry of both
 * functions, and both are then tried as the owner and as every intruder. An action that only one
 * of them has belongs beside its own name below, as `meta-ads:list_accounts` does, because the
 * test checks that the function exists but not that it knows a listed action. The line break
 * inside the text does no harm, since wordsOf splits at any run of white space.
 */
const AD_ACTIONS = `accept_aup authorize_url decide_held_change delete_rule disconnect exchange get_autonomous
  getPerformance list_held_changes list_rules listCampaigns save_autonomous save_rule toggle_rule`

/** Every edge function, as `name` or for each of its actions as `name:action`, by whom it is for. */
export const FUNCTIONS: Entries = {
  anyone: `
    agency-app-secret agency-manage:accept application-verify-email:send application-verify-email:verify
    auth-email:recovery b2b-supplier-onboarding:register merchant-signup-verify:send merchant-signup-verify:verify
    notifications-onboarding-unsubscribe store-credit-offer storefront-checkout:confirm storefront-checkout:place
    storefront-checkout:quote storefront-order user-invitations:accept`,
  signedIn: 'pexels-image-search push-notifications:resume push-notifications:unsubscribe',
  merchants: `
    marketplace-ads:check_availability marketplace-ads:list_slots
    marketplace-merchandising:list_available_marketplace_promos`,
  till: `
    check-stripe-session create-stripe-checkout-session custom-provider-pos:initialize custom-provider-pos:status
    email-notifications:return_approved email-notifications:return_credit_offered
    email-notifications:return_exchanged email-notifications:return_processed
    ${actions('manage-support-tickets', 'create get list list_deleted refresh reply')}
    mpesa-stk-push ${actions('paypal-pos', 'capture create status')} paystack-pos:initialize paystack-pos:verify
    push-notifications:subscribe push-notifications:test r2-presigned-url settings-cache
    ${actions('till-payment', 'check close open')}`,
  owner: `
    business-health-refresh campaign-sync create-stripe-test-checkout email-notifications:invoice
    ${actions('channel-oauth', 'callback disconnect set_synced_location start test_connection')}
    encrypt-anthropic-credential encrypt-avalara-credential encrypt-extension-credential encrypt-gemini-credential
    encrypt-payment-credential encrypt-shippo-credential export-store-data
    ${actions('extensions-manage', 'create delete get list runs select_provider test_run toggle update')}
    ${actions('generate-media', 'approve start status')} get-paystack-public-key
    ${actions('google-ads', AD_ACTIONS)}
    ${actions('google-ads', 'conclude_experiment confirm_storefront flush_conversions getAccounts health')}
    ${actions('google-ads', 'get_account_health get_storefront list_experiments save_experiment set_customer')}
    ${actions('klaviyo-oauth', 'callback disconnect list_lists recent_activity save_key save_list start test')}
    klaviyo-sync ${actions('manage-api-keys', 'create list revoke')} manage-support-tickets:restore
    ${actions('marketplace-ads', 'book booking_stats cancel_unpaid create_campaign my_bookings my_campaigns')}
    ${actions('marketplace-connect-onboarding', 'onboarding_link status')}
    ${actions('marketplace-merchandising', 'my_optins optin_marketplace_promo withdraw_optin')}
    messaging-presence ${actions('meta-ads', AD_ACTIONS)} meta-ads:list_accounts meta-ads:select_account
    ${actions('notifications-config', 'disconnect_resend disconnect_twilio get_templates recent_activity')}
    ${actions('notifications-config', 'reset_template save_resend save_template save_twilio send_test_email test_sms')}
    product-feed-ingest:preview product-feed-ingest:run
    ${actions('quickbooks', 'callback disconnect save_map start status suggest_map sync_now test')}
    ${actions('recommendation-engine', 'also-bought bundle next personalized similar trending')}
    sales-channel-sync:preview sales-channel-sync:sync search-cache-invalidate send-gift-card-email
    ${actions('sourcing-escrow', 'accept_quote approve cancel dispute pay submit_rfq')} test-payment-config
    ${actions('user-invitations', 'create resend revoke')} ${actions('webhooks-admin', 'create retry test')}`,
  agencyAccount: actions('agency-otp', 'send_agency_login send_team verify'),
  agency: `
    agency-decision-notify:send ${actions('agency-domains', 'add refresh remove')}
    ${actions('agency-manage', 'invite provision_custom_field set_api_client update_agency upsert_client')}
    agency-manage:withdraw_custom_field
    ${actions('manage-support-tickets', 'answered_agency reply_agency')} send-broadcast`,
  agencies: actions('manage-support-tickets', 'create_agency list_agency list_agency_own'),
  operatorAccount: actions('super-admin-otp', 'send send_broadcast verify'),
  operator: `
    ${actions('agency-billing', 'approve_application invite_owner list_applications reject_application')}
    agency-decision-notify:prepare ${actions('b2b-supplier-onboarding', 'approve reject resend revoke')}
    contact-reply ${actions('manage-support-tickets', 'answered_operator list_operator')}
    ${actions('marketplace-ads', 'list_bookings revenue_summary upsert_rate_card upsert_slot')}
    ${actions('marketplace-merchandising', 'add_collection_item create_collection create_marketplace_promo')}
    ${actions('marketplace-merchandising', 'delete_collection delete_marketplace_promo list_collection_members')}
    ${actions('marketplace-merchandising', 'list_collections list_marketplace_promos list_merchants list_promo_optins')}
    ${actions('marketplace-merchandising', 'find_collection_items remove_collection_item update_collection update_marketplace_promo')}
    ${actions('quarro-admin', 'list_workspaces overview quarro_agencies quarro_automations')}
    ${actions('quarro-admin', 'quarro_storefront_health quarro_user_unlock quarro_users')}
    sourcing-escrow:adjudicate status-monitor status-notify`,
  signed: `
    mpesa-c2b-callback mpesa-callback shopify-webhooks webhooks-paystack-merchant webhooks-stripe-ads
    webhooks-stripe-merchant`,
}

/** Every route beside REST, auth, storage and realtime, as `METHOD:path`. */
export const ROUTES: Entries = {
  anyone: `
    GET:/health GET:/llms.txt GET:/robots.txt GET:/site.webmanifest GET:/sitemap.xml
    GET:/v1/connect/authorize GET:/v1/openapi.json POST:/internal/refresh-rules POST:/v1/store/info/cache/refresh`,
  till: `
    POST:/catalog-cache POST:/v1/assistant/ask POST:/v1/assistant/generate POST:/v1/tax/refund
    POST:/v1/tax/resolve`,
  owner: `
    GET:/v1/connect/sessions POST:/v1/assistant/build-ad-campaign POST:/v1/assistant/build-extension
    POST:/v1/connect/authorize POST:/v1/connect/revoke`,
  agency: 'POST:/v1/assistant/build-appearance',
  signed: `
    GET:/v1/feeds/:code/products.json GET:/v1/feeds/:code/products.xml POST:/v1/connect/token
    POST:/v1/ingest/products`,
}
