/*
 * Fills the operator's waiting lists. Two wholesale requests are filed in every deployment; the
 * seller applications and the listing review follow only in marketplace mode. Everything runs on
 * one transaction, which the helpers receive as their argument, so a failure in the last of them
 * also takes back the requests filed first.
 */
import type { Queries } from '../../server/database/database.ts'
import type { Demo } from '../demo-context.ts'
import { openStore } from '../stores.ts'

export const after = ['storefront']

/**
 * The keys here are those under which the applicants' answers are stored, so renaming one means
 * renaming it in fileApplications too.
 */
const FIELDS = [
  { key: 'tax_id', label: 'Tax ID number', type: 'text', required: true, help: 'Your KRA PIN' },
  {
    key: 'legal_form',
    label: 'Legal form',
    type: 'select',
    required: true,
    options: ['Sole trader', 'Limited company', 'Partnership'],
  },
  { key: 'own_goods', label: 'We make what we sell', type: 'checkbox', required: false },
]

/**
 * Each legal form has to be one of the options offered by the field above.
 */
const APPLICANTS = [
  ['Tabaka Soapstone', 'Kerubo Nyaboke', 'kerubo@tabakasoapstone.test', 'P051234567K', 'Partnership', true],
  ['Lamu Book Corner', 'Salim Bakari', 'salim@lamubooks.test', 'A009876543B', 'Sole trader', false],
] as const

const REASONS = ['Prohibited product category', 'Pictures missing or unclear', 'Misleading description']

/**
 * The template comes first, because each application refers to it and copies its fields.
 */
async function fileApplications(inside: Queries) {
  const [template] = await inside.query<{ id: string }>(
    `insert into merchant_onboarding_templates (name, description, fields, is_default, listing_required)
     values ('Standard seller application', 'For shops and makers in Kenya.', $1::text::jsonb, true, true) returning id`,
    [JSON.stringify(FIELDS)],
  )
  // The position sets the age of an application: at + 1 times 29 hours makes the first 29 hours
  // old and the second 58.
  for (const [at, [business, name, email, tax_id, legal_form, own_goods]] of APPLICANTS.entries()) {
    // Creates the applicant's user and the application together, with the user's id passed on
    // through returning. The snapshot is a copy of the template's fields, so the application keeps
    // the form it was filed with if the template is edited later.
    await inside.query(
      `with applicant as (insert into users (name, email) values ($2, $3) returning id)
       insert into merchant_applications (business_name, applicant_name, applicant_email, applicant_user_id,
         template_id, template_snapshot, field_values, created_at)
       select $1, $2, $3, a.id, t.id, t.fields, $5::text::jsonb, now() - $6::integer * interval '29 hours'
       from applicant a, merchant_onboarding_templates t where t.id = $4`,
      [business, name, email, template?.id, JSON.stringify({ tax_id, legal_form, own_goods }), at + 1],
    )
  }
  // Ordinality counts from 1, so n - 1 gives the three reasons the sort orders 0, 1 and 2.
  await inside.query(
    `insert into marketplace_rejection_reasons (label, sort_order)
     select label, n - 1 from unnest($1::text[]) with ordinality as reasons (label, n)`,
    [REASONS],
  )
}

const NEW_SELLER = {
  name: 'Kitui Sisal Works',
  code: 'KITUI1',
  description: 'Baskets and mats, woven by hand from sisal.',
  email: 'mwende@kituisisal.test',
  phone: '+254 44 555 0128',
  website: 'https://kituisisal.test',
  address: '5 Kalundu Road',
  city: 'Kitui',
  latitude: -1.3667,
  longitude: 38.0106,
}

/** A seller who was admitted under the listing gate, and whose products have no pictures yet. */
async function submitListing(inside: Queries) {
  await inside.query('select app.mute_events()')
  const [owner] = await inside.query<{ id: string }>(
    `insert into users (name, email) values ('Mwende Mutua', $1) returning id`,
    [NEW_SELLER.email],
  )
  if (!owner) throw new Error('The new seller was not stored')
  const store = await openStore(inside, owner.id, NEW_SELLER)
  // The insert in the WITH part runs even though the update never reads from it. Both rows are
  // written in one statement, so the store is not left pending without its gate.
  await inside.query(
    `with gated as (insert into app.listing_gates values ($1, 'operator_approval', 0))
     update stores set marketplace_status = 'pending_approval', listing_status = 'pending', online_store_enabled = true,
       marketplace_joined_at = now(), created_at = now() where id = $1`,
    [store],
  )
  // The later parts cannot read the new products from the table, so they work from the returned
  // ids and names. Joining on the name brings back each SKU and price, which is why the names in
  // the list must differ: Kiondo Market Basket finds KIONDO and 2400. The review is a single row,
  // so combining it with the products gives one listing item for each of the three.
  await inside.query(
    `with goods (name, sku, price) as (values ('Kiondo Market Basket', 'KIONDO', 2400),
         ('Sisal Table Mats, Set of 4', 'MATS4', 1350), ('Lidded Laundry Basket', 'LAUNDRY', 4800)),
       made as (insert into products (store_id, name, is_online_enabled) select $1, name, true from goods
         returning id, name),
       priced as (insert into product_variants (store_id, product_id, sku, price, is_default)
         select $1, id, sku, price, true from made join goods using (name)),
       review as (insert into merchant_listing_reviews (merchant_store_id) values ($1) returning id)
     insert into merchant_listing_items (review_id, product_id) select review.id, made.id from review, made`,
    [store],
  )
}

/** What waits for the operator: two requests for wholesale and, in a marketplace, applications and a listing. */
export default async function fillOperatorQueues({ backend }: Demo): Promise<void> {
  await backend.database.transaction(async (inside) => {
    // Inserts nothing if the store is absent or already sells wholesale. The test "is not true"
    // also lets through a store where the flag is null.
    await inside.query(
      `insert into agency_b2b_conversion_requests (store_id, vendor_type, rationale, requested_at)
       select id, 'manufacturer', 'Three hotels want our soaps by the case, on 30 days.', now() - interval '2 days'
       from stores where store_code = 'MENEN1' and b2b_enabled is not true`,
    )
    await inside.query(
      `insert into b2b_supplier_applications
         (business_name, applicant_name, applicant_email, country, vendor_type, business_details)
       values ('Thika Paper Packaging', 'Peter Waweru', 'peter@thikapaper.test', 'Kenya', 'manufacturer',
         '{"sells": "Paper cups, bags and cartons", "monthly_volume": "About 400 cartons"}')`,
    )
    // Leaving early still commits the two wholesale requests above.
    if (backend.settings.deploymentMode !== 'marketplace') return
    await fileApplications(inside)
    await submitListing(inside)
  })
}
