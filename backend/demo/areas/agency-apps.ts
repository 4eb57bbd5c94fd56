/*
 * Looks up the demo agency by its slug and gives it a product catalogue, a customer field, a
 * remote app and a Connect client. The app's signing secret is stored first, since the app's row
 * needs the id under which it is kept. All the other writes share one transaction and go through a
 * small helper that supplies the agency's id.
 */
import { storeSecret } from '../../server/vault.ts'
import type { Demo } from '../demo-context.ts'
import { DEMO_AGENCY } from '../known.ts'

/**
 * The agency looked up below is inserted by that area; without it there would be no id to attach
 * anything to.
 */
export const after = ['agencies']

const FIELD = {
  entity_type: 'customers',
  field_name: 'account_manager',
  field_label: 'Account manager',
  field_type: 'text',
  field_options: [],
  is_required: false,
  is_public: false,
}

const SPECIFICATION = [
  { field_name: 'stems', field_label: 'Stems', field_type: 'number', is_required: true },
  { field_name: 'vase_life', field_label: 'Vase life', field_type: 'text', is_required: false },
]

/** The demo agency's catalogue, a field for its clients, an app that nobody has installed, and a Connect client. */
export default async function equipAgency({ backend }: Demo): Promise<void> {
  const [agency] = await backend.database.query<{ id: string }>('select id from agencies where slug = $1', [
    DEMO_AGENCY.slug,
  ])
  // Made here rather than by the database, because it is part of the secret's name as well as the
  // key of the app's row.
  const appId = crypto.randomUUID()
  const signingSecret = await storeSecret(backend, `agency_app_signing_${appId}`, crypto.randomUUID())
  await backend.database.transaction(async (inside) => {
    // Puts the agency's id in front of the values, so it is $1 in every statement and a
    // statement's own values begin at $2.
    const query = (text: string, ...values: unknown[]) => inside.query(text, [agency?.id, ...values])
    await query('select agency_taxonomy_seed_from_platform($1)')
    await query(
      `select agency_category_template_upsert($1, p_name => 'Bouquets', p_description => 'Cut flowers, tied to order')`,
    )
    // Needs the Bouquets category from the step before. Weddings stands ahead of Bridal in the
    // list because Bridal names it as its parent.
    await query(
      `select agency_subcategory_template_upsert($1, p_category_name => 'Bouquets', p_name => name, p_parent_name => parent)
       from (values ('Weddings', null), ('Bridal', 'Weddings'), ('Sympathy', null)) starter (name, parent)`,
    )
    await query(
      `select agency_spec_template_upsert($1, 'Bouquets', 'Bouquet Spec', p_fields => $2::text::jsonb)`,
      JSON.stringify(SPECIFICATION),
    )
    await query('select app.provision_agency_field($1, $2::text::jsonb)', JSON.stringify(FIELD))
    await query(
      `insert into agency_extensions (agency_id, id, name, kind, tier, execution, endpoint_url, endpoint_secret_vault_id)
       values ($1, $2, 'Tandem CRM', 'automation', 'function', 'remote', 'https://crm.tandem.test/events', $3)`,
      appId,
      signingSecret,
    )
    await query(
      `select agency_connect_client_create($1, 'Order Sync', '{https://sync.tandem.test/callback}',
         '{orders:read,customers:read}', 'Copies orders into the Tandem back office.')`,
    )
  })
}
