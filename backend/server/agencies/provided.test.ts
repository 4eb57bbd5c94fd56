/*
 * Tests what an agency hands to its client stores: catalogue templates, custom fields, apps,
 * sign-in through its own OAuth app, an API specification and Connect clients. Each test opens an
 * agency of its own through `openConsole`, changes something as its owner, and checks the effect
 * from the merchant's side, in the tables or in the mail. All tests share one backend, and a few
 * queries have no filter by store, so rows left by an earlier test can matter. Mail that goes
 * through the job queue appears after `runJobs`.
 */
import { afterAll, expect, onTestFinished, test } from 'vitest'
import type { Json } from '../../../src/foundation/backend/database.ts'
import { openAgency, openClientShop } from '../../testing/agencies.ts'
import { openTestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { postAs } from '../../testing/post-as.ts'
import { openShop } from '../../testing/shops.ts'
import { openStandIn } from '../../testing/stand-in.ts'
import { createApp } from '../app.ts'
import { makeCode } from '../auth/codes.ts'
import { authenticateClient } from '../connect/clients.ts'
import { appOf } from '../oauth/connection.ts'
import { keepTokens } from '../oauth/tokens.ts'
import { signatureOf } from '../payments/signature.ts'
import { storeSecret } from '../vault.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())
const query = (text: string, ...values: unknown[]) => backend.database.query(text, values)

/**
 * Opens an agency and adds helpers that act as its owner. `code` makes a step-up code straight in
 * the database, so no mail has to be read for it; its scope has to be the one the called function
 * asks for, such as `agency_pricing`.
 */
async function openConsole() {
  const agency = await openAgency(backend)
  const { token, id: ownerId, email } = agency.owner
  /** Returns the result, and throws a refusal's message. */
  async function rpc(name: string, input: object = {}) {
    const { status, body } = await postAs(backend, token, `rest/v1/rpc/${name}`, {
      p_agency_id: agency.id,
      ...input,
    })
    if (status >= 400) throw new Error(body.message)
    return body
  }
  return {
    ...agency,
    rpc,
    // Unlike `rpc`, this returns status and body even for a refusal, so a test that expects
    // success has to check for it.
    manage: (action: string, input: object) =>
      postAs(backend, token, 'functions/v1/agency-manage', { action, agency_id: agency.id, ...input }),
    code: async (scope: string) => (await makeCode(backend.database, `step-up:${scope}`, ownerId)).code,
    mails: () => backend.mails.filter(({ to }) => to === email),
  }
}

const field = (field_name: string, field_type = 'text') => ({
  field_name,
  field_label: field_name,
  field_type,
  is_required: true,
})
/**
 * Sent whole both to provision the field and to withdraw it, so the two calls name the same entity
 * type and field.
 */
const CASE_REF = { entity_type: 'customers', ...field('case_ref') }

const catalogueOf = (storeId: string) =>
  query(
    `select c.name, c.description, t.name as template from categories c
     left join specification_templates t on t.category_id = c.id where c.store_id = $1 order by c.name`,
    storeId,
  )

test('a new client starts with the agency’s catalogue and fields, and an older one keeps its categories', async () => {
  const agency = await openConsole()
  const older = await openClientShop(backend, agency)
  // Read before the agency has any template, as the baseline that the older client must still
  // match at the end.
  const standard = await catalogueOf(older.id)
  const category = (input: object) => agency.rpc('agency_category_template_upsert', input)
  await category({ p_name: 'Hats', p_description: 'Made to measure' })
  await category({ p_name: 'Skincare', p_display_name: 'Face' })
  await category({ p_name: 'Canes', p_is_enabled: false })
  await agency.rpc('agency_subcategory_template_upsert', { p_category_name: 'Hats', p_name: 'Caps' })
  // All three fields ask to be required. `brim` is a select without options and `felt` a select
  // with one, which makes the difference in what the store receives.
  await agency.rpc('agency_spec_template_upsert', {
    p_category_name: 'Hats',
    p_name: 'Millinery',
    p_fields: [
      field('size'),
      field('brim', 'select'),
      { ...field('felt', 'select'), field_options: ['Wool'] },
    ],
  })
  // The one store updated is the older client; the new shop does not exist yet and has to receive
  // the field when it opens.
  expect((await agency.manage('provision_custom_field', CASE_REF)).body.result).toEqual({ stores_updated: 1 })

  const shop = await openClientShop(backend, agency)
  // Added after the shop opened and followed by a repair. The starter subcategories below still
  // hold `Caps` alone under `Hats`, so a repair must not bring in templates that came later.
  await agency.rpc('agency_subcategory_template_upsert', { p_category_name: 'Hats', p_name: 'Later' })
  const client = backend.client(shop.token)
  await client.rpc('repair_store_provisioning', { p_store_id: shop.id }).throwOnError()
  // `Canes` is disabled and stays out, and `Skincare` arrives under its display name. The agency
  // wrote no specification for it, so it gets one named after the standard template and `Face`.
  expect(await catalogueOf(shop.id)).toEqual([
    { name: 'Face', description: null, template: 'Beauty & Personal Care Spec — Face' },
    { name: 'Hats', description: 'Made to measure', template: 'Millinery' },
  ])
  // A required select with nothing to choose from arrives as optional, as `brim` does, while
  // `felt` with its one option stays required.
  expect(
    await query(
      `select f.field_name, f.is_required from specification_fields f join specification_templates t on t.id = f.template_id
       where t.store_id = $1 and t.name = 'Millinery' order by display_order`,
      shop.id,
    ),
  ).toEqual([
    { field_name: 'size', is_required: true },
    { field_name: 'brim', is_required: false },
    { field_name: 'felt', is_required: true },
  ])
  expect((await client.rpc('store_starter_subcategories', { p_store_id: shop.id })).data).toContainEqual({
    category: 'Hats',
    template_name: 'Hats',
    subcategories: [{ name: 'Caps', description: null, parent_name: null }],
  })
  const fields = await client.rpc('custom_fields_for_entity', {
    p_store_id: shop.id,
    p_entity_type: 'customers',
  })
  expect(fields.data).toMatchObject([{ field_name: 'case_ref', owner_scope: 'agency' }])
  expect(standard.length).toBeGreaterThan(20)
  expect(await catalogueOf(older.id)).toEqual(standard)
  expect((await agency.rpc('agency_taxonomy_get')).categories).toMatchObject([
    { name: 'Canes', in_use: 0 },
    { name: 'Hats', in_use: 1 },
    { name: 'Skincare', in_use: 2 },
  ])
  // The seed returns how many categories it added. One of the standard ones is there already,
  // hence one less than the baseline, and a second call finds nothing left to add.
  expect(await agency.rpc('agency_taxonomy_seed_from_platform')).toBe(standard.length - 1)
  expect(await agency.rpc('agency_taxonomy_seed_from_platform')).toBe(0)
})

test('templates keep what is left out, clear what is emptied, and refuse what no store could hold', async () => {
  const [agency, rival] = [await openConsole(), await openConsole()]
  const category = (input: object) => agency.rpc('agency_category_template_upsert', input)
  const subcategory = (input: object) =>
    agency.rpc('agency_subcategory_template_upsert', { p_category_name: 'Hats', ...input })
  const spec = (p_fields: object[]) =>
    agency.rpc('agency_spec_template_upsert', { p_category_name: 'Hats', p_name: 'Spec', p_fields })
  const p_id = await category({ p_name: 'Hats', p_display_name: 'Headwear', p_description: 'Felt' })
  const caps = await subcategory({ p_name: 'Caps' })
  // The parent is written `caps` but stored as `Caps`, so parents are found whatever their case.
  // This puts `Flat` under `Caps`, and moving `Caps` under `Flat` below would close a circle.
  await subcategory({ p_name: 'Flat', p_parent_name: 'caps' })
  // Each attempt is a function, so it runs when its turn comes and not while the list is built.
  // `hats` collides with the name `Hats` despite its case, and `Headwear` with that category's
  // display name.
  for (const [attempt, refusal] of [
    [() => category({ p_name: 'hats' }), /already has/],
    [() => category({ p_name: 'Headwear' }), /already see/],
    [() => rival.rpc('agency_category_template_upsert', { p_id, p_is_enabled: false }), /no such/],
    [() => subcategory({ p_id: caps, p_parent_name: 'Flat' }), /under itself/],
    [() => subcategory({ p_name: 'Wool', p_parent_name: 'Nothing' }), /no subcategory named/],
    [() => spec([field('a'), field('a')]), /same name/],
    [() => spec([field('a', 'sound')]), /known type/],
  ] as const)
    await expect(attempt()).rejects.toThrow(refusal)

  // Each call names one thing to change. The first leaves the description out; the second empties
  // it, which stores null, and leaves `p_is_enabled` out, which must stay false. The display name
  // survives both.
  await category({ p_id, p_is_enabled: false })
  await category({ p_id, p_description: '' })
  expect((await agency.rpc('agency_taxonomy_get')).categories).toMatchObject([
    { display_name: 'Headwear', description: null, is_enabled: false },
  ])
  // The agency's one category is disabled by now, so a new store starts with `General` instead.
  expect(await catalogueOf((await openClientShop(backend, agency)).id)).toMatchObject([{ name: 'General' }])
})

test('removing a field takes its values along, but not a merchant’s own field of that name', async () => {
  const agency = await openConsole()
  // Both are clients of the agency, but `own` gets a `case_ref` of its own before the agency
  // provisions one.
  const [shop, own] = [await openClientShop(backend, agency), await openClientShop(backend, agency)]
  await query(
    `insert into custom_field_definitions (store_id, entity_type, field_name, field_label, field_type, owner_scope)
     values ($1, 'customers', 'case_ref', 'Mine', 'text', 'store')`,
    own.id,
  )
  expect((await agency.manage('provision_custom_field', { ...CASE_REF, field_type: 'sound' })).status).toBe(
    400,
  )
  await agency.manage('provision_custom_field', CASE_REF)
  // Both stores have a field of that name by now, one from the agency and one from the merchant,
  // so there is nowhere left to add it and the call is refused.
  expect((await agency.manage('provision_custom_field', CASE_REF)).body.error.message).toMatch(/already have/)
  // Counts one store, not two: the merchant's own field does not belong to the agency's.
  expect(await agency.rpc('list_agency_custom_fields')).toMatchObject([{ field_name: 'case_ref', stores: 1 }])
  // The values are alike in both stores, so what the withdrawal removes can depend only on who
  // owns the field.
  for (const { id } of [shop, own])
    await query(
      `insert into custom_field_values (store_id, entity_type, entity_id, field_name, value)
       values ($1, 'customers', gen_random_uuid(), 'case_ref', 'A1')`,
      id,
    )
  await agency.manage('withdraw_custom_field', CASE_REF)
  expect(await agency.rpc('list_agency_custom_fields')).toEqual([])
  // Reads the whole table without a filter, so the tests before this one must leave no custom
  // field values behind.
  expect(await query('select store_id from custom_field_values')).toEqual([{ store_id: own.id }])
})

test('a store that leaves its agency keeps its fields and their values, and the agency sees it again once it is back', async () => {
  const agency = await openConsole()
  const [leaver, other] = [await openClientShop(backend, agency), await openClientShop(backend, agency)]
  await agency.manage('provision_custom_field', CASE_REF)
  for (const { id } of [leaver, other])
    await query(
      `insert into custom_field_values (store_id, entity_type, entity_id, field_name, value)
       values ($1, 'customers', gen_random_uuid(), 'case_ref', 'C-7')`,
      id,
    )
  // Looked up while the store still belongs to the agency. The same client id is then used both
  // while the store is away and after its return.
  const [client] = await query('select id from agency_clients where store_id = $1', leaver.id)
  // Connects an app of the agency to the store, so that the mail about leaving has a connection to
  // name.
  await query(
    `with app as (insert into mv_connect_clients (agency_id, client_id, name, redirect_uris, allowed_scopes)
       values ($1, 'ledger', 'Ledger Link', '{}', '{}') returning client_id)
     insert into mv_connect_sessions (store_id, client_id) select $2, client_id from app`,
    agency.id,
    leaver.id,
  )

  // Makes the agency's owner an admin inside the store. Leaving does not remove that access, and
  // the mail has to say so.
  await query(
    `insert into user_stores (user_id, store_id, role) values ($1, $2, 'admin')`,
    agency.owner.id,
    leaver.id,
  )

  // Detaches the store and returns the text of its mail job as JSON. The text is a list of
  // paragraphs, so a pattern ending in `"\]$` checks how the last paragraph ends. Later calls
  // clear the store's jobs first, so that an earlier mail cannot be the one that is read.
  const leave = async () => {
    await query('update stores set agency_id = null where id = $1', leaver.id)
    const mails = await query(`select payload -> 'text' as text from app.jobs where store_id = $1`, leaver.id)
    return JSON.stringify(mails.at(-1)?.text)
  }
  expect(await leave()).toMatch(/in your store: owner\..* through it: Ledger Link\./)
  expect(await agency.rpc('agency_client_detail', { p_client_id: client?.id })).toMatchObject({
    client: { status: 'archived' },
    store: null,
    consumption: { orders: { order_count: 0 } },
  })
  // The store that left still counts in the total as an archived client, while only the other one
  // is live.
  expect(await agency.rpc('agency_client_counts')).toEqual({ live: 1, awaiting: 0, total: 2 })
  // Withdrawn while the store is away. Its copy of the field turned into the store's own on
  // leaving, so the withdrawal removes the value in `other` and leaves this one.
  await agency.manage('withdraw_custom_field', CASE_REF)
  expect(
    await query(
      `select v.store_id, d.owner_scope from custom_field_values v join custom_field_definitions d using (store_id, field_name)
       where store_id in ($1, $2)`,
      leaver.id,
      other.id,
    ),
  ).toEqual([{ store_id: leaver.id, owner_scope: 'store' }])

  // Provisioned while the store is away, so the count of 2 after its return shows that coming back
  // is enough to receive the field. The kept `case_ref` is not listed, because it is the store's
  // own now.
  await agency.manage('provision_custom_field', { ...CASE_REF, field_name: 'desk' })
  await query('update stores set agency_id = $2 where id = $1', leaver.id, agency.id)
  expect(await agency.rpc('list_agency_custom_fields')).toMatchObject([{ field_name: 'desk', stores: 2 }])
  expect(await agency.rpc('agency_client_detail', { p_client_id: client?.id })).toMatchObject({
    client: { status: 'active' },
    store: { id: leaver.id },
  })
  await query(`delete from app.jobs where store_id = $1`, leaver.id)
  // Without the session the mail has no app to name, and its last paragraph ends with the advice
  // about the owner's access.
  await query('delete from mv_connect_sessions where store_id = $1', leaver.id)
  expect(await leave()).toMatch(/owner\. Remove them under Users\."\]$/)

  // Its books are no longer copied, and nothing else says so where the platform has no such app.
  await query('update stores set agency_id = $2 where id = $1', leaver.id, agency.id)
  await query(
    `insert into agency_integrations (agency_id, provider, enabled) values ($1, 'quickbooks', true)`,
    agency.id,
  )
  // Connects QuickBooks while the store is with the agency, so that leaving ends a connection that
  // the merchant has to make again.
  await keepTokens(
    { backend, storeId: leaver.id, provider: 'quickbooks' },
    { access: 'a', refresh: 'r', expiresAt: 0 },
  )
  await query(`delete from app.jobs where store_id = $1`, leaver.id)
  expect(await leave()).toMatch(/Connect it again under Integrations\."\]$/)
  await query('delete from agency_integrations where agency_id = $1', agency.id)

  // The agency's address may close, so who leaves without a trace is told the other one too.
  await query('update stores set agency_id = $2 where id = $1', leaver.id, agency.id)
  // With the membership gone too, no access of the agency remains to be listed, and the mail ends
  // with the sign-in address instead.
  await query('delete from user_stores where store_id = $1 and user_id = $2', leaver.id, agency.owner.id)
  await query('delete from app.jobs where store_id = $1', leaver.id)
  expect(await leave()).toMatch(/sign in at the address that the button opens, not at theirs\."\]$/)
})

test('a store that was there before joins the agency that had invited its owner, who is told where to sign in', async () => {
  const agency = await openConsole()
  const shop = await openShop(backend, 'Bookshop')
  const [owner] = await query('select email from users where id = $1', shop.ownerId)
  // The client is named after the address at first, so the name `Bookshop` expected further down
  // can come only from the store that joined.
  const [client] = await query(
    `insert into agency_clients (agency_id, name, contact_email) values ($1, $2, $2) returning id`,
    agency.id,
    owner?.email,
  )
  const invitation = { email: owner?.email, kind: 'client', client_id: client?.id }
  expect((await agency.manage('invite', invitation)).status).toBe(200)

  // Gives the shop a QuickBooks connection from before it joined, which is what the mail's warning
  // at the end is about.
  await storeSecret(backend, `quickbooks_oauth_tokens_${shop.id}`, '{}')
  await query('update stores set agency_id = $2 where id = $1', shop.id, agency.id)
  // Makes two invoices of 120, one paid and one issued, with the status doubling as the invoice
  // number. Just one of them counts below: 1 order and a revenue of 120, not 2 and 240.
  await query(
    `with customer as (insert into customers (store_id, name) values ($1, 'School') returning id),
     buyer as (insert into b2b_buyer_accounts (store_id, customer_id) select $1, id from customer returning id)
     insert into b2b_invoices (store_id, buyer_account_id, invoice_number, status, amount)
     select $1, id, status, status, 120 from buyer, unnest('{paid,issued}'::text[]) status`,
    shop.id,
  )
  expect(await agency.rpc('agency_client_detail', { p_client_id: client?.id })).toMatchObject({
    client: { name: 'Bookshop', status: 'active' },
    store: { id: shop.id },
    consumption: { orders: { order_count: 1, revenue: 120 } },
  })
  expect(await agency.rpc('list_agency_invitations')).toMatchObject([{ status: 'accepted' }])
  // The mail about the new agency is sent by a job, so it can be looked for only after this.
  await runJobs(backend)
  const mail = backend.mails.find(({ subject }) => subject === 'Studio now looks after Bookshop')
  expect(mail).toMatchObject({ to: owner?.email, text: expect.stringContaining(agency.host) })
  expect(mail?.text).toContain('such as QuickBooks, stops')
})

test('a default app is installed for new clients and called with the secret that a mailed link shows once', async () => {
  const agency = await openConsole()
  const receiver = await openStandIn()
  onTestFinished(receiver.close)
  // Makes a fresh code for each save, since a code is spent by the save that uses it and this test
  // saves many times.
  const save = async (p_values: Json, p_extension_id?: string) =>
    agency.rpc('agency_extension_upsert', {
      p_values,
      p_extension_id,
      p_otp_code: await agency.code('agency_pricing'),
    })
  const payment = {
    name: 'Pay',
    kind: 'payment_adapter',
    provides: 'PaymentProvider',
    is_sync: true,
    fail_mode: 'closed',
  }
  await expect(save(payment)).rejects.toThrow(/needs the address/)
  const p_values = { ...payment, endpoint_url: receiver.httpsUrl }
  // Calls the function directly, because `save` would add the code whose absence is tested here.
  await expect(agency.rpc('agency_extension_upsert', { p_values })).rejects.toThrow('step_up_required')
  const { id } = await save(p_values)
  const merchant = await openClientShop(backend, agency)
  const client = backend.client(merchant.token)
  const install = { p_store_id: merchant.id, p_extension_id: id }
  await client.rpc('agency_extension_install', install).throwOnError()
  // The till asks for the providers in use.
  const { data } = await client
    .from('store_provider_selection')
    .select('interface, merchant_extensions(name)')
  expect(data).toEqual([{ interface: 'PaymentProvider', merchant_extensions: { name: 'Pay' } }])
  // Switches this merchant's installation off, so that the count of enabled installations below
  // leaves it out.
  await client.rpc('agency_extension_set_enabled', { ...install, p_enabled: false }).throwOnError()
  // Turns the payment adapter into an automation that new clients receive by themselves. The shop
  // opened next never installs it by hand.
  await save({ name: 'CRM', kind: 'automation', install_by_default: true }, id)
  const shop = await openClientShop(backend, agency)
  await expect(save({ name: 'CRM', execution: 'hosted' }, id)).rejects.toThrow(/no code/)
  // The fields that belong to a payment adapter are null after the change of kind. The one enabled
  // installation is the new shop's.
  expect(await agency.rpc('list_agency_extensions')).toMatchObject([
    { name: 'CRM', provides: null, is_sync: null, fail_mode: null, installs_enabled: 1 },
  ])
  await runJobs(backend)
  // Takes the token from the last mail to the agency's owner and redeems it with the anonymous
  // key, so the link works without a sign-in. Jobs have to run between a save and this, or it
  // picks up an older link.
  const reveal = async () => {
    const token = /token=([\w-]+)/.exec(agency.mails().at(-1)?.text ?? '')?.[1]
    return (await postAs(backend, backend.keys.anon, 'functions/v1/agency-app-secret', { token })).body
  }
  const { secret } = await reveal()
  // The mails carry the link but not the secret itself, and the same link is refused when it is
  // used again.
  expect(JSON.stringify(agency.mails())).not.toContain(secret)
  expect((await reveal()).error.code).toBe('invalid_link')
  // Another save mails a new link to the same secret, so saving does not rotate it and calls
  // signed before remain valid.
  await save({ name: 'CRM', endpoint_url: receiver.httpsUrl }, id)
  await runJobs(backend)
  expect(await reveal()).toEqual({ name: 'CRM', secret })

  // Mails a link that nobody has used, so the refusal below comes from the inactive membership and
  // not from a spent token.
  await save({ name: 'CRM', endpoint_url: receiver.httpsUrl }, id)
  await runJobs(backend)
  const setStatus = (status: string) =>
    query('update agency_members set status = $2 where user_id = $1', agency.owner.id, status)
  await setStatus('inactive')
  expect((await reveal()).error.code).toBe('invalid_link')
  await setStatus('active')

  await save({ name: 'CRM', endpoint_url: receiver.httpsUrl }, id)
  // SMTP uses 550 at `RCPT TO` for a lasting refusal, such as a mailbox that does not exist. The
  // mail must be given up rather than tried again.
  const unknown = Object.assign(new Error('unknown'), { command: 'RCPT TO', responseCode: 550 })
  await runJobs({ ...backend, sendMail: () => Promise.reject(unknown) }, { mayFail: true })
  const mailed = agency.mails().length
  // Leaves time for a retry to come due, so that an unchanged number of mails means that none was
  // planned.
  await moveClock(backend, '1 hour')
  await runJobs(backend)
  expect(agency.mails()).toHaveLength(mailed)

  await backend.client(shop.token).from('customers').insert({ store_id: shop.id, name: 'Ada' }).throwOnError()
  await runJobs(backend)
  const [request] = receiver.requests
  // The header holds the time and the signature as `t=…,v1=…`. The signature covers the time, a
  // dot and the body exactly as received; a body parsed and written out again could give another
  // one.
  const [, sentAt, signature] = request?.headers['x-brellix-signature']?.match(/^t=(\d+),v1=(\w+)$/) ?? []
  expect(signature).toBe(signatureOf(`${sentAt}.${request?.text}`, secret))

  // One of several merchants is enough for the agency to hear of it.
  await query(
    `select app.pause_extension(id, 'No answer.') from merchant_extensions where agency_extension_id = $1`,
    id,
  )
  // The pause is asked for each installation of the app, yet the agency is told once and not once
  // per store.
  await runJobs(backend)
  expect(agency.mails().filter(({ subject }) => subject === 'CRM was switched off')).toHaveLength(1)
})

test('clients sign in through the agency’s own app, saved under one code, and never the platform’s', async () => {
  const agency = await openConsole()
  const shop = await openClientShop(backend, agency)
  // The platform has an app of its own here, so a refusal for a client's store shows that it does
  // not fall back on it.
  backend.settings.oauthApps.klaviyo = { clientId: 'platform', clientSecret: 'platform' }
  const appFor = (storeId: string) => appOf({ backend, storeId, provider: 'klaviyo' })
  const hidden = async ({ id, token } = shop) =>
    (await backend.client(token).rpc('store_hidden_providers', { p_store_id: id })).data
  const p_provider = 'klaviyo'
  // Keeps a secret aside and returns a reference to it. The secret takes effect only when `set` is
  // called with that reference.
  const stage = (p_secret: string, p_otp_code?: string) =>
    agency.rpc('write_agency_integration_secret', {
      p_provider,
      p_alias: 'client_secret',
      p_secret,
      p_otp_code,
    })
  const set = (input: object) =>
    agency.rpc('agency_integration_config_set', { p_provider, p_enabled: true, ...input })

  await expect(appFor(shop.id)).rejects.toThrow(/not offered/)
  expect(await hidden()).toHaveLength(7)
  // A connected channel has to stay visible to its merchant, although the agency offers no app for
  // it.
  await query(
    `insert into sales_channels (store_id, provider, status) values ('${shop.id}', 'meta', 'connected')`,
  )
  expect(await hidden()).not.toContain('meta_channel')
  await expect(stage('first')).rejects.toThrow('step_up_required')
  const p_otp_code = await agency.code('agency_integrations')
  await expect(stage('first', 'wrong')).rejects.toThrow(/wrong/)
  const p_secret_refs = { client_secret: await stage('first', p_otp_code) }
  // Refused because the client id is still missing. A refused save does not spend the code, so the
  // next line uses it again.
  await expect(set({ p_secret_refs, p_otp_code })).rejects.toThrow(/Add all/)
  // This save succeeds and spends the code, as the line after it shows. The `client_secret` placed
  // in the open config is dropped: the list below shows `client_id` alone.
  await set({ p_config: { client_id: 'studio', client_secret: 'stray' }, p_secret_refs, p_otp_code })
  await expect(set({ p_otp_code })).rejects.toThrow(/expired/)
  expect(await agency.rpc('list_agency_integrations')).toEqual([
    {
      provider: 'klaviyo',
      config: { client_id: 'studio' },
      configured_secrets: ['client_secret'],
      enabled: true,
    },
  ])
  expect(await hidden()).not.toContain('klaviyo')

  // Neither a save that was given up nor a reference to another secret changes the live one.
  const next = await agency.code('agency_integrations')
  // Staged but not saved, so the live secret must still be `first` afterwards.
  await stage('second', next)
  const [other] = await query(`select app.keep_secret('other', 'v1.x') as id`)
  await expect(set({ p_secret_refs: { client_secret: other?.id }, p_otp_code: next })).rejects.toThrow(
    /not store/,
  )
  expect(await appFor(shop.id)).toMatchObject({ clientId: 'studio', clientSecret: 'first' })

  // The code is still good, because it was used for staging and for a refused save but not for a
  // successful one.
  await agency.rpc('agency_integration_config_delete', { p_provider, p_otp_code: next })
  await expect(appFor(shop.id)).rejects.toThrow(/not offered/)
  // The deletion takes the staged `second` along with the live secret, since no secret with the
  // provider in its name is left.
  expect(await query(`select from app.secrets where name like '%klaviyo%'`)).toEqual([])
  // A store without an agency signs in through the platform's app and has no provider hidden from
  // it.
  const direct = await openShop(backend, 'Direct')
  expect(await appFor(direct.id)).toMatchObject({ clientId: 'platform' })
  expect(await hidden({ ...shop, ...direct })).toEqual([])
})

test('the specification is served on the agency’s host while it is on, and lists routes that exist', async () => {
  const agency = await openConsole()
  const app = createApp(backend)
  const read = () => app.request(`http://${agency.host}/v1/openapi.json`)
  await agency.manage('set_api_client', { api_title: 'Studio Commerce' })
  // Saving a title does not switch the specification on.
  expect((await read()).status).toBe(404)
  // The loop runs once for each letter of the string, so five times, and the repeated saves still
  // produce just one mail below.
  for (const _ of 'twice') await agency.manage('set_api_client', { enabled: true, api_title: null })
  const text = await (await read()).text()
  const { info, paths } = JSON.parse(text)
  expect(info.title).toBe('Studio Commerce')
  // The text must show neither the platform's name nor the routes of the assistant.
  expect(text).not.toMatch(/Merovant|assistant/)
  expect(paths['/v1/connect/token'].post.summary).toMatch(/Exchange/)
  expect(paths['/v1/ingest/products'].post.parameters).toContainEqual(
    expect.objectContaining({ name: 'X-Signature', in: 'header' }),
  )
  expect(paths['/v1/feeds/{code}/products.xml'].get).toMatchObject({
    parameters: [{ name: 'code' }, { name: 'token' }],
    responses: { 200: { content: { 'application/xml': {} } } },
  })
  await runJobs(backend)
  expect(agency.mails()).toMatchObject([{ attachments: [{ filename: 'publish-client.yml' }] }])
  // Leaves `enabled` out, which therefore has to stay true.
  await agency.manage('set_api_client', { api_title: null })
  expect(await agency.rpc('agency_api_client_get')).toMatchObject({
    enabled: true,
    api_title: null,
    spec_url: expect.stringMatching(`//${agency.host}(:\\d+)?/v1/openapi.json$`),
  })
})

test('a Connect client’s secret works until it is rotated, and only its agency can change it', async () => {
  const [agency, rival] = [await openConsole(), await openConsole()]
  const create = (uri: string) =>
    agency.rpc('agency_connect_client_create', {
      p_name: 'Order Sync',
      p_redirect_uris: [uri],
      p_allowed_scopes: ['read'],
    })
  await expect(create('http://sync.test/back')).rejects.toThrow(/https/)
  const issued = await create('https://sync.test/back')
  const p_client_id = issued.client_id
  // What the creation returns can be passed on as credentials as it is, since it holds the client
  // id together with its secret.
  expect(await authenticateClient(backend, issued)).toMatchObject({ agency_id: agency.id, is_active: true })
  await expect(rival.rpc('agency_connect_client_rotate_secret', { p_client_id })).rejects.toThrow(/not exist/)
  await expect(
    rival.rpc('agency_connect_client_set_active', { p_client_id, p_active: false }),
  ).rejects.toThrow(/not exist/)
  const rotated = await agency.rpc('agency_connect_client_rotate_secret', { p_client_id })
  await agency.rpc('agency_connect_client_set_active', { p_client_id, p_active: false })
  await expect(authenticateClient(backend, issued)).rejects.toThrow(/wrong/)
  // An inactive client still authenticates with the right secret and comes back with `is_active`
  // false. Whoever calls `authenticateClient` has to look at that flag.
  expect(await authenticateClient(backend, rotated)).toMatchObject({ is_active: false })
})
