/*
 * Checks, against one shared test backend, what an agency hands to its merchants: default workflow
 * rules, control over running workflows, and branded or timed mails. The tests open their own
 * agencies and shops and pick mails by recipient, so what other tests leave behind doesn't disturb
 * them. Requests go in with a user's token, while direct queries set up state that the test needs.
 * Time is advanced with `moveClock` and queued work is carried out by `runJobs`, so a mail can be
 * asserted only after those calls.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAgency, openClientShop, type TestAgency } from '../../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { postAs } from '../../testing/post-as.ts'
import { unsubscribe } from '../mail/unsubscribe.ts'
import { saveWorkflow } from '../workflows/save-workflow.ts'
import { onboardingMoments } from './onboarding.jobs.ts'

const DAY = 86_400

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/**
 * The input is spread after `p_agency_id`, so a key of that name in it would win. A status of 400
 * or more becomes a thrown error with the body's message, which is what `rejects.toThrow` matches
 * below.
 */
async function call({ id, owner }: TestAgency, procedure: string, input: object = {}) {
  const { status, body } = await postAs(backend, owner.token, `rest/v1/rpc/${procedure}`, {
    p_agency_id: id,
    ...input,
  })
  if (status >= 400) throw new Error(body.message)
  return body
}

/**
 * `more` comes last, so a test can replace the template key, or pass `p_id` to change an existing
 * rule instead of adding one.
 */
const saveRule = (agency: TestAgency, p_name: string, more: object = {}) =>
  call(agency, 'agency_workflow_default_save', { p_name, p_template_key: 'tag_top_sellers', ...more })

/**
 * Filters the mails present at the moment of the call, so it has to be called again after further
 * jobs have run.
 */
const mailsTo = ({ email }: { email: string }) => backend.mails.filter(({ to }) => to === email)
const subjectsTo = (shop: { email: string }) => mailsTo(shop).map(({ subject }) => subject)
const addProduct = (shop: { id: string }) =>
  backend.database.query(`insert into products (store_id, name) values ($1, 'Mug')`, [shop.id])

/**
 * The clock moves first, because the jobs decide by it what is due. Moves add up: 47 hours and
 * then 2 hours leave the clock 49 hours on.
 */
async function after(time: string) {
  await moveClock(backend, time)
  await runJobs(backend, { schedules: [onboardingMoments] })
}

test('a new store gets its own copies of the rules that are handed out', async () => {
  const agency = await openAgency(backend)
  const keptRule = await saveRule(agency, 'Best sellers', { p_interval_hours: 72 })
  const paused = await saveRule(agency, 'Paused')
  const rules = () => backend.client(agency.owner.token).from('agency_workflow_defaults')
  // Switched off before the shop opens, so that only the first rule is there to be handed out.
  await rules().update({ enabled: false }).eq('id', paused.id).throwOnError()
  const shop = await openClientShop(backend, agency)

  // Renaming and then deleting the rule after the shop has opened proves that the store holds a
  // copy: the old name and the 72 hours must survive both.
  await saveRule(agency, 'Renamed', { p_id: keptRule.id })
  await rules().delete().eq('id', keptRule.id).throwOnError()
  // `toMatchObject` also compares the length of arrays, so the single entry shows that the paused
  // rule was not copied.
  expect(await call(agency, 'agency_merchant_workflows')).toMatchObject([
    { store_id: shop.id, name: 'Best sellers', interval_hours: 72, authored_by: 'agency', enabled: true },
  ])
})

test('a rule that no store could take is refused, and so is a ninth', async () => {
  const agency = await openAgency(backend)
  await expect(saveRule(agency, 'x'.repeat(121))).rejects.toThrow('120 characters')
  await expect(saveRule(agency, 'Sweep', { p_template_key: 'seo_sweep' })).rejects.toThrow('336 to 2160')
  const { id } = await saveRule(agency, 'First')
  // The id exists, but under the first agency. Another agency must get the same answer as for a
  // deleted rule.
  await expect(saveRule(await openAgency(backend), 'Ours', { p_id: id })).rejects.toThrow('no longer exists')
  // `First` is the first rule and the loop adds numbers 2 to 8, which makes eight. The refused
  // attempts above must not have used up a place.
  for (let n = 2; n <= 8; n++) await saveRule(agency, `Rule ${n}`)
  await expect(saveRule(agency, 'Ninth')).rejects.toThrow('up to 8')
})

