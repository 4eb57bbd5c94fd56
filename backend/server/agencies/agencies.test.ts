/*
 * Takes agencies through approval, going live, merchants, team, support, wholesale requests and
 * domains, by calling the backend as different people and then reading the answers, the mails and
 * the database. The helpers return either the body of an answer or the text of its refusal, so one
 * expectation can cover both. All tests share one backend and its list of mails, which is why they
 * open agencies of their own and use different addresses. Invitation links are taken from the
 * latest mail to an address. Mail that is queued as a job has to be sent with runJobs before a
 * test can read it.
 */
import dns from 'node:dns/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { addAgencyMember, openAgency, openClientShop, type TestAgency } from '../../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addOperator } from '../../testing/operators.ts'
import { postAs } from '../../testing/post-as.ts'
import { hashOfLink, makeCode } from '../auth/codes.ts'
import { remindOfWaitingPeople } from '../operator/waiting.jobs.ts'
import { checkDomainsSchedule } from './domains.jobs.ts'
import { followAgencySuffix } from './hosts.ts'

const password = 'a good password'
let backend: TestBackend

beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/** The answer, or the text of the refusal. */
async function edge(token: string, name: string, body: object) {
  const answer = (await postAs(backend, token, `functions/v1/${name}`, body)).body
  return answer.error?.message ?? answer
}

/**
 * Success is told by the status, because a database function answers with its bare result. That
 * result may be null, which the team tests below read as "done", while a refusal is always a text.
 */
async function rpc(token: string, name: string, body: object) {
  const answer = await postAs(backend, token, `rest/v1/rpc/${name}`, body)
  return answer.status < 300 ? answer.body : answer.body.message
}

/**
 * Acts as the agency's owner unless another token is given. The body is spread last, so a key in
 * it would replace the action or the agency.
 */
const manage = (agency: TestAgency, action: string, body: object, token = agency.owner.token) =>
  edge(token, 'agency-manage', { action, agency_id: agency.id, ...body })

/**
 * The anonymous key stands for somebody who is not signed in. Pass a person's token to accept as
 * that person.
 */
const accept = (body: object, token = backend.keys.anon) =>
  edge(token, 'agency-manage', { action: 'accept', password, ...body })

/**
 * Mails pile up over the whole run, so the search starts from the end. A test that needs an
 * earlier link has to take it before the next mail goes to the same address.
 */
const lastMail = (to: string) => backend.mails.findLast((mail) => mail.to === to)
const linkFor = (to: string) => /token=([\w-]+)/.exec(lastMail(to)?.text ?? '')?.[1]

/**
 * Takes two calls: the first saves the client record, the second sends an invitation that names
 * it. Without a name the address serves as one. The returned id is that of the client record, not
 * of a store.
 */
async function inviteMerchant(agency: TestAgency, email: string, name = email) {
  const { client } = await manage(agency, 'upsert_client', { name, contact_email: email })
  return {
    id: client.id,
    ...(await manage(agency, 'invite', { kind: 'client', email, client_id: client.id })),
  }
}

async function apply(email: string) {
  const [application] = await backend.database.query<{ id: string }>(
    `insert into agency_applications (applicant_email, business_name) values ($1, 'North') returning id`,
    [email],
  )
  return application?.id
}

