/*
 * Measures the agency console against an agency with thousands of clients. It opens an agency and
 * one client shop, whose ids the bulk SQL then needs, and times the console's requests with the
 * token of the agency's owner. A sweep over the stores, run straight on the database, is timed
 * last, and its line follows the others in the result.
 */
import { openAgency, openClientShop } from '../../backend/testing/agencies.ts'
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'

/** The requests of the agency console, with 5,000 clients, one of which has 50,000 orders. */
export async function benchAgencies(): Promise<string[]> {
  const { backend } = await openLargeStore()
  try {
    const agency = await openAgency(backend)
    const shop = await openClientShop(backend, agency)
    // The replica role keeps ordinary triggers and foreign key checks from running for these bulk
    // rows, so the script itself must insert rows that fit together. The reset at the end gives
    // later queries on this session the normal checks again, and analyze gives the planner figures
    // for the new sizes. The rules are four for each store, so the 5,000 new stores alone get
    // 20,000.
    await backend.database.script(`
      set session_replication_role = replica;
      insert into agency_clients (agency_id, name) select '${agency.id}', 'Client ' || n from generate_series(1, 5000) n;
      insert into online_orders (store_id, order_number, total_amount, payment_status)
      select '${shop.id}', 'B' || n, n % 90, 'paid' from generate_series(1, 50000) n;
      insert into stores (store_name, store_code, agency_id)
      select 'Client ' || n, 'B' || n, '${agency.id}' from generate_series(1, 5000) n;
      insert into categories (store_id, name)
      select s.id, c.name from stores s, app.platform_categories c where s.agency_id = '${agency.id}' on conflict do nothing;
      insert into app.onboarding_moments select id, 'store_created' from stores on conflict do nothing;
      insert into automation_workflows (store_id, name, template_key)
      select id, 'Rule ' || n, 'tag_top_sellers' from stores, generate_series(1, 4) n;
      reset session_replication_role;
      analyze`)
    const client = backend.client(agency.owner.token)
    // Finds the client record of the shop that has the orders. The 5,000 clients inserted above
    // name no store, so they cannot match, and single with throwOnError stops the run unless
    // exactly one row is found.
    const { data: trading } = await client
      .from('agency_clients')
      .select('id')
      .eq('store_id', shop.id)
      .single()
      .throwOnError()
    const lines = await timeEach({
      'The counts': client.rpc('agency_client_counts', { p_agency_id: agency.id }),
      'The merchants': client.from('agency_clients').select('*').eq('agency_id', agency.id),
      'A merchant': client.rpc('agency_client_detail', { p_agency_id: agency.id, p_client_id: trading.id }),
      'The standard categories': client.rpc('agency_taxonomy_seed_from_platform', { p_agency_id: agency.id }),
      'The catalogue': client.rpc('agency_taxonomy_get', { p_agency_id: agency.id }),
      'The running rules': client.rpc('agency_merchant_workflows', { p_agency_id: agency.id }),
    })
    // This has no caller's token: it goes to the database directly, not through the owner's client
    // as the requests above do.
    const sweep = () => backend.database.query('select app.notice_onboarding_moments()')
    return [...lines, ...(await timeEach({ 'The sweep for onboarding moments': sweep }))]
  } finally {
    await backend.close()
  }
}
