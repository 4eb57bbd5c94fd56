/*
 * Keeps two lists of code that creates records without being given their id, each entry filed
 * under the reason why a repeated call does no harm. One test finds such procedures by searching
 * their source in the database, the other finds such inserts by searching the TypeScript of the
 * functions and the server. Each compares its finds with its list in both directions, so a new
 * insert without an id fails until it takes one or is listed, and an entry that no longer applies
 * has to go.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/** Procedures that create rows without taking their id, by what keeps a repeated call from creating them again. */
const ONCE = {
  'another key, or a look before the insert': `add_to_wishlist agency_category_template_upsert
    agency_request_b2b_conversion agency_spec_template_upsert agency_subcategory_template_upsert
    agency_taxonomy_seed_from_platform b2b_request_conversion create_owner_store
    custom_field_definition_set ensure_order_thread ensure_store_currency pay_invoice_as_sale process_recurring_expenses
    seed_cms_categories_for_store submit_agency_application submit_contact_message submit_order_review
    upsert_agency_onboarding_workflow`,
  'the state of the record that it moves on': `b2b_accept_quote b2b_void_invoice convert_inquiry_to_thread
    provision_merchant_from_application submit_merchant_listing`,
  'it replaces what was there': `b2b_set_credit_limit save_onboarding_template save_pricing_rule set_operating_hours`,
  'nothing: a second line in a log does no harm, and a key that nobody has seen can be revoked': `log_audit_event
    log_system_error mint_operator_key`,
}

test('a procedure that creates a record takes its id, so that a call whose response was lost can be repeated', async () => {
  // The pattern reads the table and the column list of each insert in a procedure's source. It
  // keeps tables whose `id` is a uuid, and inserts whose columns lack the whole word `id`;
  // `store_id` does not count, since an underscore is part of a word. Only procedures that
  // signed-in users may execute are looked at, and those with an idempotency key or a note id as a
  // parameter are left out. The `coalesce` keeps procedures without named parameters, for which
  // the overlap test gives null.
  const creating = await backend.database.query<{ name: string }>(
    `select distinct p.proname as name
     from pg_proc p
     cross join regexp_matches(p.prosrc, 'insert into (?:public\\.)?(\\w+)(?: as \\w+)? \\(([^)]*)\\)', 'g') inserted
     join pg_attribute a on a.attrelid = to_regclass('public.' || inserted[1]) and a.attname = 'id'
       and a.atttypid = 'uuid'::regtype
     where p.pronamespace = 'public'::regnamespace and has_function_privilege('authenticated', p.oid, 'execute')
       and inserted[2] !~ '\\mid\\M' and not coalesce(p.proargnames && '{p_idempotency_key,p_note_id}', false)
     order by name`,
  )
  // The names in a list are parted by any white space, line breaks included. Both sides are sorted
  // because `toEqual` also compares the order.
  const listed = Object.values(ONCE).flatMap((names) => names.split(/\s+/))
  expect(creating.map(({ name }) => name)).toEqual(listed.sort())
})

/** The same for what edge functions, routes and jobs insert themselves. */
const ONCE_ON_THE_SERVER = {
  'another key, or a look before the insert': `ads_autonomous_config agency_clients agency_domains agency_members
    b2b_supplier_invites channel_item_status cms_lookbooks cms_posts custom_field_definitions customer_message_activity
    data_export_jobs integration_settings marketplace_promotion_optins merchant_ingestion_sources sales_channels
    transactional_notification_logs users`,
  'the record that it belongs to': `ads_experiment_variants marketplace_disputes sourcing_escrows support_tickets`,
  'nothing: it logs each attempt': `audit_log automation_workflow_runs credit_score_calculations merchant_ingestion_logs
    payment_transaction_logs super_admin_audit webhook_events`,
  'nothing: no form asks for it': 'automation_workflows',
}

test('so does a request that creates a record without a procedure', async () => {
  const ids = await backend.database.query<{ name: string }>(
    `select table_name as name from information_schema.columns
     where table_schema = 'public' and column_name = 'id' and data_type = 'uuid'`,
  )
  // These paths are relative to the working directory, so the test has to run from the root of the
  // repository. The lookbehind leaves out test files, whose inserts only arrange data.
  const creating = ['backend/functions', 'backend/server'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((file) => /(?<!\.test)\.ts$/.test(file))
      .flatMap((file) => [
        ...readFileSync(join(folder, file), 'utf8').matchAll(/insert into (\w+)(?: as \w+)?\s*\(([^)]*)\)/g),
      ])
      .flatMap(([, table = '', columns = '']) => (/\bid\b/.test(columns) ? [] : [table])),
  )
  const listed = Object.values(ONCE_ON_THE_SERVER).flatMap((names) => names.split(/\s+/))
  // Dropping names that are not public tables with a uuid `id` also drops text that merely looks
  // like an insert. The set around `creating` makes one entry of a table that several files fill.
  const knownNames = new Set(ids.map(({ name }) => name))
  expect([...new Set(creating)].filter((table) => knownNames.has(table)).sort()).toEqual(listed.sort())
})