test('an approved agency serves its brand once an operator has taken it live', async () => {
  const operator = await addOperator(backend, ['agency_admin'])
  const approval = { action: 'approve_application', application_id: await apply('nia@north.test') }
  const approve = (slug: string, token = operator.token) =>
    edge(token, 'agency-billing', { ...approval, slug })
  // An operator with a different permission is refused, and the refusal names the one that is
  // needed.
  expect(await approve('north', (await addOperator(backend, ['observability'])).token)).toMatch(
    /agency_admin/,
  )
  // The slug becomes the first part of the agency's host, as in north.merovant.test, so names the
  // platform uses itself are refused. A refused slug leaves the application open, which is why the
  // same one can still be approved below.
  for (const slug of ['www', 'shop', 'developers']) expect(await approve(slug)).toMatch(/own addresses/)
  expect(await approve((await openAgency(backend)).slug)).toMatch(/Another agency/)
  expect(await approve('north')).toEqual({ emailed: true })
  expect(await approve('north-2')).toMatch(/already been reviewed/)

  const [{ id = '' } = {}] = await backend.database.query<{ id: string }>(
    `select id from agencies where slug = 'north'`,
  )
  const goLive = (p_otp_code?: string) =>
    rpc(operator.token, 'agency_go_live', { p_agency_id: id, p_otp_code })
  const branding = () => rpc(backend.keys.anon, 'resolve_branding', { p_host: 'north.merovant.test' })
  // The refusal lists everything that is missing. The steps below supply it: an owner accepts,
  // then the brand name and the support email are saved.
  expect(await goLive()).toBe('not_ready: An owner has joined, Brand name, Support email')

  expect(lastMail('nia@north.test')?.text).toContain('is approved as an agency')
  // Kept before the next invitation goes out, because inviting Zoe as the owner ends the link that
  // Nia got with the approval.
  const lost = linkFor('nia@north.test')
  const inviteOwner = (email: string) =>
    edge(operator.token, 'agency-billing', { action: 'invite_owner', agency_id: id, email })
  expect(await inviteOwner('Zoe@north.test')).toEqual({ emailed: true })
  expect(await accept({ token: lost })).toMatch(/no longer valid/)
  // Inviting the same address again is allowed as long as nobody has accepted, and the capital
  // letter in the first try makes no difference. Once Zoe has joined, a further owner is refused.
  expect(await inviteOwner('zoe@north.test')).toEqual({ emailed: true })
  expect(await accept({ token: linkFor('zoe@north.test') })).toEqual({ success: true })
  expect(await inviteOwner('nia@north.test')).toMatch(/has an owner/)
  // Put together by hand because this agency came from an application and not from openAgency. The
  // `owner` here is in fact an admin, which is enough for the brand and readiness calls that
  // follow.
  const agency = { id, slug: 'north', host: '', owner: await addAgencyMember(backend, { id }, 'admin') }
  expect(await manage(agency, 'upsert_client', { contact_email: 'early@shop.test' })).toMatch(
    /once the agency is live/,
  )
  expect(await manage(agency, 'update_agency', { brand: { key_prefix: 'No' } })).toMatch(/key prefix/)
  // `motto` is an extra key, there to show that the brand comes back with everything that was
  // saved in it.
  const brand = { brand_name: 'Northwind', support_email: 'help@north.test', motto: 'kept' }
  expect(await manage(agency, 'update_agency', { brand })).toMatchObject({ agency: { brand } })
  expect(await rpc(agency.owner.token, 'agency_readiness', { p_agency_id: id })).toMatchObject({
    ready: true,
  })
  // Sets the creation two days back so that the reminder finds an agency that has been waiting.
  // The subject counts such agencies, so the expected 1 holds only while no other agency in this
  // backend waits to go live.
  await backend.database.query(
    `update agencies set created_at = app.now() - interval '2 days' where id = $1`,
    [id],
  )
  await remindOfWaitingPeople.enqueue(backend.database, {})
  await runJobs(backend)
  expect(lastMail(operator.email)?.subject).toBe('Agencies that wait for you to take them live: 1')
  // With nothing missing any more, the call now stops at the step-up code. The public branding
  // stays off until the agency is really live.
  expect(await goLive()).toBe('step_up_required')
  expect(await branding()).toEqual({ is_agency: false })

  // The code is made for this one action and this one operator. The two calls run in order: the
  // first uses the code and takes the agency live, the second needs no code because the agency is
  // live already.
  const { code } = await makeCode(backend.database, 'step-up:agency_go_live', operator.id)
  expect([await goLive(code), await goLive()]).toEqual([{ already_live: false }, { already_live: true }])
  expect(await branding()).toMatchObject({ brand_name: 'Northwind' })
  await runJobs(backend)
  for (const member of ['zoe@north.test', agency.owner.email])
    expect(lastMail(member)).toMatchObject({
      subject: 'Northwind is live',
      text: expect.stringContaining('/agency/clients'),
    })

  await inviteMerchant(agency, 'first@shop.test')
  // Mail to a merchant goes out under the agency's brand: its name as the sender, its support
  // email for replies, and a link on its own host instead of the platform's.
  expect(lastMail('first@shop.test')).toMatchObject({
    fromName: 'Northwind',
    replyTo: 'help@north.test',
    text: expect.stringContaining('http://north.merovant.test/accept-invite?token='),
  })

  const rejection = {
    action: 'reject_application',
    application_id: await apply('no@south.test'),
    reason: 'Too soon',
  }
  await edge(operator.token, 'agency-billing', rejection)
  await runJobs(backend)
  expect(lastMail('no@south.test')?.text).toContain('Too soon')
})

test('archiving a merchant who has not joined ends the invitation, until they are invited again', async () => {
  const agency = await openAgency(backend)
  const email = 'typo@shop.test'
  const { id } = await inviteMerchant(agency, email)
  const join = () => accept({ token: linkFor(email), email, store_name: 'Typo' })
  // Archiving has to end the link that was already mailed, or the merchant could still open a
  // store under an archived record.
  await manage(agency, 'upsert_client', { client_id: id, status: 'archived' })
  expect(await join()).toMatch(/no longer valid/)
  // Setting the status back does not revive the ended invitation, so it is refused. A new
  // invitation to the same address finds the archived record and returns its id instead of making
  // a second one.
  expect(await manage(agency, 'upsert_client', { client_id: id, status: 'active' })).toMatch(
    /Invite them again/,
  )
  expect(await inviteMerchant(agency, email)).toEqual({ id, emailed: true })
  expect(await join()).toMatchObject({ success: true })
  // Invited without a name.
  const detail = { p_agency_id: agency.id, p_client_id: id }
  // The record had only the address for a name, so it took over the store name on joining. A name
  // given by the agency stays, as the next test shows with Bea.
  expect(await rpc(agency.owner.token, 'agency_client_detail', detail)).toMatchObject({
    client: { name: 'Typo' },
  })
})

