/*
 * Tests who gets through to which parts of an agency, by making every listed call as a given
 * person and comparing the full list of calls that let them in. The names are grouped by section,
 * and the expected list is built from the sections a person should hold. Calls are tried as reads,
 * then writes, then tables, so expectations have to be joined in that order. The tests share one
 * backend, one agency and one client shop. The test that suspends the agency comes last, since
 * nothing lifts the suspension again.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addAgencyMember, openAgency, openClientShop, type TestAgency } from '../../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { postAs } from '../../testing/post-as.ts'

/** By the section that opens them. "name:action" is an edge function. */
const READS = {
  integrations: `list_agency_extensions list_agency_integrations agency_api_client_get list_agency_custom_fields
    agency_connect_clients_list`,
  merchants:
    'agency_taxonomy_get agency_client_counts agency_client_detail broadcast_list agency_merchant_workflows',
  branding: 'agency_appearance_get',
  team: 'list_agency_members',
  support: 'manage-support-tickets:list_agency manage-support-tickets:create_agency',
}
const WRITES = {
  integrations: `agency_extension_upsert write_agency_integration_secret agency_integration_config_set
    agency_integration_config_delete agency_connect_client_create agency_connect_client_set_active
    agency_connect_client_rotate_secret agency-manage:set_api_client agency-manage:provision_custom_field
    agency-manage:withdraw_custom_field`,
  merchants: `agency_request_b2b_conversion broadcast_save agency-manage:upsert_client
    agency_taxonomy_seed_from_platform agency_category_template_upsert agency_subcategory_template_upsert
    agency_spec_template_upsert agency_workflow_default_save upsert_agency_onboarding_workflow
    delete_agency_onboarding_workflow upsert_agency_onboarding_step delete_agency_onboarding_step
    reorder_agency_onboarding_steps agency_set_applicant_notification_mode`,
  team: 'agency_member_set agency_member_capabilities_set agency_member_remove agency-manage:invite',
  branding:
    'agency-manage:update_agency agency-domains:add agency_appearance_approve agency_appearance_revert',
}
/**
 * These are read directly and count as admitted only when a row of the agency comes back, so the
 * agency needs a row in both.
 */
const TABLES = { merchants: 'agency_clients', branding: 'agency_domains' }

let backend: TestBackend
let agency: TestAgency
let shop: Awaited<ReturnType<typeof openClientShop>>

beforeAll(async () => {
  backend = await openTestBackend()
  agency = await openAgency(backend)
  shop = await openClientShop(backend, agency)
})
afterAll(() => backend.close())

const ALL = ['merchants', 'integrations', 'branding', 'team', 'support']

/**
 * The order follows the group and not `held`, and a section that the group lacks adds nothing. For
 * READS with merchants and support held, the result is the five merchant names, then the two
 * support ones. The split takes any whitespace because the lists run over several lines.
 */
const namesIn = (groups: Record<string, string>, held = ALL) =>
  Object.entries(groups).flatMap(([section, names]) => (held.includes(section) ? names.split(/\s+/) : []))

/** Any failure but a refusal counts as admitted: the call names the agency and little else. */
async function isAdmitted(token: string, call: string): Promise<boolean> {
  const [name, action] = call.split(':')
  if (action) {
    const body = { action, agency_id: agency.id, kind: 'member', role: 'member' }
    return (await postAs(backend, token, `functions/v1/${name}`, body)).status !== 403
  }
  // A database function is called by its argument names, so they are looked up first. The slice to
  // `pronargs` leaves out the names of result columns that follow the inputs.
  const [signature] = await backend.database.query<{ inputs: string[] }>(
    `select proargnames[1:pronargs] as inputs from pg_proc where proname = $1 and pronamespace = 'public'::regnamespace`,
    [name],
  )
  // Only the agency and the store get real values; every other argument is sent as null.
  const knownArguments: Record<string, string> = { p_agency_id: agency.id, p_store_id: shop.id }
  const body = Object.fromEntries(
    (signature?.inputs ?? []).map((input) => [input, knownArguments[input] ?? null]),
  )
  // 42501 is the Postgres code for insufficient privilege. An error over a null argument has
  // another code and so counts as admitted.
  return (await postAs(backend, token, `rest/v1/rpc/${name}`, body)).body?.code !== '42501'
}

async function admittedTo(token: string) {
  const admitted = []
  for (const call of [...namesIn(READS), ...namesIn(WRITES)])
    if (await isAdmitted(token, call)) admitted.push(call)
  for (const table of namesIn(TABLES)) {
    const { data } = await backend
      .client(token)
      .from(table as 'agency_clients')
      .select('agency_id')
      .eq('agency_id', agency.id)
    // Row-level security hides rows without raising an error, so an empty answer means the table
    // is closed to this person.
    if (data?.length) admitted.push(table)
  }
  return admitted
}

test.each([
  ['an owner', 'owner', {}, ALL, ALL],
  ['an owner without the sign-in code', 'owner', { verified: false }, [], []],
  ['an admin narrowed to branding', 'admin', { sections: ['branding'] }, ['branding'], ['branding']],
  ['a member', 'member', {}, ['merchants', 'support'], []],
  ['a member given the team', 'member', { sections: ['team'] }, ['team'], []],
] satisfies [string, 'owner' | 'admin' | 'member', object, string[], string[]][])(
  '%s reaches exactly their sections',
  async (_, role, options, reads, writes) => {
    // Each case adds a new member to the shared agency, so no case inherits the sections of
    // another.
    const { token } = await addAgencyMember(backend, agency, role, options)
    expect(await admittedTo(token)).toEqual([
      ...namesIn(READS, reads),
      ...namesIn(WRITES, writes),
      ...namesIn(TABLES, reads),
    ])
  },
)

test('another agency reaches only its own support desk, and a client nothing', async () => {
  const rival = await openAgency(backend)
  expect(await admittedTo(rival.owner.token)).toEqual(namesIn(READS, ['support']))
  expect(await admittedTo(shop.token)).toEqual([])
  const seenBy = async (token: string, columns = 'id, name, slug') =>
    (await backend.client(token).from('agencies').select(columns).throwOnError()).data
  expect(await seenBy(rival.owner.token)).toMatchObject([{ id: rival.id, slug: rival.slug }])
  expect(await seenBy(shop.token)).toEqual([{ id: agency.id, name: 'Studio', slug: null }])
  // The inner join drops an agency whose member rows the caller cannot see. The client reads the
  // agency itself but gets nothing here, while the owner still gets a row.
  expect(await seenBy(shop.token, 'id, agency_members!inner(status)')).toEqual([])
  expect(await seenBy(agency.owner.token, 'id, agency_members!inner(status)')).toMatchObject([
    { id: agency.id },
  ])
})

test('a suspended agency still reads, but changes nothing', async () => {
  await backend.database.query(`update agencies set status = 'suspended' where id = $1`, [agency.id])
  expect(await admittedTo(agency.owner.token)).toEqual([...namesIn(READS), ...namesIn(TABLES)])
})
