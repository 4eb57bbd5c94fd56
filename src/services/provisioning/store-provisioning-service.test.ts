/*
 * Tests store set-up against a test backend, from the client's service, from the backend's own
 * functions and through an operator's createStore. The main check compares everything two stores
 * hold, one set up each way, so a default changed on one side only shows up as a difference. Other
 * tests cover repair, names that other code relies on, and failures made by replacing fetch. The
 * backend is shared, so each test opens shops of its own.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { readSecret } from '../../../backend/server/vault.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop, sessionToken } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let service: typeof import('./store-provisioning-service.ts')
let families: typeof import('@/services/taxonomy/specification-families')

beforeAll(async () => {
  backend = await openTestApp()
  // Both modules are loaded after the test backend is open; the variables above take only their
  // types from the import expressions.
  service = await import('./store-provisioning-service.ts')
  families = await import('@/services/taxonomy/specification-families')
})
afterAll(() => backend.close())
// Set-up logs its failures, and some tests cause them on purpose, so the console is silenced
// before each test.
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

const OPTIONS = { businessType: 'retail', includeOptionalCategories: true }

/** What a store holds, without what differs from store to store. */
async function contents(store: Shop) {
  // Sorting by the first two columns gives two stores the same order of rows, whatever order they
  // were inserted in. Without it, equal contents could compare as different.
  const rows = (columns: string, table: string) =>
    backend.database.query(
      `select ${columns} from ${table} t where t.store_id = $1 order by 1, 2 nulls first`,
      [store.id],
    )
  // Ids that are generated per store are left out, and a template's fields are counted instead of
  // listed. Add a column here only if its value is the same in every new store.
  return {
    roles: await rows(
      'name, label, hierarchy_level, can_manage_subordinates, description, permissions',
      'roles',
    ),
    types: await rows('id, name, category, normal_balance, description', 'account_types'),
    accounts: await rows(
      'account_code, account_name, account_type_id, description, is_active, is_system_account, balance, opening_balance',
      'chart_of_accounts',
    ),
    payment: await rows(
      'cash, mpesa_integration_mode, default_payment_method, maximum_amount',
      'payment_settings',
    ),
    tax: await rows(
      'default_tax_rate, tax_rounding_method, auto_calculate_tax, default_country',
      'tax_settings',
    ),
    expenses: await rows('name, budget, spent', 'expense_categories'),
    categories: await rows('name, active, description', 'categories'),
    templates: await rows(
      'name, description, is_system_template, (select count(*) from specification_fields f where f.template_id = t.id) as fields',
      'specification_templates',
    ),
    collections: await rows('name, slug, collection_type, rules', 'product_collections'),
  }
}

describe('a new store', () => {
  test('is the same whether the backend or the client sets it up, and a second run adds nothing', async () => {
    // This store is set up by one backend call, the other below by the client's service; both use
    // retail and no country of their own.
    const registered = await openShop(backend, 'Registered')
    const client = backend.client(registered.token)
    const { error } = await client.rpc('provision_store_defaults', {
      p_store_id: registered.id,
      p_owner_id: registered.ownerId,
      p_business_type: 'retail',
      p_country: null,
    })
    expect(error).toBeNull()

    const created = await openShop(backend, 'Created')
    // The service uses the app's shared client, so the test must first act as the owner of the
    // store it sets up.
    actAs(backend, created.token)
    const first = await service.setupStoreAccountingWithRetry(created.id, OPTIONS)
    // These are the exact numbers of the standard set, so adding a default role, account or
    // category means changing them here. The 76 product categories get one template each, hence
    // the same number twice.
    expect(first).toEqual({
      rolesCreated: 7,
      accountsCreated: 43,
      categoriesCreated: 17,
      productCategoriesCreated: 76,
      templatesCreated: 76,
      errors: [],
      success: true,
      attemptsUsed: 1,
    })
    const complete = await contents(created)
    expect(complete).toEqual(await contents(registered))
    expect(complete.accounts).toContainEqual(
      expect.objectContaining({ account_code: '5201', account_name: 'Bad Debt Expense', is_active: true }),
    )

    // The plain function is enough here, as no retry is expected. Everything exists by now, so it
    // must succeed while creating nothing.
    const second = await service.setupStoreAccounting(created.id, OPTIONS)
    expect(second).toMatchObject({ categoriesCreated: 0, templatesCreated: 0, success: true })
    await client.rpc('provision_store_defaults', { p_store_id: registered.id })
    // Both stores are compared with the contents read before the second run, which also catches
    // rows that were changed and not just added.
    expect(await contents(created)).toEqual(complete)
    expect(await contents(registered)).toEqual(complete)
  })

  test('has templates and expense categories that the rest of the program finds by their names', async () => {
    // The query isn't limited to one store, so it covers the templates of every shop opened so
    // far.
    const templates = await backend.database.query<{ category: string; template: string }>(
      `select c.name as category, t.name as template from specification_templates t join categories c on c.id = t.category_id`,
    )
    // Without this check an empty result would skip the loop and let the test pass unproven.
    expect(templates.length).toBeGreaterThan(0)
    for (const { category, template } of templates)
      expect(template).toBe(families.starterSpecTemplateName(category))
    // Each standard expense category must carry the account that the lookup by words finds for its
    // name. The query returns the ones that don't, so an empty list is the pass.
    const misfiled = await backend.database.query(
      'select category_name from app.standard_expense_categories where account_code <> app.account_for_words(category_name)',
    )
    expect(misfiled).toEqual([])
  })

  test('is repaired by whoever opens it first, and what was there stays as it is', async () => {
    const shop = await openShop(backend, 'Half')
    // The cashier role is put in by hand with a single permission, to show later that the repair
    // doesn't overwrite it.
    await backend.database.query(
      `insert into roles (store_id, name, permissions) values ($1, 'cashier', '["create_sales"]')`,
      [shop.id],
    )
    const cashier = backend.client(await addEmployee(backend, shop, 'cashier'))
    // A cashier may not call the full set-up: 42501 is PostgreSQL's code for insufficient
    // privilege. The repair call below is open to the same person.
    const refused = await cashier.rpc('provision_store_defaults', { p_store_id: shop.id })
    expect(refused.error?.code).toBe('42501')
    expect((await cashier.rpc('repair_store_provisioning', { p_store_id: shop.id })).error).toBeNull()
    const [store] = await backend.database.query(
      `select setup_complete, (select count(*) from roles r where r.store_id = s.id) as roles,
         (select permissions from roles r where r.store_id = s.id and r.name = 'cashier') as cashier
       from stores s where id = $1`,
      [shop.id],
    )
    // The seven roles are the cashier that was there and six that the repair added. The cashier
    // still has only its one permission.
    expect(store).toEqual({ setup_complete: true, roles: 7, cashier: ['create_sales'] })
  })
})