test('a merchant invited again after a failed mail keeps one record, and the link opens one store', async () => {
  const agency = await openAgency(backend)
  const email = 'bea@shop.test'
  // Sending a mail means pushing it to this list, so a push that throws once plays a mail server
  // that fails for the first invitation only.
  const mails = vi.spyOn(backend.mails, 'push').mockImplementationOnce(() => {
    throw new Error('The mail server is down')
  })
  const first = await inviteMerchant(agency, email, 'Bea')
  mails.mockRestore()
  // The failed mail is reported as `emailed: false` and the client record stays. The second try
  // has a leading blank and a capital letter, yet it leads to the same record. It also passes the
  // address as the name, which does not replace "Bea" in the detail read below.
  expect([first.emailed, await inviteMerchant(agency, ' Bea@shop.test')]).toEqual([
    false,
    { id: first.id, emailed: true },
  ])

  const form = { token: linkFor(email), email, store_name: 'Bea’s', country: 'Kenya', currency: 'KES' }
  // A wrong address is refused without using up the link, so the right one still works on the next
  // line. The link then opens exactly one store, and a repeat is told that it has been used.
  expect(await accept({ ...form, email: 'other@shop.test' })).toMatch(/different email/)
  expect([await accept(form), await accept(form)]).toEqual([
    { success: true, store_id: expect.any(String) },
    expect.stringMatching(/already been used/),
  ])
  const ids = { p_agency_id: agency.id }
  expect(await rpc(agency.owner.token, 'agency_client_counts', ids)).toEqual({
    live: 1,
    awaiting: 0,
    total: 1,
  })
  // Writes one sale of 12 straight into the store, so the detail has to show one order and a
  // revenue of 12.
  await backend.database.query(
    `insert into sales (store_id, total, payment_method)
     select store_id, 12, 'cash' from agency_clients where id = $1`,
    [first.id],
  )
  expect(
    await rpc(agency.owner.token, 'agency_client_detail', { ...ids, p_client_id: first.id }),
  ).toMatchObject({
    client: { name: 'Bea' },
    store: { store_name: 'Bea’s', currency: 'KES' },
    consumption: { orders: { order_count: 1, revenue: 12 } },
  })
  const merchants = () =>
    backend.client(agency.owner.token).from('agency_client_list').select('name, is_suspended')
  expect((await merchants()).data).toEqual([{ name: 'Bea', is_suspended: false }])
  // The list takes `is_suspended` from the store, so switching the store off shows at once without
  // a change to the client record.
  await backend.database.query(
    'update stores set is_active = false where id = (select store_id from agency_clients where id = $1)',
    [first.id],
  )
  expect((await merchants()).data).toEqual([{ name: 'Bea', is_suspended: true }])
  // Proves that the password sent along with the invitation became the password of the account.
  // Signing in works even though the store is switched off at this point.
  expect((await backend.client().auth.signInWithPassword({ email, password })).error).toBeNull()
})

test('merchants are led to their agency’s builder, also where a blank was pasted with its address', async () => {
  const agency = await openAgency(backend)
  const { id, token } = await openClientShop(backend, agency)
  // Saves the address as the agency and looks it up as the merchant, so what comes back is what
  // the merchant would be led to.
  const builder = async (storefront_builder_url: string) => {
    await manage(agency, 'update_agency', { brand: { storefront_builder_url } })
    return rpc(token, 'resolve_storefront_builder', { p_store_id: id })
  }
  expect(await builder(' https://build.test ')).toMatchObject([
    { url: 'https://build.test', source: 'agency' },
  ])
  // An address without https yields an empty list, and the good address saved just before does not
  // live on.
  expect(await builder('http://build.test')).toEqual([])
})

test('an invitation, a sign-up and a supplier’s invitation each equip the new store once', async () => {
  const agency = await openAgency(backend)
  const save = (name: string, input: object) =>
    rpc(agency.owner.token, name, { p_agency_id: agency.id, ...input })
  // Serves twice: as a field inside the Millinery template and as a custom field of its own. Only
  // the custom field puts "Size" into the list checked below, where the template shows up under
  // its own name.
  const size = { field_name: 'size', field_label: 'Size', field_type: 'text' }
  await save('agency_category_template_upsert', { p_name: 'Hats' })
  await save('agency_spec_template_upsert', {
    p_category_name: 'Hats',
    p_name: 'Millinery',
    p_fields: [size],
  })
  await save('agency_workflow_default_save', { p_name: 'Best sellers', p_template_key: 'tag_top_sellers' })
  await manage(agency, 'provision_custom_field', { entity_type: 'customers', ...size })
  // Prepares what the helpers do not cover: the starter onboarding, an extension that is installed
  // by default, and an open supplier application tied to this agency. The link is stored as the
  // hash of "acme", so the registration below can present the plain token.
  await backend.database.script(`
    select app.add_starter_onboarding('${agency.id}');
    insert into agency_extensions (agency_id, name, execution, install_by_default)
    values ('${agency.id}', 'CRM', 'hosted', true);
    with invite as (insert into b2b_supplier_invites (applicant_email, expires_at)
      values ('acme@shop.test', now() + interval '1 day') returning id),
    application as (insert into b2b_supplier_applications (business_name, applicant_email, vendor_type, agency_id)
      values ('Acme', 'acme@shop.test', 'supplier', '${agency.id}') returning id)
    insert into app.supplier_links select invite.id, application.id, '${hashOfLink('acme')}' from invite, application`)
  await inviteMerchant(agency, 'cy@shop.test')
  await accept({ token: linkFor('cy@shop.test'), email: 'cy@shop.test', store_name: 'Cy' })
  // This is the sign-up of the three ways; the invitation was accepted just above and the supplier
  // registers next.
  await openClientShop(backend, agency)
  const supplier = { action: 'register', token: 'acme', name: 'Al', store_name: 'Acme', password }
  await edge(backend.keys.anon, 'b2b-supplier-onboarding', supplier)
  // Puts the names from five tables into one sorted list per store, so a missing item and a
  // doubled one both break the comparison. The left join keeps a client record without a store,
  // which would then fail on `setup_complete`.
  const stores = await backend.database.query<{ email: string }>(
    `select c.contact_email as email, s.setup_complete, to_json(array(
       select name from categories where store_id = s.id
       union all select name from specification_templates where store_id = s.id
       union all select field_label from custom_field_definitions where store_id = s.id
       union all select name from merchant_extensions where store_id = s.id
       union all select name from automation_workflows where store_id = s.id order by 1)) as given
     from agency_clients c left join stores s on s.id = c.store_id where c.agency_id = $1`,
    [agency.id],
  )
  // Array lengths have to match as well, so this also proves that the three ways made three client
  // records and no more.
  expect(stores).toMatchObject(
    Array(3).fill({ setup_complete: true, given: ['Best sellers', 'CRM', 'Hats', 'Millinery', 'Size'] }),
  )
  // The welcome goes out with the jobs. Filtering by address and subject catches a second copy,
  // which a look at the latest mail alone would miss.
  await runJobs(backend)
  for (const { email } of stores)
    expect(
      backend.mails.filter(({ to, subject }) => to === email && subject === 'Welcome to Studio'),
    ).toHaveLength(1)
})

