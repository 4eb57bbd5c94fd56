/*
 * Turns an alert into the title, sentence, page and mail text that staff get to see. Each event
 * points to a subject, which holds the page to open and the SQL that finds names and facts for the
 * alert's records. `describeAlert` picks one event, runs its subject's queries with the store id
 * as $1 and the joined record ids as $2, and puts the words together. A single order takes another
 * path, through `describeStoreOrder`, which can also decide that nothing is to be sent.
 */
import { z } from 'zod'
import { CONNECTIONS, integrationPage } from '../../../src/services/notifications/integration-page.ts'
import type { Queries } from '../database/database.ts'
import { describeStoreOrder } from './describe-store-order.ts'

/** The notifications of one event that were raised together, with the first few of their records. */
export const alertSchema = z.object({
  event: z.string(),
  count: z.number(),
  recordIds: z.array(z.string()),
  /** What else happened to the same order before this was sent. */
  earlier: z.array(z.string()).default([]),
})
/**
 * The parsed form, in which `earlier` is an array even if the payload left it out.
 */
export type Alert = z.infer<typeof alertSchema>

interface Subject {
  path: string
  /** The label of the mail's button. */
  button: string
  /** The query parameter that opens one record there. */
  parameter?: string
  /** Selects a `name` for each record of the store $1 among the ids $2. */
  names?: string
  /** Selects what a mail says of each of these records, as `fact`. */
  facts?: string
}

/**
 * Expects the table to come with the alias `r`. The ids arrive as one comma-separated text: an
 * empty text gives an empty array and so no rows, while an id that isn't a UUID makes the query
 * fail. The store condition keeps out records of other stores, whatever ids are passed.
 */
const selectedRows = (table: string) =>
  `${table} where r.store_id = $1 and r.id = any (string_to_array($2, ',')::uuid[])`
/**
 * Sorted by name, so the names need not come in the order of the record ids.
 */
const namesOf = (table: string, name: string) =>
  `select ${name} as name from ${selectedRows(`${table} r`)} order by 1`
/**
 * Ends in `from`, so a table has to be appended. A label joined to null with || is null as a
 * whole, and concat_ws skips nulls: a return without a customer loses its "Customer: " line and
 * leaves no gap.
 */
const lines = (...parts: string[]) => `select concat_ws(E'\\n', ${parts.join(', ')}) as fact from `

/**
 * Has no `facts`, as the mail about a single order gets them from `describeStoreOrder`. A mail
 * about several orders only lists their numbers. `describeAlert` compares with this very object,
 * so an event that used a copy would miss the order's own path.
 */
const ORDER: Subject = {
  path: '/orders',
  button: 'Open the order',
  parameter: 'order',
  names: namesOf('online_orders', 'order_number'),
}
const WHOLESALE_ORDER = {
  path: '/b2b/purchase-orders',
  button: 'Open the purchase orders',
  names: namesOf('b2b_purchase_orders', 'po_number'),
  facts:
    lines(
      `'Buyer: ' || (select c.name from b2b_buyer_accounts a join customers c on c.id = a.customer_id where a.id = r.buyer_account_id)`,
      `app.wholesale_lines_text(r.store_id, r.line_items, r.tax_amount, r.total)`,
    ) + selectedRows('b2b_purchase_orders r'),
}
/**
 * The reason in the customer's words wins. If that is empty, the code serves with its underscores
 * turned into spaces, so `wrong_size` would read "wrong size".
 */
const RETURN = {
  path: '/returns',
  button: 'Open the return',
  parameter: 'return',
  names: namesOf('returns', 'return_number'),
  facts:
    lines(
      `app.return_lines_text(r.id)`,
      `'Customer: ' || (select name from customers where id = r.customer_id)`,
      `'Reason: ' || coalesce(nullif(r.reason_description, ''), replace(r.reason_code, '_', ' '))`,
    ) + selectedRows('returns r'),
}
/**
 * Gives one row for all products together, with a line for each variant at or below its threshold.
 * A product "Mug" with 3 left in its variant "Blue" reads "Mug – Blue: 3 left", and with the
 * variant "Default" just "Mug: 3 left". If stock has risen above the threshold by now, the
 * aggregate is null and the mail goes without it.
 */
