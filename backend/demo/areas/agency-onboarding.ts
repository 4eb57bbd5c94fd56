/*
 * Adds a look, onboarding texts, standing rules and supplier applications to the demo agency.
 * Nearly every step goes through one helper that completes a select with the agency's row, so the
 * agency's id never has to be fetched. The rules are saved as the agency's defaults before they
 * are applied to its existing stores.
 */
import { STANDING_RULE_TEMPLATES } from '../../../src/services/agencies/standing-rules.ts'
import type { Demo } from '../demo-context.ts'
import { DEMO_AGENCY } from '../known.ts'

export const after = ['agencies']

const TEAL = '#f0fdfa #ccfbf1 #99f6e4 #5eead4 #2dd4bf #0d9488 #0f766e #115e59 #134e4a #042f2e'.split(' ')
/**
 * The ten colours become the steps 50, 100, 200 up to 900: index 0 gives 0, which falls through to
 * 50, and index 9 gives 900.
 */
const LOOK = {
  palette: Object.fromEntries(TEAL.map((colour, at) => [at * 100 || 50, colour])),
  density: { radius: 10 },
}

/** The demo agency's look, rules and welcome emails, and two wholesale applicants, one of them declined. */
export default async function equipAgency({ backend }: Demo): Promise<void> {
  // The given SQL must end where a from clause can follow. In it id means the agency's id, and
  // further values begin at $2 because $1 is the slug.
  const ofAgency = (sql: string, ...values: unknown[]) =>
    backend.database.query(`${sql} from agencies where slug = $1`, [DEMO_AGENCY.slug, ...values])

  await ofAgency(
    `insert into agency_appearance_versions (agency_id, version, state, overrides, notes)
     select id, 1, 'live', $2::text::jsonb, 'Deep teal, with slightly softer corners.'`,
    JSON.stringify(LOOK),
  )
  await ofAgency('select app.add_starter_onboarding(id)')
  // Takes the second and third templates only.
  for (const { key, label, blurb } of STANDING_RULE_TEMPLATES.slice(1, 3))
    await ofAgency('select agency_workflow_default_save(id, $2, $3, $4)', label, key, blurb)
  // The count calls the function once for each of the agency's stores and folds the results into
  // one row. Inside the brackets id is the store's, not the agency's.
  await ofAgency(
    'select (select count(app.equip_client_rules(agency_id, id)) from stores where agency_id = agencies.id)',
  )

  const apply = `insert into b2b_supplier_applications
      (id, agency_id, business_name, applicant_name, applicant_email, country, vendor_type, status)
    select $2, id, $3, $4, $5, 'Kenya', 'distributor', 'agency_review'`
  // Made beforehand because the rejection below needs to name this application.
  const declined = crypto.randomUUID()
  await ofAgency(apply, declined, 'Coastline Imports', 'Salim Juma', 'salim@coastline.test')
  await ofAgency(apply, crypto.randomUUID(), 'Rift Valley Growers', 'Grace Chebet', 'grace@riftgrowers.test')
  await backend.database.query('select agency_reject_supplier_application($1, $2)', [
    declined,
    'The business is not registered yet. Please apply again once it is.',
  ])
}