test('deleting an invited merchant’s store takes its client record and invitation along', async () => {
  const agency = await openAgency(backend)
  await inviteMerchant(agency, 'gone@shop.test')
  await accept({ token: linkFor('gone@shop.test'), email: 'gone@shop.test', store_name: 'Gone' })
  // The row is deleted straight in the database and no jobs run afterwards, so the invitation has
  // to go with this one statement.
  await backend.database.query('delete from stores where agency_id = $1', [agency.id])
  expect(await rpc(agency.owner.token, 'list_agency_invitations', { p_agency_id: agency.id })).toEqual([])
})

test('only owners touch owners and sections, and the last owner stays', async () => {
  const agency = await openAgency(backend)
  const { owner } = agency
  const [admin, other] = [
    await addAgencyMember(backend, agency, 'admin'),
    await addAgencyMember(backend, agency, 'admin'),
  ]
  // Each row holds who acts, the end of the function name, whom it concerns, further arguments,
  // and the expected refusal or null. The rows build on each other, so their order matters.
  // `other` becomes a member, is narrowed by the owner to support and merchants, and stays so when
  // promoted to admin, hence the refusal for want of the Team section. In the last row `admin` has
  // just been removed and so is no longer a member at all.
  const cases: [typeof owner, string, typeof owner, object, RegExp | null][] = [
    [admin, 'set', admin, { p_role: 'owner' }, /Only an owner/],
    [admin, 'remove', owner, {}, /Only an owner/],
    [admin, 'set', other, { p_role: 'member' }, null],
    [admin, 'capabilities_set', other, { p_capabilities: ['support', 'merchants'] }, null],
    [admin, 'capabilities_set', other, { p_capabilities: ['team'] }, /Only an owner/],
    // What an owner has narrowed stays narrow through a promotion.
    [owner, 'capabilities_set', other, { p_capabilities: ['support', 'merchants'] }, null],
    [admin, 'capabilities_set', other, { p_capabilities: null }, null],
    [admin, 'set', other, { p_role: 'admin' }, null],
    [other, 'remove', admin, {}, /Team section/],
    [admin, 'set', other, { p_role: 'member' }, null],
    [owner, 'capabilities_set', other, { p_capabilities: ['team'] }, null],
    [owner, 'set', owner, { p_role: 'admin' }, /at least one owner/],
    [owner, 'remove', owner, {}, /at least one owner/],
    [owner, 'remove', admin, {}, null],
    [admin, 'remove', other, {}, /member of the agency/],
  ]
  for (const [actor, change, member, more, refusal] of cases) {
    const body = { p_agency_id: agency.id, p_user_id: member.id, ...more }
    // A null in the table stays null here and matches the empty answer of a change that went
    // through. The change is passed as the label, so a failure says which function it was.
    expect(await rpc(actor.token, `agency_member_${change}`, body), change).toEqual(
      refusal && expect.stringMatching(refusal),
    )
  }
  // Shows what all the rows add up to: the owner is untouched, `other` ends as a member with the
  // team section, and the removed admin is gone.
  expect(await rpc(owner.token, 'list_agency_members', { p_agency_id: agency.id })).toMatchObject([
    { role: 'owner', capabilities: ['all'] },
    { role: 'member', capabilities: ['team'] },
  ])
})

test('an admin whom an owner has narrowed lets nobody open more than they can', async () => {
  const agency = await openAgency(backend)
  const narrowed = await addAgencyMember(backend, agency, 'admin', { sections: ['team'] })
  // Uses a new member for every try, so an earlier promotion cannot influence a later one. Without
  // sections the member has the usual ones of that role.
  const promote = async (token: string, sections?: string[]) => {
    const { id } = await addAgencyMember(backend, agency, 'member', { sections })
    return rpc(token, 'agency_member_set', { p_agency_id: agency.id, p_user_id: id, p_role: 'admin' })
  }
  const invite = (token: string, role: string) =>
    manage(agency, 'invite', { kind: 'member', email: `${role}@new.example`, role }, token)
  const refusal = expect.stringMatching(/Only an owner/)
  // Somebody who holds only the team section may promote only a member who is held to that section
  // too. A member with no set sections would gain more as an admin, and one with team and branding
  // already has a section that the promoter lacks.
  expect(await promote(narrowed.token)).toEqual(refusal)
  expect(await promote(narrowed.token, ['team', 'branding'])).toEqual(refusal)
  expect(await promote(narrowed.token, ['team'])).toBeNull()
  expect(await promote(agency.owner.token)).toBeNull()

  const { id: p_user_id } = await addAgencyMember(backend, agency, 'admin')
  // Sets the role that the person already has, so only the status changes. Switching off takes
  // access away and is open to the narrowed admin, but switching back on would hand out all that a
  // full admin can do, so it needs the owner.
  const keep = (token: string, p_status: string) =>
    rpc(token, 'agency_member_set', { p_agency_id: agency.id, p_user_id, p_role: 'admin', p_status })
  expect(await keep(narrowed.token, 'inactive')).toBeNull()
  expect(await keep(narrowed.token, 'active')).toEqual(refusal)
  expect(await keep(agency.owner.token, 'active')).toBeNull()

  // Even a plain member is too much here: that role comes with merchants and support, neither of
  // which the narrowed admin holds.
  for (const role of ['admin', 'member']) {
    expect(await invite(narrowed.token, role), role).toEqual(refusal)
    expect(await invite(agency.owner.token, role)).toMatchObject({ emailed: true })
  }
  // Holds the team section plus both sections that a member gets, so this admin can invite members
  // without giving away more than they have.
  const broader = await addAgencyMember(backend, agency, 'admin', {
    sections: ['team', 'merchants', 'support'],
  })
  expect(await invite(broader.token, 'member')).toMatchObject({ emailed: true })
})