const PRODUCT = {
  path: '/inventory',
  button: 'Open the inventory',
  names: namesOf('products', 'name'),
  facts: `select string_agg(concat_ws(' – ', r.name, nullif(v.name, 'Default')) || ': ' || t.stock || ' left', E'\\n' order by r.name, v.name) as fact
    from products r join product_variants v on v.product_id = r.id
    join inventory_tracking t on t.variant_id = v.id and t.stock <= t.threshold
    where r.store_id = $1 and r.id = any (string_to_array($2, ',')::uuid[])`,
}
/**
 * Quotes only the customer's latest message, cut to 1000 characters. There are no `names`, so the
 * title stays general. The path already has a query, which is why `describeAlert` adds the thread
 * with "&".
 */
const THREAD = {
  path: '/ecommerce?section=messaging',
  button: 'Open the conversation',
  parameter: 'thread',
  facts:
    lines(
      `coalesce(nullif(r.customer_name, ''), r.customer_email, 'A customer') || ' wrote:'`,
      `(select left(m.message_content, 1000) from ecommerce_messages m
        where m.thread_id = r.id and m.sender_type = 'customer' order by m.created_at desc limit 1)`,
    ) + selectedRows('ecommerce_message_threads r'),
}
/**
 * The line break in front of the title and text makes a blank line after the facts above, and
 * `describeAlert` splits there, so the review's words become an entry of their own. A review of
 * stars alone has null here and gets no such entry.
 */
const REVIEW = {
  path: '/ecommerce?section=reviews',
  button: 'Open the reviews',
  facts:
    lines(
      `'Product: ' || (select name from products where id = r.product_id)`,
      `'Stars: ' || r.rating || ' of 5'`,
      `'Customer: ' || nullif(r.customer_name, '')`,
      `E'\\n' || nullif(concat_ws(E'\\n', nullif(r.title, ''), left(nullif(r.body, ''), 1000)), '')`,
    ) + selectedRows('product_reviews r'),
}
const CUSTOMER = {
  path: '/customers',
  button: 'Open the customer',
  parameter: 'customer',
  facts:
    lines(`'Name: ' || r.name`, `'Email: ' || nullif(r.email, '')`, `'Phone: ' || nullif(r.phone, '')`) +
    selectedRows('customers r'),
}
const integration = (section: string) => ({
  path: `/integrations?section=${section}`,
  button: 'Open Integrations',
})
/**
 * A recorded reason for switching it off comes first. Without one, the latest failed production
 * run explains it, with the first 200 characters of its error.
 */
const EXTENSION = {
  ...integration('extensions'),
  names: namesOf('merchant_extensions', 'name'),
  facts:
    lines(
      `coalesce(r.disabled_reason, (select 'It keeps failing: ' || left(error, 200) from extension_runs
        where extension_id = r.id and status in ('error', 'timeout') and environment = 'production' order by created_at desc limit 1))`,
    ) + selectedRows('merchant_extensions r'),
}
const FEED = {
  ...integration('catalog-sync'),
  names: namesOf('merchant_ingestion_sources', 'name'),
  facts: lines('r.last_sync_error') + selectedRows('merchant_ingestion_sources r'),
}
const CHANNEL = {
  ...integration('sales-channels'),
  names: namesOf('sales_channels', 'initcap(provider)'),
  facts: lines('r.last_sync_error') + selectedRows('sales_channels r'),
}
/**
 * Writes its own condition instead of using `selectedRows`, because the facts are found by
 * `entry_id` and not by `id`.
 */
const ACCOUNTING = {
  ...integration('accounting'),
  names: namesOf('journal_entries', 'entry_number'),
  facts:
    lines('r.error') +
    `app.quickbooks_entries r where r.store_id = $1 and r.entry_id = any (string_to_array($2, ',')::uuid[])`,
}
/**
 * Goes into a quoted SQL string below, so its apostrophes have to be typographic ones. A straight
 * one would end the string and break the query, unless doubled.
 */
const UNREACHED_ADS =
  'While your ad account refuses this connection, your rules and your monthly cap are not applied there, and its campaigns go on spending: pause there what should stop. If you are signed in, that sign-in may have lost its rights in the account. If connecting again doesn’t help, ask for help under Settings, in Support.'
