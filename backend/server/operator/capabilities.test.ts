/*
 * Compares what a caller can actually reach with two lists that map capabilities to procedures and
 * tables. For a given token, every listed procedure is called and every listed table is read, and
 * the names that were not refused are collected. The result must equal the list for the caller's
 * capabilities, so an opening too many fails a test just as one too few does. The tables are
 * seeded first, since an empty one can't be told from a closed one.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { addOperator } from '../../testing/operators.ts'
import { openShop } from '../../testing/shops.ts'

/** By the capability that opens them; "any" is every operator who has given the code. */
const PROCEDURES = {
  any: `operator_overview operator_orders_by_day operator_paid_sales operator_top_stores operator_recent_orders
    operator_store_options super_admin_capabilities`,
  observability: `operator_audit_stats operator_record_names status_daily_uptime list_system_errors system_error_summary
    resolve_system_error platform_get_throttle_config platform_set_throttle_config platform_throttle_metrics
    platform_saturation_metrics`,
  platform_config: `dev_application_approve dev_application_reject dev_client_update dev_client_set_active
    dev_client_rotate_secret update_deployment_branding list_operator_keys mint_operator_key revoke_operator_key`,
  money_movement: `resolve_commission reconcile_marketplace_payouts marketplace_payout_adjust
    marketplace_payout_mark_paid marketplace_operator_fulfillment_queue marketplace_operator_fulfill_transition
    marketplace_operator_fulfillment_counts
    marketplace_dispute_set_status marketplace_dispute_resolve marketplace_refund_mark_sent
    marketplace_refunds_to_send list_marketplace_disputes list_marketplace_payouts marketplace_order_details marketplace_payout_mark_failed
    marketplace_payout_destination marketplace_payout_splits`,
  operator_admin: 'list_operator_admins super_admin_role_set super_admin_role_clear',
  merchant_admin: `operator_list_merchants operator_store_stats merchant_enforcement_set merchant_open_business brellix_agencies_overview
    provision_merchant_from_application reject_merchant_application save_onboarding_template
    set_default_onboarding_template list_closed_stores_of_applicants list_pending_listing_reviews get_listing_review review_merchant_listing
    brellix_request_supplier_clarification sourcing_review_supplier`,
  agency_admin: `agency_readiness agency_go_live brellix_b2b_conversion_queue brellix_review_b2b_conversion
    brellix_request_conversion_clarification`,
  support_desk: 'list_moderation_threads',
  catalog_admin: `operator_list_orders operator_list_customers operator_list_products operator_order_stats
    operator_customer_stats operator_product_stats operator_external_order_count
    list_seller_fields provision_seller_field withdraw_seller_field`,
  broadcasts:
    'broadcast_audience_count broadcast_list broadcast_save broadcast_begin_send contact_set_priority',
}

/**
 * What stands under "nobody" is probed for each caller but expected of none, since no test asks
 * for that key.
 */
const TABLES = {
  observability: 'super_admin_audit api_status_checks status_incidents system_error_logs',
  broadcasts: 'contact_submissions contact_replies',
  nobody: 'super_admin_roles broadcasts operator_merchants',
}

let backend: TestBackend

beforeAll(async () => {
  backend = await openTestBackend()
  const { id } = await addOperator(backend)
  // Puts a row into each table that a capability opens, and into broadcasts, which must stay
  // hidden although it has one. The reply takes its submission's id from the insert before it.
  await backend.database.script(`
    insert into super_admin_audit (actor_user_id, actor_email_at_time, action) values ('${id}', '', 'NOTE');
    insert into api_status_checks (overall, results) values ('ok', '{}');
    insert into status_incidents (title) values ('Slow');
    insert into system_error_logs (source, message) values ('till', 'Broken');
    insert into broadcasts (preset, audience, subject, body) values ('incident', 'both', 'Slow', 'Sorry');
    with message as (insert into contact_submissions (name, email, message)
      values ('Vi', 'vi@example.test', 'Hello') returning id)
    insert into contact_replies (submission_id, from_persona, to_email, subject, body)
    select id, 'support', 'vi@example.test', 'Re', 'Hello' from message;`)
})
afterAll(() => backend.close())

/**
 * Splits on any whitespace, as the lists run over several lines. The order is that of the groups,
 * not of "held", so found and expected names line up: holding "any" and "broadcasts" gives the 7
 * names of the first, then the 5 of the second.
 */
const namesIn = (groups: Record<string, string>, held = Object.keys(groups)) =>
  Object.entries(groups).flatMap(([capability, names]) =>
    held.includes(capability) ? names.split(/\s+/) : [],
  )

/** Any failure but a refusal counts as admitted: the arguments are all null. */
async function admittedTo(token: string) {
  const client = backend.client(token)
  const procedures = []
  for (const name of namesIn(PROCEDURES)) {
    // The API finds a function by the names of its arguments, so they are read from the catalog.
    // The slice keeps the inputs and leaves out the output columns that follow them in a function
    // that returns a table.
    const [signature] = await backend.database.query<{ inputs: string[] | null }>(
      `select proargnames[1:pronargs] as inputs from pg_proc
       where proname = $1 and pronamespace = 'public'::regnamespace`,
      [name],
    )
    // Inputs p_id and p_priority become { p_id: null, p_priority: null }. A function without named
    // arguments gets an empty object.
    const nulls = Object.fromEntries((signature?.inputs ?? []).map((input) => [input, null]))
    const { error } = await client.rpc(name as never, nulls as never).setHeader('x-store-context', '*')
    // A name that doesn't exist fails with another code and so counts as admitted, which makes the
    // test of the merchant fail on a misspelled entry.
    if (error?.code !== '42501') procedures.push(name)
  }
  const tables = []
  for (const name of namesIn(TABLES)) {
    const { data } = await client
      .from(name as never)
      .select('*')
      .setHeader('x-store-context', '*')
    // A policy filters rows without an error, so only a returned row proves access.
    if (data?.length) tables.push(name)
  }
  return { procedures, tables }
}

// The second caller holds every capability, so it is the missing code alone that keeps the console
// shut.
test('a merchant, and a platform owner who has not given the code, reach nothing of the console', async () => {
  for (const { token } of [
    await openShop(backend, 'Corner'),
    await addOperator(backend, ['all'], { verified: false }),
  ])
    expect(await admittedTo(token)).toEqual({ procedures: [], tables: [] })
})

test.each(['observability', 'operator_admin', 'merchant_admin', 'broadcasts', 'money_movement'])(
  '%s opens its own procedures and tables, and no others',
  async (capability) => {
    // A new operator with a single capability, so that nothing else can explain an opening.
    const { token } = await addOperator(backend, [capability])
    const { procedures, tables } = await admittedTo(token)
    const expected = namesIn(PROCEDURES, ['any', capability])
    // Both lists are compared at once, so a failure shows them together. For operator_admin,
    // merchant_admin and money_movement the expected tables are an empty list.
    expect({ procedures, tables }).toEqual({ procedures: expected, tables: namesIn(TABLES, [capability]) })
  },
)
