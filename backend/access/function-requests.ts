import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { GIFT_CARD_EMAIL_TYPES } from '../../src/services/marketing/gift-card-message.ts'
import { KNOWN_CUSTOMER } from '../demo/known.ts'
import type { Attempt } from './attempts.ts'

const BACKEND = join(import.meta.dirname, '..')
/**
 * A name with a second dot, such as `mail.test.ts`, doesn't match and is dropped.
 */
const modulesIn = (folder: string) =>
  readdirSync(join(BACKEND, folder)).flatMap((file) => /^([\w-]+)\.ts$/.exec(file)?.[1] ?? [])

/** How a function's source names an action: in a comparison, a schema or a switch. */
const NAMES_ACTIONS =
  /(?:\baction [!=]== |\bcase )('[\w-]+')|\b(?:action|type): z\.(?:literal|enum)\(([^)]*)\)/g

/** Each edge function, and each of its actions as `name:action`. */
export async function functionActions(): Promise<string[]> {
  // Each module in this folder is an action of the one function: `return-approved` becomes
  // `email-notifications:return_approved`.
  const names = modulesIn('server/mail/notifications').map(
    (type) => `email-notifications:${type.replaceAll('-', '_')}`,
  )
  for (const name of modulesIn('functions')) {
    const file = join(BACKEND, 'functions', `${name}.ts`)
    // The module is loaded as well as read, because it may list actions in `actions` that its text
    // doesn't show in a form the pattern knows.
    const module: { default: { actions?: string[] } } = await import(file)
    // `case 'start'` fills the first group. An enum of `'start', 'status'` fills the second, which
    // is then split into its words.
    const actionNames = [...readFileSync(file, 'utf8').matchAll(NAMES_ACTIONS)].flatMap(
      ([, one, several]) => (one ?? several)?.match(/[\w-]+/g) ?? [],
    )
    // The bare name goes in as well, so a function without actions is found too. An action that is
    // named several times appears several times, which the callers' searches tolerate.
    names.push(
      name,
      ...[...actionNames, ...(module.default.actions ?? [])].map((action) => `${name}:${action}`),
    )
  }
  return names
}

/** Functions ignore the fields that they don't know, so one body aims at the victim for most. */
const BODY = {
  agency_id: '@agency',
  amount: 1,
  booking_id: '@ad_bookings',
  broadcast_id: '@broadcasts',
  buyer_store_id: '@store',
  campaign_id: '@campaigns',
  channel_id: '@sales_channels',
  client_id: '@app',
  customerId: '@customers',
  description: 'A probe of the access rules',
  domain_id: '@agency_domains',
  email: 'probe@probe.test',
  endpoint_id: '@webhook_endpoints',
  escrow_id: '@sourcing_escrows',
  event_id: '@webhook_events',
  event_type: 'sale.created',
  experiment_id: '@ads_experiments',
  extension_id: '@merchant_extensions',
  job_id: '@media_generation_jobs',
  listing_id: '@sourcing_listings',
  merchant_store_id: '@store',
  message: 'Probe',
  name: 'Probe',
  notice_id: '@agency_applicant_notices',
  pair_id: '@keyPair',
  productId: '@products',
  provider: 'google',
  quantity: 1,
  quote_id: '@sourcing_quotes',
  reference: 'probe',
  resource: 'categories',
  source_id: '@merchant_ingestion_sources',
  store_id: '@store',
  storeId: '@store',
  subject: 'Probe',
  threadId: '@ecommerce_message_threads',
  ticket_id: '@ticket',
}

/**
 * Gives the same rule under both field names, with a change that would switch it off.
 */
const rule = { id: '@ads_automation_rules', rule_id: '@ads_automation_rules', enabled: false }
const paidTo = { metadata: { store_id: '@store' } }