/** Its record is the tab where it is connected. */
const CONNECTION = {
  path: '/integrations',
  button: 'Open Integrations',
  parameter: 'section',
  names: `select name from json_each_text('${JSON.stringify(CONNECTIONS)}') tabs (id, name)
    where $1 <> '' and id = any (string_to_array($2, ',')) order by 1`,
  // What it costs meanwhile, and what else than the sign-in may be wrong.
  facts: `select fact from (values
      ('google-ads', '${UNREACHED_ADS}'),
      ('meta-ads', '${UNREACHED_ADS}'),
      ('api-keys', 'An app was switched off by whoever offers it, so what it kept in step, such as stock, may be out of date.'),
      ('tax', 'Until Avalara accepts your account again, your tills charge your own tax rates. If its key is right, its plan may have lapsed.'),
      ('marketing', 'If its key is right, it may lack the right to write events and profiles, or the plan may have lapsed. Once Klaviyo is connected again, press "Sync existing customers & orders" there to send what it has missed.'),
      ('notifications', 'Emails to your customers come from the platform''s address while Resend refuses your account or its addresses, and text messages wait while Twilio refuses your account or its sender number. Connect them again with valid details.')) tabs (id, fact)
    where $1 <> '' and id = any (string_to_array($2, ',')) order by 1`,
}
/** Its record is the provider's name. */
const PAYMENT_PROVIDER = {
  path: '/settings/payment',
  button: 'Open the payment settings',
  names: `select name from unnest(string_to_array($2, ',')) name where $1 <> '' order by 1`,
}
/**
 * Its path here is only a fallback in form: `describeAlert` recognises this object and asks
 * `integrationPage` for the page, going by the first record id.
 */
const AD_CHANGE = { ...integration('google-ads'), names: namesOf('ads_write_log', 'summary') }
/**
 * The fact is the summary of the workflow's latest run, which may be a later one than the run that
 * raised the alert.
 */
const WORKFLOW = {
  path: '/settings/workflows',
  button: 'Open the workflows',
  names: namesOf('automation_workflows', 'name'),
  facts:
    lines(
      `(select summary from automation_workflow_runs w where w.workflow_id = r.id order by created_at desc limit 1)`,
    ) + selectedRows('automation_workflows r'),
}

// What matters most about an order comes first: it heads the message that tells of several events.
// biome-ignore format: one event a line.
const EVENTS: Record<string, [title: string, sentence: string, subject: Subject]> = {
  payment_failed: ['Payment failed', 'A shopper’s payment attempt failed.', ORDER],
  order_received: ['New order', 'A shopper placed an order.', ORDER],
  wholesale_order_received: ['New wholesale order', 'A wholesale buyer placed an order.', WHOLESALE_ORDER],
  payment_received: ['Payment received', 'An order was paid.', ORDER],
  high_value_order: ['High-value order', 'An order above your usual size came in.', ORDER],
  order_status_changed: ['Order updated', 'The status or payment of an order has changed.', ORDER],
  return_requested: ['Return requested', 'A return is awaiting your approval.', RETURN],
  store_credit_declined: ['Store credit declined', 'The customer asks for a refund of their return instead.', RETURN],
  message_first: ['New customer message', 'A customer started a new conversation.', THREAD],
  message_unreplied: ['Unanswered message', 'A customer is still waiting for a reply.', THREAD],
  thread_escalated: ['Conversation escalated', 'A conversation was escalated.', THREAD],
  new_review: ['New review', 'A shopper left a review.', REVIEW],
  low_review: ['Low-star review', 'A 1–2 star review needs your attention.', REVIEW],
  new_customer: ['New customer', 'A shopper created an account.', CUSTOMER],
  low_stock: ['Low stock', 'Stock has dropped to its threshold.', PRODUCT],
  out_of_stock: ['Out of stock', 'The last unit is gone.', PRODUCT],
  feed_sync_failed: ['Product feed sync failed', 'A scheduled catalog import didn’t complete.', FEED],
  channel_sync_failed: ['Sales-channel sync failed', 'A sales-channel sync reported problems.', CHANNEL],
  accounting_sync_failed: ['Entries missing in QuickBooks', 'QuickBooks refused entries of your journal, so its books are incomplete.', ACCOUNTING],
  integration_disconnected: ['Integration disconnected', 'A connected app stopped syncing: its sign-in expired and needs reconnecting, or it was withdrawn.', CONNECTION],
  provider_refused: ['Payments are failing', 'This payment provider refuses your store’s key, so your tills can’t take its payments. Enter a valid key.', PAYMENT_PROVIDER],
  extension_auto_disabled: ['Automation switched off', 'An extension was switched off: it failed repeatedly, or your agency withdrew it.', EXTENSION],
  extension_security_patched: ['Security fix applied to an automation', 'Something that put your account at risk was corrected.', EXTENSION],
  extension_audit_findings: ['Automation review suggestions', 'Something in your automations needs a decision from you.', EXTENSION],
  workflow_action_taken: ['Workflow made a change', 'A standing workflow changed something in your store.', WORKFLOW],
  ads_budget_changed: ['Ad budget adjusted', 'An advertising rule changed the spend on a campaign.', AD_CHANGE],
  ads_campaign_paused: ['Campaign paused', 'An advertising rule paused a campaign.', AD_CHANGE],
  ads_change_held: ['Ad change held back', 'It is above your limits and waits for your approval, under Automations.', AD_CHANGE],
  ads_routine_action: ['Advertising housekeeping', 'An advertising rule did routine upkeep.', AD_CHANGE],
  daily_summary: ['Daily summary', 'Your daily store summary is ready.', { path: '/reports', button: 'Open the reports' }],
}

