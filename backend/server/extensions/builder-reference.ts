import { EXTENSION_TRIGGER_EVENTS } from '../../../src/services/integrations/extension-catalogue.ts'

/** What the AI Builder is told about the platform, by heading. Keep it true to the engines beside it. */
export const BUILDER_REFERENCE = {
  'Hosted handlers': `An ES module: export default async function handler(event, ctx). It returns a JSON value or throws.
event is {id, type, store_id, environment ("sandbox" in a test run), created_at, data}.
ctx.log(...values) writes to the run log.
await ctx.fetch(url, {method, headers, body, basicAuth: {user, password}}) reaches public https addresses and gives
{ok, status, headers (a plain object), text(), json()}; a body that is not text is sent as JSON.
ctx.secret(alias) gives a placeholder that is replaced in the URL, headers, body or basicAuth as the request leaves, so it can't be hashed or encoded.
There are no imports, timers, URL, btoa, crypto or global fetch. Limits: 64 MB, 2 s of computing, 15 s and 20 requests. A failed run is not repeated.`,
  Recipes: `{"steps": [...]}, run in order.
{"type": "condition", "when": "order.total > 100"} ends the run unless it holds; it knows == != > >= < <= contains, and, or, not and brackets.
{"type": "notify", "channel": "email" or "sms", "to": "customer" or "store", and "template": "vip_thanks" or "subject" and "message"}.
{"type": "http", "url", "method", "headers", "body"}. {"type": "return", "value"}.
Paths start with data, with the first word of the event's type (order, customer, payment), or with response (the last http answer). Texts take {{path}}. Secrets are connected for hosted handlers only: write one where a credential is needed.`,
  'Your own endpoint': `The event is POSTed as JSON with the header x-brellix-signature: t=<seconds>,v1=<hex HMAC-SHA256 of "<seconds>.<body>" under the signing secret>. The JSON answer is the output.
An event that gets no answer, or a status from 500 on, is sent again for about a day. So it can come twice, with the same id, and after a newer one: let none replace what a later created_at brought.`,
  'Store events': `${EXTENSION_TRIGGER_EVENTS.join(', ')}.
Data of order.* (online orders): id, order_number, order_status, payment_status, total_amount, customer_id, customer_name, customer_email.
payment.succeeded (a sale at the till): sale_id, customer_id, amount, currency, tax_amount, payment_method, items [{variant_id, quantity, price}].
customer.*: id, name, email, phone, address, status, tier. product.created and product.updated: id, name, brand, tags, variants [{id, sku, name, price, stock}].
product.stock_low and product.out_of_stock: product_id, name, variant_id, sku, stock, threshold. Other events carry the record's id.`,
  'Ads automations': `Trigger ads.review, with a hosted handler: it runs hourly for each connected ad account, so check data.provider ("google" or "meta") first.
data: currency, campaigns [{id, name, isRunning, budgets [{daily}], spend, value (30 days), spentThisMonth}], groups (ad groups or ad sets) [{id, campaignId, name, isRunning, bid}], ads [{id, campaignId, groupId, isRunning, productIds}], products [{id, name, price, stock, margin_pct}], promotions.
Return {changes: [...]} of {type: "pause_ad", "pause_group" or "pause_campaign", id}, {type: "change_budget", id (a campaign), percent}, {type: "change_bid", id (a group), percent} and, for Google, {type: "block_term", id (a campaign), text}. The merchant's limits are applied to them. A bid of 0 is set by the platform and can't be changed.`,
  'Custom providers': `A provider also gets its own trigger event, so it checks event.type.
PaymentProvider (kind payment_adapter): payment.initialize {reference, amount, currency {code, symbol}, email} returns {redirect_url, reference}; payment.status {reference} returns {status: "paid", "pending" or "failed", amount}.
TaxProvider: tax.quote {currency, ship_to, lines [{item_code, quantity, amount}]} returns {tax_amount, breakdown [{name, rate, tax}]}.
EmailProvider: email.send {to, subject, text, html, fromName, replyTo, attachments}. SmsProvider: sms.send {to, text}.
MarketingProvider: campaign.send {campaign, recipients [{email, name}], who agreed to emails only}, and customer, order and cart events. SalesChannelProvider: product events, and the pushes of connected channels: catalog.push {channel, items [{sku, payload}]} may return {rejected [{sku, reason}]}; catalog.withdraw {channel, ids}.
ShippingProvider (kind shipping_rates): shipping.rates returns {rates [{name, amount}]}; it is called in test runs only, not at checkout.`,
  'Order checks': `Kind order_validate gets order.validate with the online order about to be placed: total, subtotal, tax, delivery_fee, fulfillment_method, lines [{sku, product_name, quantity, unit_price}] and the shopper's details. It returns {approved: true}, or {approved: false, reason}; the shopper reads the reason. fail_mode "open" lets the order through when the check fails, "closed" blocks it.`,
}