/** More fields, by `name` or by `name:action`. */
const FIELDS: Record<string, object> = {
  'agency-decision-notify:prepare': {
    subject_kind: 'b2b_conversion',
    subject_id: '@agency_b2b_conversion_requests',
    decision: 'approved',
  },
  'agency-manage': { client_id: '@agency_clients', kind: 'client', status: 'archived' },
  'b2b-supplier-onboarding': {
    application_id: '@b2b_supplier_applications',
    invite_id: '@b2b_supplier_invites',
  },
  'email-notifications': {
    data: { returnNumber: '@returnNumber', collectionId: '@collections', recipientEmail: 'probe@probe.test' },
  },
  'extensions-manage': {
    id: '@merchant_extensions',
    enabled: false,
    patch: { name: 'Probe' },
    interface: 'TaxProvider',
  },
  'generate-media:start': {
    mode: 'generate',
    target: { product_id: '@products' },
    output_type: 'image',
    model_tier: 'default',
    prompt: 'Probe',
  },
  'google-ads': rule,
  'google-ads:decide_held_change': { id: '@ads_write_log', approve: false },
  'manage-support-tickets:answered_agency': { ticket_id: '@clientTicket', is_answered: true },
  'manage-support-tickets:answered_operator': { ticket_id: '@clientTicket', is_answered: true },
  'manage-support-tickets:reply_agency': { ticket_id: '@agencyTicket' },
  'manage-support-tickets:restore': { entity_type: 'products', audit_id: '@products' },
  'marketplace-ads:create_campaign': { promoted_product_ids: ['@products'] },
  'marketplace-merchandising:optin_marketplace_promo': {
    marketplace_promotion_id: '@marketplace_promotions',
    merchant_promotion_id: '@promotions',
  },
  'marketplace-merchandising:withdraw_optin': { id: '@marketplace_promotion_optins' },
  'meta-ads': rule,
  'meta-ads:decide_held_change': { id: '@ads_write_log', approve: false },
  'product-feed-ingest:run': { action: undefined },
  'r2-presigned-url': { filename: 'a.png', content_type: 'image/png', file_size: 1, product_id: '@products' },
  'send-gift-card-email': {
    giftCardId: '@giftCard',
    recipientEmail: KNOWN_CUSTOMER.email,
    emailType: GIFT_CARD_EMAIL_TYPES[0],
    giftCardImagePNG: 'data:image/png;base64,iVBORw0KGg',
    giftCardImagePDF: 'data:application/pdf;base64,JVBERi',
  },
  'sourcing-escrow:dispute': { reason: 'other' },
  'till-payment': { method: 'paystack', id: 'probe' },
  'user-invitations': { invite_id: '@user_invitations', role: 'staff' },
  'webhooks-paystack-merchant': { event: 'charge.success', data: { ...paidTo, reference: 'probe' } },
  'webhooks-stripe-merchant': { type: 'checkout.session.completed', data: { object: paidTo } },
}

/**
 * Expects `name` or `name:action`. The store, the job and the action also go into the query, so a
 * function that reads them from there aims at the victim too.
 */
export function functionCall(entry: string): Attempt {
  const [name = '', action] = entry.split(':')
  const path = `/functions/v1/${name}?store_id=@store&job_id=@media_generation_jobs&action=${action ?? ''}`
  if (entry === 'generate-media:status') return { method: 'GET', path }
  // Later spreads win. For `google-ads:decide_held_change`, `id` is first the automation rule and
  // then the write log. For `product-feed-ingest:run`, `action` ends up undefined and is left out
  // of the JSON, while `type` still says `run`. Names without extra fields spread undefined, which
  // adds nothing.
  return { method: 'POST', path, body: { ...BODY, action, type: action, ...FIELDS[name], ...FIELDS[entry] } }
}

export function routeCall(entry: string): Attempt {
  // The method ends at the first colon, so `GET:/v1/feeds/:code/products.json` keeps `:code` in
  // its route, and the next line puts the store's mark there.
  const [, method = '', route = ''] = /^(\w+):(.*)/.exec(entry) ?? []
  const path = `${route.replace(':code', '@store')}?store_id=@store`
  // False for other routes, and spreading false adds no fields.
  const guess = route.endsWith('/token') && {
    client_secret: 'guess',
    code: 'guess',
    grant_type: 'authorization_code',
  }
  // A GET gets no body, because the Request constructor throws if it is given one.
  return { method, path, body: method === 'GET' ? undefined : { ...BODY, doc_code: '@returns', ...guess } }
}
