/*
 * Builds an agency and everything around it in a single transaction, so a failure at any step
 * leaves nothing behind. The agency's id runs through all of it: the domain, the membership, the
 * invitation, the client's store and the agency's ticket hang on it. The store has to be opened
 * before it can be set up and before its owner can write a ticket from it. The closing application
 * stands alone and refers to none of these rows.
 */
import { includedHost } from '../../server/agencies/hosts.ts'
import { createAgencyTicket } from '../../server/support/agency-tickets.ts'
import { createTicket } from '../../server/support/tickets.ts'
import type { Demo } from '../demo-context.ts'
import { AGENCY_CLIENT_STORE, DEMO_AGENCY, DEMO_PEOPLE } from '../known.ts'

const BRAND = { brand_name: DEMO_AGENCY.brand, support_email: 'help@tandem.test', key_prefix: 'tandem' }

/** A live agency with its owner, one client store and one invited merchant; and an application to review. */
export default async function openAgency({ backend, people }: Demo): Promise<void> {
  await backend.database.transaction(async (inside) => {
    // The parts of one WITH statement cannot see each other's new rows, so the id is made here and
    // passed to all three inserts.
    const agencyId = crypto.randomUUID()
    await inside.query(
      `with agency as (insert into agencies (id, name, slug, status, brand, created_at)
         values ($1, $2, $3, 'active', $4::text::jsonb, now() - interval '40 days')),
       address as (insert into agency_domains (agency_id, host, kind, status) values ($1, $5, 'subdomain', 'active'))
       insert into agency_members (agency_id, user_id, role) values ($1, $6, 'owner')`,
      [
        agencyId,
        DEMO_AGENCY.name,
        DEMO_AGENCY.slug,
        JSON.stringify(BRAND),
        includedHost(backend.settings, DEMO_AGENCY.slug),
        people.agency,
      ],
    )
    // The new row's id goes into the invitation below, which ties the invited email to this
    // client.
    const [invited] = await inside.query<{ id: string }>(
      `insert into agency_clients (agency_id, name, contact_email)
       values ($1, 'Lamu Leatherworks', 'hello@lamuleather.test') returning id`,
      [agencyId],
    )
    await inside.query(`select app.invite_to_agency($1, 'hello@lamuleather.test', 'client', null, $2)`, [
      agencyId,
      invited?.id,
    ])

    // Names the client as the signed-in user for the statements that follow. The last argument,
    // true, limits the setting to this transaction, so it does not linger on the connection.
    await inside.query("select set_config('request.jwt.claims', $1, true)", [
      JSON.stringify({ sub: people.client }),
    ])
    // The function answers with JSON, from which only the store's id is taken. Passing p_agency_id
    // is what places the store under the agency.
    const [store] = await inside.query<{ id: string }>(
      `select create_owner_store($1, $2, $3, '["all"]', $4, $5, p_country => 'Kenya', p_currency => 'KES',
         p_agency_id => $6) ->> 'id' as id`,
      [
        people.client,
        DEMO_PEOPLE.client.name,
        DEMO_PEOPLE.client.email,
        AGENCY_CLIENT_STORE.name,
        AGENCY_CLIENT_STORE.code,
        agencyId,
      ],
    )
    // Throwing here rolls back the agency as well, rather than leaving it without its client
    // store.
    if (!store) throw new Error(`${AGENCY_CLIENT_STORE.name} was not opened`)
    await inside.query(
      `update stores set timezone = 'Africa/Nairobi', online_store_enabled = false where id = $1`,
      [store.id],
    )
    await inside.query(`select app.provision_store($1, 'retail')`, [store.id])

    await createTicket(
      inside,
      { storeId: store.id, userId: people.client },
      {
        subject: 'Importing our price list',
        message: 'Our bouquets are in a spreadsheet. Can we import them?',
      },
    )
    // This ticket comes from the agency's owner and carries the agency's id, unlike the one above,
    // which a merchant files for a store.
    await createAgencyTicket(
      inside,
      { agencyId, userId: people.agency },
      { subject: 'Serving under our own domain', message: 'What do we need to move to app.tandem.test?' },
    )
    await inside.query(
      `insert into agency_applications (applicant_name, applicant_email, business_name, country, business_details)
       values ('Imani Odhiambo', 'imani@lakeside.test', 'Lakeside Digital Ltd.', 'Kenya',
         '{"clients": "Cafés and grocers around Kisumu", "client_count": "5 – 20 clients"}')`,
    )
  })
}
