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
    agency_taxonomy_seed_from_platform b2b_request_conversion create_owner_store create_pos_sale
    custom_field_definition_set ensure_order_thread ensure_store_currency pay_invoice_as_sale process_recurring_expenses
    seed_cms_categories_for_store submit_agency_application submit_contact_message submit_order_review
    upsert_agency_onboarding_workflow`,
  'the state of the record that it moves on': `b2b_accept_quote b2b_void_invoice convert_inquiry_to_thread
    process_exchange process_return provision_merchant_from_application submit_merchant_listing`,
  'it replaces what was there': `b2b_set_credit_limit save_onboarding_template save_pricing_rule set_operating_hours`,
  'nothing: a second line in a log does no harm, and a key that nobody has seen can be revoked': `log_audit_event
    log_system_error mint_operator_key`,
}

test('a procedure that creates a record takes its id, so that a call whose response was lost can be repeated', async () => {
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
  const listed = Object.values(ONCE).flatMap((names) => names.split(/\s+/))
  expect(creating.map(({ name }) => name)).toEqual(listed.sort())
})