test('a request for wholesale is open once, and only its own agency withdraws it', async () => {
  const [agency, rival] = [await openAgency(backend), await openAgency(backend)]
  const body = { p_store_id: (await openClientShop(backend, agency)).id, p_vendor_type: 'distributor' }
  const request = () => rpc(agency.owner.token, 'agency_request_b2b_conversion', body)
  const { id } = await request()
  const withdraw = ({ owner }: TestAgency) =>
    rpc(owner.token, 'agency_withdraw_b2b_conversion', { p_request_id: id })
  // The rival's attempt has to leave the request open, which the refusal of a second request on
  // the next line confirms. Only after its own agency withdraws can a new one be made.
  expect(await withdraw(rival)).toMatch(/member of the agency/)
  expect(await request()).toBe('request_already_open')
  await withdraw(agency)
  expect(await request()).toMatchObject({ status: 'pending' })
})

test('a request for wholesale that a store takes along from its agency can still be granted', async () => {
  const agency = await openAgency(backend)
  const shop = await openClientShop(backend, agency)
  const { token } = await addOperator(backend)
  const { id: p_request_id } = await rpc(agency.owner.token, 'agency_request_b2b_conversion', {
    p_store_id: shop.id,
    p_vendor_type: 'distributor',
  })
  // Puts the request into the state of waiting for an answer before the store leaves the agency,
  // so the approval has to work from there and without the agency.
  await rpc(token, 'brellix_request_conversion_clarification', { p_request_id, p_reason: 'Who buys?' })
  await backend.database.query('update stores set agency_id = null where id = $1', [shop.id])
  await rpc(token, 'brellix_review_b2b_conversion', { p_request_id, p_decision: 'approved' })
  // The decision is checked on the store itself, because a call that was refused would only have
  // returned a text that nobody looks at here.
  expect(await backend.database.query('select b2b_enabled from stores where id = $1', [shop.id])).toEqual([
    { b2b_enabled: true },
  ])
  await runJobs(backend)
  expect(backend.mails).toContainEqual(
    expect.objectContaining({ subject: expect.stringContaining('Wholesale is on for') }),
  )
})

test('an agency hears that the platform has suspended its merchant', async () => {
  const agency = await openAgency(backend)
  const { id: p_store_id } = await openClientShop(backend, agency)
  const body = { p_store_id, p_action: 'suspend', p_reason: 'Fakes' }
  // The operator's action names only the store; the mail still has to find the owner of the agency
  // that the store belongs to.
  await rpc((await addOperator(backend)).token, 'merchant_enforcement_set', body)
  await runJobs(backend)
  expect(lastMail(agency.owner.email)?.subject).toMatch(/has been suspended$/)
})

test('an agency sees whether a merchant asked for wholesale without it, since the decision is mailed to whoever asked', async () => {
  const agency = await openAgency(backend)
  const shops = [await openClientShop(backend, agency), await openClientShop(backend, agency)] as const
  const ask = (token: string, name: string, { id }: { id: string }) =>
    rpc(token, name, { p_store_id: id, p_vendor_type: 'distributor' })
  // The same wish comes in two ways: for the first store from the agency, for the second from the
  // merchant.
  await ask(agency.owner.token, 'agency_request_b2b_conversion', shops[0])
  await ask(shops[1].token, 'b2b_request_conversion', shops[1])
  const askedBy = async ({ id }: { id: string }) => {
    // The detail is asked for by client record, while the shops are known by their store, so the
    // record is looked up first. An `agency_id` of null in the request then means that the
    // merchant asked without the agency.
    const [client] = await backend.database.query('select id from agency_clients where store_id = $1', [id])
    const ids = { p_agency_id: agency.id, p_client_id: client?.id }
    return (await rpc(agency.owner.token, 'agency_client_detail', ids)).conversion_request.agency_id
  }
  expect([await askedBy(shops[0]), await askedBy(shops[1])]).toEqual([agency.id, null])
})