/**
 * The words and the page of an alert, and what only the mail says, since pushes also reach staff who may not see the
 * takings. Null for what isn't sent out.
 */
export async function describeAlert(database: Queries, storeId: string, alert: Alert) {
  const { count, recordIds } = alert
  const events = [...alert.earlier, alert.event]
  // The order of EVENTS decides, not the order in which things happened. With `order_received`
  // earlier and `order_status_changed` now, the message is headed "New order"; had the payment
  // failed as well, "Payment failed" would win. Moving a line in EVENTS therefore changes which
  // event heads a message.
  const event = Object.keys(EVENTS).find((key) => events.includes(key)) ?? ''
  const eventTexts = EVENTS[event]
  if (!eventTexts) return null
  const [title, sentence, subject] = eventTexts
  const { button, parameter, names } = subject
  // Gets the record id as it came, with any prefix that the next line strips.
  const path = subject === AD_CHANGE ? integrationPage(recordIds[0]) : subject.path
  // A record id may carry a prefix that ends in a colon, so `x:12` becomes `12` for the queries.
  // Both values go to each query, and Postgres refuses a parameter whose type it can't tell from
  // its use: that is why queries without a store column still test `$1 <> ''`.
  const about = [storeId, recordIds.map((id) => id.replace(/^.*:/, '')).join()]
  const nameList = names
    ? (await database.query<{ name: string }>(names, about)).map(({ name }) => name).join(', ')
    : ''
  // The alert holds only the first few ids: a count of 12 with 5 ids gives " and 7 more".
  const remainder = count > recordIds.length ? ` and ${count - recordIds.length} more` : ''
  const [recordId] = recordIds
  // Three orders give the title "New order (3)" and their numbers as the body. One order gives
  // "New order: 1042" and the event's sentence. The parameter is added for a single record only,
  // as the page can't open several at once.
  const words = {
    title: count > 1 ? `${title} (${count})` : [title, nameList].filter(Boolean).join(': '),
    body: count > 1 && nameList ? `${nameList}${remainder}.` : sentence,
    path:
      parameter && recordId && count === 1
        ? `${path}${path.includes('?') ? '&' : '?'}${parameter}=${recordId}`
        : path,
  }
  // All events are handed over, not just the one that heads the message, so that remarks on the
  // others still get in. Null means that the order is gone or was abandoned, and it stops the push
  // as well as the mail.
  if (subject === ORDER && recordId && count === 1) {
    const order = await describeStoreOrder(database, storeId, recordId, events)
    if (!order) return null
    if (event === 'order_status_changed') words.title = `Order ${order.news}: ${order.number}`
    // The total stands in the mail's subject and not in the title, since the title also goes into
    // pushes.
    return { ...words, mail: { subject: `${words.title}, ${order.total}`, text: order.facts, button } }
  }
  const factRows = subject.facts ? await database.query<{ fact: string | null }>(subject.facts, about) : []
  // A blank line within a fact starts a new entry of the mail's text. Null facts and empty ones
  // fall away here, so the subjects' queries may return either.
  const facts = factRows.flatMap(({ fact }) => fact?.trim().split(/\n{2,}/) ?? []).filter(Boolean)
  // With several records the page opens without any of them selected, so a label such as "Open the
  // return" would promise too much. Subjects without a parameter keep their label, which names a
  // whole page.
  return {
    ...words,
    mail: {
      subject: words.title,
      text: [words.body, ...facts],
      button: parameter && count > 1 ? 'Take a look' : button,
    },
  }
}