test('an operator opens a whole store for someone else, and its secret stays in the vault', async () => {
  const owner = await openShop(backend, 'Merchant')
  const [operator] = await backend.database.query<{ id: string }>(
    `insert into users (email, is_super_admin) values ('operator@example.test', true) returning id`,
  )
  // The operator's token must carry the id of a session listed in app.operator_sessions, so the
  // same value goes into the table and the token.
  const session = randomUUID()
  await backend.database.query('insert into app.operator_sessions (session_id, user_id) values ($1, $2)', [
    session,
    operator?.id,
  ])
  actAs(backend, await sessionToken(backend, operator?.id ?? '', 3600, session))
  const { setSuperAdminContext, clearSuperAdminContext } = await import('@/foundation/backend/backend-client')
  const { createStore } = await import('./create-store.ts')
  await setSuperAdminContext()
  const fields = { store_name: 'Approved', store_code: 'APPROV', owner_id: owner.ownerId }
  const store = await createStore(fields)
  // The second call has the same code and is refused by the lookup, before a second store is
  // inserted.
  await expect(createStore(fields)).rejects.toThrow('Store code already exists')
  clearSuperAdminContext()

  // The row is read afresh because createStore returns it as it was before the secret and the
  // set-up were recorded.
  const [row] = await backend.database.query<{ secret: string }>(
    `select is_active, setup_complete, hmac_secret_seen, hmac_secret_vault_id as secret,
       (select count(*) from user_stores m where m.store_id = s.id and m.role = 'owner') as owners
     from stores s where id = $1`,
    [store.id],
  )
  expect(row).toMatchObject({ is_active: true, setup_complete: true, hmac_secret_seen: false, owners: 1 })
  // 64 hex digits are the 32 random bytes that createStore makes, so the reference leads to the
  // whole secret.
  expect(await readSecret(backend, row?.secret ?? null)).toMatch(/^[0-9a-f]{64}$/)
  // A secret of hex digits can't begin with "v", so one stored as it is would turn up in this
  // query.
  expect(await backend.database.query("select from app.secrets where secret !~ '^v1'")).toEqual([])
})

describe('a set-up that fails', () => {
  // Makes each request whose URL matches the pattern answer with a 500 and passes the others on to
  // the fetch that was there before.
  const failing = (name: RegExp, token: string) => {
    actAs(backend, token)
    const working = globalThis.fetch
    globalThis.fetch = async (input, init) =>
      name.test(String(input))
        ? Response.json({ message: 'out of order', code: 'XX000' }, { status: 500 })
        : working(input, init)
  }

  test('in one step is no success, names the step and does the others', async () => {
    const shop = await openShop(backend, 'Partial')
    // The pattern is the name of one backend function, which is part of the request's URL, so only
    // that step fails.
    failing(/provision_default_collections/, shop.token)
    const result = await service.setupStoreAccountingWithRetry(shop.id, {
      ...OPTIONS,
      customCategories: [{ name: 'Flowers', budget: 40 }],
    })
    // One failed step is reported but not retried, hence a single attempt. The 18 categories are
    // the 17 standard ones and "Flowers", which shows that the other steps still ran.
    expect(result).toMatchObject({
      success: false,
      attemptsUsed: 1,
      categoriesCreated: 18,
      errors: ['Failed to provision default collections: out of order'],
    })
  })

  test('in every step is tried three times', async () => {
    const shop = await openShop(backend, 'Broken')
    // This pattern matches every URL, so no step can succeed.
    failing(/./, shop.token)
    const result = await service.setupStoreAccountingWithRetry(shop.id, OPTIONS)
    expect(result).toMatchObject({ success: false, attemptsUsed: 3, rolesCreated: 0 })
    // The three attempts are summed up in one error and don't add one each.
    expect(result.errors).toHaveLength(1)
    // The comma at the end of the pattern shows that the message goes on after the roles, with the
    // failures of further steps.
    expect(result.errors[0]).toMatch(
      /^All 3 attempts failed\. Last error: Setup failed: Failed to create default roles: out of order, /,
    )
  })
})