test('an agency reads its merchants’ requests, and replies to its own alone', async () => {
  const [agency, rival] = [await openAgency(backend), await openAgency(backend)]
  const shop = await openClientShop(backend, agency)
  const { token } = await addAgencyMember(backend, agency, 'member')
  const desk = (by: string, action: string, more = {}) =>
    edge(by, 'manage-support-tickets', { action, ...more })
  await desk(shop.token, 'create', { storeId: shop.id, subject: 'Till', message: 'Stuck' })
  await desk(token, 'create_agency', { subject: 'Payouts', message: 'Late' })
  // `list_agency_own` holds what the agency itself asked the platform, while `list_agency` holds
  // the tickets of its merchants. The two tickets made above must each turn up in the right list.
  const [own] = (await desk(token, 'list_agency_own')).tickets
  expect(own).toMatchObject({ subject: 'Payouts', last_reply: null })
  // The text has an angle bracket, an ampersand and a line break, and it must come back exactly as
  // written, neither escaped nor flattened.
  const reply = { ticket_id: own.frappe_ticket_id, message: 'a < b\n& c' }
  // Another agency is told that the ticket does not exist, so the answer does not reveal that the
  // number belongs to somebody else.
  expect(await desk(rival.owner.token, 'reply_agency', reply)).toMatch(/does not exist/)
  await desk(token, 'reply_agency', reply)
  expect(await desk(token, 'list_agency_own')).toMatchObject({ tickets: [{ last_reply: reply.message }] })
  expect(await desk(rival.owner.token, 'list_agency')).toEqual({ tickets: [] })

  const owed = async () => (await desk(token, 'list_agency')).tickets[0]
  expect(await owed()).toMatchObject({
    subject: 'Till',
    merchant_name: 'Client',
    escalation_reason: 'platform_fault',
  })
  // A support email decides who owes the merchant an answer. Without one the ticket counted as
  // `platform_fault`; with one the same ticket turns into `merchant_operational`, without being
  // written to in between.
  await backend.database.query(`update agencies set brand = '{"support_email": "us@a.test"}' where id = $1`, [
    agency.id,
  ])
  expect(await owed()).toMatchObject({ status: 'Open', escalation_reason: 'merchant_operational' })
  // Marking the ticket as answered clears the reason, and the merchant's next message brings both
  // the open status and the reason back. That message reuses this object for the ticket number,
  // and the `is_answered` that goes along does not keep the ticket closed.
  const answered = { ticket_id: (await owed()).frappe_ticket_id, is_answered: true }
  expect(await desk(rival.owner.token, 'answered_agency', answered)).toMatch(/does not exist/)
  await desk(token, 'answered_agency', answered)
  expect(await owed()).toMatchObject({ status: 'Replied', escalation_reason: null })
  await desk(shop.token, 'reply', { ...answered, storeId: shop.id, message: 'Still stuck' })
  expect(await owed()).toMatchObject({ status: 'Open', escalation_reason: 'merchant_operational' })
  expect((await desk((await addOperator(backend)).token, 'list_operator')).tickets).toContainEqual(
    expect.objectContaining({ subject: 'Payouts', ticket_kind: 'agency', owed_by: 'mv' }),
  )
})