test('the agency lifts its own pause, but never the merchant’s', async () => {
  const agency = await openAgency(backend)
  await saveRule(agency, 'Best sellers')
  const shop = await openClientShop(backend, agency)
  const [{ workflow_id }] = await call(agency, 'agency_merchant_workflows')
  // Returns the client's answer without throwing, so that both `error` and `data` can be checked.
  // Without a second argument it acts as the agency's owner.
  const act = (p_action: string, { token } = agency.owner) =>
    backend.client(token).rpc('agency_set_merchant_workflow', { p_workflow_id: workflow_id, p_action })

  // 42501 is PostgreSQL's code for insufficient privilege. The workflow must also outlive this
  // attempt, since the next steps pause and resume it.
  expect((await act('delete', (await openAgency(backend)).owner)).error?.code).toBe('42501')
  await act('pause')
  expect(await call(agency, 'agency_merchant_workflows')).toMatchObject([{ paused_by: 'agency' }])
  await act('resume')
  expect(await call(agency, 'agency_merchant_workflows')).toMatchObject([{ enabled: true, paused_by: null }])

  // Uses the shop's token, not the agency's, so that the pause counts as the merchant's own.
  await backend
    .client(shop.token)
    .from('automation_workflows')
    .update({ enabled: false })
    .eq('id', workflow_id)
    .throwOnError()
  // Pausing is refused too, not just resuming, so the agency can't turn the merchant's pause into
  // one that it may lift. The refusal arrives as data, not as an error.
  for (const action of ['pause', 'resume'])
    expect((await act(action)).data).toEqual({ ok: false, reason: 'paused_by_merchant' })
  expect(await call(agency, 'agency_merchant_workflows')).toMatchObject([
    { enabled: false, paused_by: 'merchant' },
  ])
})

test('an agency cannot start what the assistant left for the merchant to check', async () => {
  const agency = await openAgency(backend)
  const shop = await openClientShop(backend, agency)
  const { id } = await saveWorkflow(backend.database, shop.id, {
    template_key: 'tag_top_sellers',
    paused_reason: 'Check it first',
  })
  const { data } = await backend
    .client(agency.owner.token)
    .rpc('agency_set_merchant_workflow', { p_workflow_id: id, p_action: 'resume' })
  // No merchant paused this workflow, yet the agency gets the same refusal, so a pause with a
  // stored reason is also the merchant's to lift.
  expect(data).toEqual({ ok: false, reason: 'paused_by_merchant' })
})

test('the platform writes to the agency’s merchants in its name, and links to its address', async () => {
  const agency = await openAgency(backend)
  const shop = await openClientShop(backend, agency)
  await backend.database.query(`select app.notify_merchant($1, 'merchant_reactivated')`, [shop.id])
  await runJobs(backend)
  // The shop may have had earlier mails, so the last one counts. Matching from `//` leaves the
  // scheme open.
  expect(backend.mails.findLast(({ to }) => to === shop.email)).toMatchObject({
    fromName: 'Studio',
    text: expect.stringContaining(`//${agency.host}`),
  })
  // The reply to this one must reach the operator.
  await backend.database.query(`select app.notify_merchant($1, 'wholesale_needs_clarification')`, [shop.id])
  await runJobs(backend)
  expect(backend.mails.findLast(({ to }) => to === shop.email)).toMatchObject({
    fromName: expect.not.stringMatching('Studio'),
    replyTo: expect.stringMatching(/^support@/),
  })
})

test('merchants are welcomed under the brand, and nudged only while they need and want it', async () => {
  const agency = await openAgency(backend)
  await backend.database.query(
    `update agencies set brand = '{"brand_name": "Northwind", "support_email": "help@northwind.test"}' where id = $1`,
    [agency.id],
  )
  await backend.database.query('select app.add_starter_onboarding($1)', [agency.id])
  // The markup in the name lets the assertions below compare the plain text, which keeps it, with
  // the HTML, which must not contain it as a tag.
  const idle = await openClientShop(backend, agency, '<b>Idle')
  const busy = await openClientShop(backend, agency)
  await backend.database.query('update users set name = null where id = $1', [busy.ownerId])
  const leaving = await openClientShop(backend, agency)
  await runJobs(backend)
  const [welcome] = mailsTo(idle)
  expect(welcome).toMatchObject({ fromName: 'Northwind', replyTo: 'help@northwind.test' })
  // `[^]+` also runs across line breaks, which a dot would not, and `[:\d]*` lets a port follow
  // the host.
  expect(welcome?.text).toMatch(new RegExp(`<b>Idle is ready[^]+//${agency.host}[:\\d]*/dashboard`))
  expect(welcome?.html).not.toMatch(/<b>|Merovant/)
  expect(mailsTo(busy)[0]?.text).toMatch(/^Hi Client,/)

  // The minus operator drops one key from the JSON and keeps the brand name, so only the reply
  // address falls back.
  await backend.database.query(`update agencies set brand = brand - 'support_email' where id = $1`, [
    agency.id,
  ])
  const late = await openClientShop(backend, agency)
  await runJobs(backend)
  expect(mailsTo(late)).toMatchObject([{ replyTo: expect.stringMatching(/^support@/) }])

  // From here the three shops differ: `busy` has a product and needs no nudge, `leaving` has
  // unsubscribed, and only `idle` should get the second mail.
  await addProduct(busy)
  await unsubscribe(backend, /token=(\S+)/.exec(mailsTo(leaving)[0]?.text ?? '')?.[1] ?? '', 'onboarding')
  await after('47 hours')
  expect(subjectsTo(idle)).toEqual(['Welcome to Northwind'])
  await after('2 hours')
  expect(subjectsTo(idle)).toEqual(['Welcome to Northwind', 'Add your first product'])
  expect([busy, leaving].map(subjectsTo)).toEqual([['Welcome to Northwind'], ['Welcome to Northwind']])
})

