import type { Queries } from '../../server/database/database.ts'
import type { Demo } from '../demo-context.ts'

export const after = ['storefront']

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

const APPLICANTS = [
  ['Tabaka Soapstone', 'Kerubo Nyaboke', 'kerubo@tabakasoapstone.test', 'P051234567K', 'Partnership', true],
  ['Lamu Book Corner', 'Salim Bakari', 'salim@lamubooks.test', 'A009876543B', 'Sole trader', false],
] as const

const REASONS = ['Prohibited product category', 'Pictures missing or unclear', 'Misleading description']

async function fileApplications(inside: Queries) {
  const [template] = await inside.query<{ id: string }>(
    `insert into merchant_onboarding_templates (name, description, fields, is_default, listing_required)
     values ('Standard seller application', 'For shops and makers in Kenya.', $1::text::jsonb, true, true) returning id`,
    [JSON.stringify(FIELDS)],
  )
  for (const [at, [business, name, email, tax_id, legal_form, own_goods]] of APPLICANTS.entries()) {
    await inside.query(
      `with applicant as (insert into users (name, email) values ($2, $3) returning id)
       insert into merchant_applications (business_name, applicant_name, applicant_email, applicant_user_id,
         template_id, template_snapshot, field_values, created_at)
       select $1, $2, $3, a.id, t.id, t.fields, $5::text::jsonb, now() - $6::integer * interval '29 hours'
       from applicant a, merchant_onboarding_templates t where t.id = $4`,
      [business, name, email, template?.id, JSON.stringify({ tax_id, legal_form, own_goods }), at + 1],
    )
  }
  await inside.query(
    `insert into marketplace_rejection_reasons (label, sort_order)
     select label, n - 1 from unnest($1::text[]) with ordinality as reasons (label, n)`,
    [REASONS],
  )
}

/** What waits for the operator: a request for wholesale and, in a marketplace, two applications to sell. */
export default async function fillOperatorQueues({ backend }: Demo): Promise<void> {
  await backend.database.transaction(async (inside) => {
    await inside.query(
      `insert into agency_b2b_conversion_requests (store_id, vendor_type, rationale, requested_at)
       select id, 'manufacturer', 'Three hotels want our soaps by the case, on 30 days.', now() - interval '2 days'
       from stores where store_code = 'MENEN1' and b2b_enabled is not true`,
    )
    if (backend.settings.deploymentMode === 'marketplace') await fileApplications(inside)
  })
}