test('a custom domain is active only when its DNS records are in place', async () => {
  const agency = await openAgency(backend)
  const domains = (body: object, { owner, id } = agency) =>
    edge(owner.token, 'agency-domains', { agency_id: id, ...body })
  const add = (host: string) => domains({ action: 'add', host })
  // Without a target to point domains at, none can be added. The setting made on the next line
  // stays in the shared backend for the tests that follow.
  expect(await add('app.north.example')).toMatch(/not_configured/)
  backend.settings.agencyDomainTarget = 'edge.example'
  // The first two are the platform's own domain and a host below it. The third is refused for its
  // first part alone, as app.north.example on the same domain is accepted next.
  for (const host of ['merovant.test', 'x.merovant.test', 'shop.north.example'])
    expect(await add(host)).toMatch(/reserved/)
  await add('App.North.example')
  // Looks for the host in lower case although it was added with capitals, so this finds a row only
  // if the host is normalised on the way in. The proof is the value the agency has to publish as a
  // TXT record.
  const stored = async () =>
    (
      await backend.database.query<{ id: string; status: string; proof: string }>(
        `select id, status, dcv_records #>> '{0,value}' as proof from agency_domains where host = 'app.north.example'`,
      )
    )[0]
  const { id: domain_id, proof = '' } = (await stored()) ?? {}
  const [texts, addresses] = [vi.spyOn(dns, 'resolveTxt'), vi.spyOn(dns, 'resolve4')]
  // No alias exists for now, so whether the domain leads to the target depends on the addresses
  // alone.
  const aliases = vi.spyOn(dns, 'resolveCname').mockRejectedValue({ code: dns.NODATA })
  for (const [answer, leadsTo, status] of [
    [dns.NOTFOUND, '192.0.2.1', 'pending'],
    ['another', '192.0.2.1', 'failed'],
    [proof, '192.0.2.9', 'verifying'],
    [proof, '192.0.2.1', 'active'],
    [dns.TIMEOUT, '192.0.2.9', 'active'],
    // The record that proved it has been tidied away.
    [dns.NOTFOUND, '192.0.2.1', 'active'],
    [proof, '192.0.2.1', 'active'],
  ] as const) {
    // The DNS error codes begin with a capital E, as in ENOTFOUND, and are thrown; anything else
    // is returned as the text of a record. A row with a text that starts with E would therefore be
    // taken for an error.
    if (answer.startsWith('E')) texts.mockRejectedValue({ code: answer })
    else texts.mockResolvedValue([[answer]])
    addresses.mockImplementation(async (host) => [host === 'edge.example' ? '192.0.2.1' : leadsTo])
    await domains({ action: 'refresh', domain_id })
    expect((await stored())?.status).toBe(status)
  }
  const rival = await openAgency(backend)
  expect(await domains({ action: 'remove', domain_id }, rival)).toMatch(/no such domain/)
  // While the domain is active for one agency, another cannot even add it. This changes below,
  // once the first agency has lost it.
  expect(await domains({ action: 'add', host: 'app.north.example' }, rival)).toMatch(/already been added/)

  // A target that is balanced over changing addresses is known by its name.
  addresses.mockImplementation(async (host) => [host === 'edge.example' ? '192.0.2.1' : '192.0.2.2'])
  aliases.mockResolvedValue(['edge.example'])
  await domains({ action: 'refresh', domain_id })
  expect((await stored())?.status).toBe('active')
  aliases.mockRejectedValue({ code: dns.NODATA })

  // Once the domain leads elsewhere, the next check takes it from the agency, and whoever has it now can prove that.
  const holder = async () =>
    (
      await backend.database.query<{ agency_id: string }>(
        `select agency_id from agency_domains where host = 'app.north.example' and status = 'active'`,
      )
    ).map((row) => row.agency_id)
  texts.mockResolvedValue([[proof]])
  addresses.mockImplementation(async (host) => [host === 'edge.example' ? '192.0.2.1' : '192.0.2.9'])
  // Moves the clock far enough for the scheduled check to come due again, then runs it. Each call
  // is one round, and what the mocked DNS answers at that moment decides who holds the domain.
  const check = async () => {
    await moveClock(backend, '11 minutes')
    await runJobs(backend, { schedules: [checkDomainsSchedule] })
  }
  expect(await holder()).toEqual([agency.id])
  await check()
  expect(await holder()).toEqual([])
  const news = backend.mails.filter(({ subject }) => subject.startsWith('app.north.example no longer'))
  // One mail, and to the agency's owner: the loss is told once.
  expect(news.map(({ to }) => to)).toEqual([agency.owner.email])
  await domains({ action: 'add', host: 'app.north.example' }, rival)
  const [claim] = await backend.database.query<{ proof: string }>(
    `select dcv_records #>> '{0,value}' as proof from agency_domains where host = 'app.north.example' and agency_id = $1`,
    [rival.id],
  )
  // The rival has a proof of its own, so publishing it wins the domain for the rival while the
  // first agency's proof is gone from DNS.
  texts.mockResolvedValue([[claim?.proof ?? '']])
  addresses.mockResolvedValue(['192.0.2.1'] as never)
  await check()
  expect(await holder()).toEqual([rival.id])
  // The first agency's row still exists and the address is right, but the published record is the
  // rival's. A refresh must not take the domain back on the address alone.
  await domains({ action: 'refresh', domain_id })
  expect(await holder()).toEqual([rival.id])

  // The first agency has the domain again: its record outweighs one that is gone.
  texts.mockImplementation(async () => [[proof]])
  // The check also looks at domains that are not active, which is how the first agency gets its
  // own back without asking for a refresh.
  await check()
  expect(await holder()).toEqual([agency.id])

  // Hands over a copy of the settings with another suffix, so the shared backend keeps its own.
  // The agency's platform host moves to the new suffix, and the custom domain stays as it is.
  await followAgencySuffix({
    ...backend,
    settings: { ...backend.settings, client: { agencyDomain: 'moved.test' } },
  })
  expect(
    await backend.database.query('select host from agency_domains where agency_id = $1 order by kind', [
      agency.id,
    ]),
  ).toEqual([{ host: 'app.north.example' }, { host: `${agency.slug}.moved.test` }])
})

test('somebody who signed up without a name joins the team under the one that they give', async () => {
  const [agency, email] = [await openAgency(backend), 'una@team.test']
  // The account exists before the invitation and has no name, so "Una" in the member list can only
  // come from the form sent with the acceptance.
  await backend.client().auth.signUp({ email, password })
  await manage(agency, 'invite', { kind: 'member', email, role: 'member' })
  await accept({ token: linkFor(email), name: 'Una' })
  expect(await rpc(agency.owner.token, 'list_agency_members', { p_agency_id: agency.id })).toContainEqual(
    expect.objectContaining({ email, name: 'Una' }),
  )
})

test('a team invitation is for its address alone, and ends when resent, revoked or late', async () => {
  const agency = await openAgency(backend)
  const { token } = agency.owner
  const invite = (email: string, role = 'member', by = token) =>
    manage(agency, 'invite', { kind: 'member', email, role }, by)
  // The list starts with the newest invitation, so this gives the one that was sent last.
  const latest = async () => (await rpc(token, 'list_agency_invitations', { p_agency_id: agency.id }))[0]
  expect(
    await invite('x@team.test', 'owner', (await addAgencyMember(backend, agency, 'admin')).token),
  ).toMatch(/Only an owner/)

  // Somebody with an account elsewhere who is invited here. The same link is tried three times:
  // without signing in, as the inviting owner, and as the person invited. The first two are turned
  // away without using it up, so the third succeeds.
  const knownOwner = (await openAgency(backend)).owner
  await invite(knownOwner.email)
  const link = { token: linkFor(knownOwner.email) }
  expect([await accept(link), await accept(link, token), await accept(link, knownOwner.token)]).toEqual([
    'account_exists_sign_in',
    'invitation_email_mismatch',
    { success: true },
  ])

  await invite('dee@team.test')
  const old = linkFor('dee@team.test')
  const p_invite_id = (await latest()).id
  expect(await rpc(knownOwner.token, 'resend_agency_invitation', { p_invite_id })).toMatch(/sign-in code/)
  // The new mail is queued, so the jobs have to run before its link can be read. The old link
  // stops working, and the new one works only until the invitation is revoked.
  await rpc(token, 'resend_agency_invitation', { p_invite_id })
  await runJobs(backend)
  expect(await accept({ token: old })).toMatch(/no longer valid/)
  await rpc(token, 'revoke_agency_invitation', { p_invite_id })
  // A revoked invitation stays in the list. It counts two mails, the first one and the one that
  // was resent.
  expect(await latest()).toMatchObject({ status: 'revoked', sent_count: 2 })
  expect(await accept({ token: linkFor('dee@team.test') })).toMatch(/no longer valid/)

  await invite('eve@team.test')
  // Fifteen days are past the time an invitation lasts. Both the link and the list have to say so,
  // although nobody has tried the link before.
  await moveClock(backend, '15 days')
  expect([await accept({ token: linkFor('eve@team.test') }), (await latest()).status]).toEqual([
    'expired',
    'expired',
  ])
})