test('a payment method that is an app counts as connected', async () => {
  const agency = await openAgency(backend)
  const shop = await openClientShop(backend, agency)
  const milestones = () =>
    backend.database.query('select ends_condition from app.store_milestones where store_id = $1', [shop.id])
  expect(await milestones()).toEqual([])
  // One statement adds the app and selects it, passing the generated id along. The empty result
  // before it shows that the milestone comes from this selection.
  await backend.database.query(
    `with app as (
       insert into merchant_extensions (store_id, name, enabled, tier, kind, provides, execution, is_sync)
       values ($1, 'Local Pay', true, 'function', 'payment_adapter', 'PaymentProvider', 'remote', true) returning id)
     insert into store_provider_selection (store_id, interface, extension_id) select $1, 'PaymentProvider', id from app`,
    [shop.id],
  )
  expect(await milestones()).toEqual([{ ends_condition: 'no_payment_provider' }])
})

test('a later moment starts once, and waiting emails follow edits, pauses and deletion', async () => {
  const agency = await openAgency(backend)
  const moment = { p_trigger_key: 'first_product', p_name: 'Stocked' }
  const p_workflow_id = await call(agency, 'upsert_agency_onboarding_workflow', moment)
  await expect(call(agency, 'upsert_agency_onboarding_workflow', moment)).rejects.toThrow('already starts')
  const save = (p_subject: string, days: number, more: object = {}) =>
    call(agency, 'upsert_agency_onboarding_step', {
      p_workflow_id,
      p_subject,
      p_body: 'Hello',
      p_delay_seconds: days * DAY,
      ...more,
    })
  // Saved one after another, so that their positions follow the array. The subject of the first
  // also tests placeholders: case and spaces don't matter, and an unknown one leaves nothing,
  // giving `Well done, Bea`.
  const ids = [
    await save('Well done, {{ Store_Name }}{{nickname}}', 0),
    await save('Moved', 1),
    await save('Paused', 1),
    await save('Deleted', 9),
  ]
  const reorder = (p_step_ids: string[]) =>
    call(agency, 'reorder_agency_onboarding_steps', { p_workflow_id, p_step_ids })
  // A list that lacks one of the steps is refused as out of date.
  await expect(reorder(ids.slice(1))).rejects.toThrow('have changed')
  // The ids go in backwards and are read by descending position, so a correct reorder gives back
  // the original array.
  await reorder([...ids].reverse())
  const { data } = await backend
    .client(agency.owner.token)
    .from('agency_onboarding_steps')
    .select('id')
    .order('position', { ascending: false })
  expect(data?.map(({ id }) => id)).toEqual(ids)

  const shop = await openClientShop(backend, agency, 'Bea')
  await after('2 minutes')
  expect(subjectsTo(shop)).toEqual([])
  await addProduct(shop)
  await after('2 minutes')
  // Edited while the mails wait. After about 2 days `Moved`, now at 3, is not yet due and `Paused`
  // stays out; after about 4 days `Moved` has gone. `Deleted` was due at 9, but its workflow is
  // removed before that.
  await save('Moved', 3, { p_step_id: ids[1] })
  await save('Paused', 1, { p_step_id: ids[2], p_enabled: false })
  await after('2 days')
  expect(subjectsTo(shop)).toEqual(['Well done, Bea'])
  await after('2 days')
  await call(agency, 'delete_agency_onboarding_workflow', { p_workflow_id })
  await after('9 days')
  expect(subjectsTo(shop)).toEqual(['Well done, Bea', 'Moved'])
})