test('who leaves the team, or may no longer invite to it, leaves no way in behind', async () => {
  const agency = await openAgency(backend)
  const { token } = agency.owner
  // Three admins who each lose their rights in another way below: one is removed, one becomes a
  // member, one keeps the role with fewer sections.
  const [dismissed, demoted, narrowed] = [
    await addAgencyMember(backend, agency, 'admin'),
    await addAgencyMember(backend, agency, 'admin'),
    await addAgencyMember(backend, agency, 'admin'),
  ]
  // Reads the link right after inviting and returns it in the shape that `accept` takes, so the
  // links can be tried after the changes.
  const invite = async (email: string, by: string, role = 'admin') => {
    await manage(agency, 'invite', { kind: 'member', email, role }, by)
    return { token: linkFor(email) }
  }
  const ownSecondAddress = await invite('second@team.test', dismissed.token)
  const friend = await invite('friend@team.test', demoted.token)
  const colleague = await invite('colleague@team.test', token)
  const [broader, helper] = [
    await invite('broader@team.test', narrowed.token),
    await invite('helper@team.test', narrowed.token, 'member'),
  ]
  const { client } = await manage(agency, 'upsert_client', {
    name: 'Shop',
    contact_email: 'shop@client.test',
  })
  const merchant = { kind: 'client', email: 'shop@client.test', client_id: client.id }
  // Sent by the admin who is removed next, to show that an invitation to a merchant belongs to the
  // agency and outlives whoever sent it.
  await manage(agency, 'invite', merchant, dismissed.token)

  const member = { p_agency_id: agency.id, p_user_id: dismissed.id }
  await rpc(token, 'agency_member_remove', member)
  await rpc(token, 'agency_member_set', { ...member, p_user_id: demoted.id, p_role: 'member' })
  await rpc(token, 'agency_member_capabilities_set', {
    ...member,
    p_user_id: narrowed.id,
    p_capabilities: ['team', 'merchants', 'support'],
  })
  // These three were invited as admins by somebody who may no longer do that, so their links have
  // to end with the change.
  for (const link of [ownSecondAddress, friend, broader])
    expect(await accept(link)).toMatch(/no longer valid/)
  // The narrowed admin still holds team, merchants and support, which is enough to invite a
  // member, so this link survives. The colleague was invited by the owner, whose rights never
  // changed.
  expect(await accept(helper)).toEqual({ success: true })
  expect(await accept(colleague)).toEqual({ success: true })
  expect(
    await accept({ token: linkFor('shop@client.test'), email: 'shop@client.test', store_name: 'Shop' }),
  ).toMatchObject({ success: true })
})

test('a merchant hears of whoever leaves the agency and stays in the store, and only then', async () => {
  const { database } = backend
  const agency = await openAgency(backend)
  const [shop, other] = [await openClientShop(backend, agency), await openClientShop(backend, agency)]
  const [mary, sam] = [
    await addAgencyMember(backend, agency, 'admin'),
    await addAgencyMember(backend, agency, 'member'),
  ]
  const admit = 'insert into user_stores (user_id, store_id, role, is_active) values ($1, $2, $3, $4)'
  // Mary can get into the first store, while her access to the second is switched off. No news
  // about her should therefore reach the second one.
  await database.query(admit, [mary.id, shop.id, 'admin', true])
  await database.query(admit, [mary.id, other.id, 'admin', false])
  // Sam is in neither store himself, but an app registered under his account is connected to the
  // second. That is a way in too, and the mail has to name the app.
  await database.query(
    `with app as (insert into mv_connect_clients (applicant_user_id, client_id, name, redirect_uris, allowed_scopes)
       values ($1, 'sams-app', 'Stock Sync', '{}', '{}') returning client_id)
     insert into mv_connect_sessions (store_id, client_id) select $2, client_id from app`,
    [sam.id, other.id],
  )
  const p_agency_id = agency.id
  // Mary leaves, returns and leaves again, which makes two mails. Removing her afterwards adds
  // none, because she was already inactive.
  for (const p_status of ['inactive', 'active', 'inactive'])
    await rpc(agency.owner.token, 'agency_member_set', {
      p_agency_id,
      p_user_id: mary.id,
      p_role: 'admin',
      p_status,
    })
  for (const p_user_id of [mary.id, sam.id])
    await rpc(agency.owner.token, 'agency_member_remove', { p_agency_id, p_user_id })
  // Reads the queued jobs instead of the sent mails, since no jobs have run and the store's id is
  // kept with the job.
  const mails = await database.query(
    `select store_id, payload ->> 'text' as text from app.jobs where payload ->> 'subject' like '%still reach%' order by created_at`,
  )
  const news = { store_id: shop.id, text: expect.stringContaining('among the people') }
  // Two mails to the first store for Mary's two departures, then one to the second for Sam's app.
  // The exact comparison also rules out any mail for her return.
  expect(mails).toEqual([news, news, { store_id: other.id, text: expect.stringContaining('Stock Sync') }])
})
