/*
 * Tests how an agency handles supplier and wholesale applications, and how applicants and its own
 * members hear of the decisions. Applications are written straight into the table or requested for
 * a client's store; the tests then act as the agency's owner, as another agency or as a platform
 * operator. Outcomes are read from the applications, the notices and the collected mail. One
 * backend serves the whole file, so each test opens its own agency and picks its mails by
 * recipient.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addAgencyMember, openAgency, openClientShop, type TestAgency } from '../../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { runJobs } from '../../testing/jobs.ts'
import { addOperator } from '../../testing/operators.ts'
import { postAs } from '../../testing/post-as.ts'
import { sendApplicantNotice } from './applicant-notices.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/**
 * Adds an application that waits for the agency's review. Its id is also part of the applicant's
 * address, so a test can find the mails of one application by its id alone.
 */
async function apply(agency: TestAgency) {
  const id = crypto.randomUUID()
  await backend.database.query(
    `insert into b2b_supplier_applications (id, agency_id, business_name, applicant_email, country, status)
     values ($1, $2, 'Mills', $3, 'Kenya', 'agency_review')`,
    [id, agency.id, `${id}@example.test`],
  )
  return id
}

const as = ({ owner }: TestAgency) => backend.client(owner.token)
const noticesOf = async (agency: TestAgency) =>
  (await as(agency).from('agency_applicant_notices').select('*').throwOnError()).data
/**
 * Returns the status even for a refusal, so that the tests can check for 403.
 */
const notify = ({ token }: { token: string }, body: object) =>
  postAs(backend, token, 'functions/v1/agency-decision-notify', body)
/**
 * The reason given here is expected again in the body of the applicant's notice.
 */
const decline = (agency: TestAgency, p_application_id: string) =>
  as(agency).rpc('agency_reject_supplier_application', { p_application_id, p_reason: 'Not trading yet.' })

test('only its agency forwards an application, once, with all that its country requires', async () => {
  const [agency, rival] = [await openAgency(backend), await openAgency(backend)]
  const p_application_id = await apply(agency)
  const { data } = await as(agency).rpc('kyb_requirements_for', { p_country: 'Kenya' }).throwOnError()
  // Answers every requirement that the server lists for Kenya, so the test does not depend on how
  // many there are.
  const full = Object.fromEntries(data.items.map(({ key }) => [key, 'given']))
  // Returns the error, or null on success, instead of throwing.
  const forward = async (by: TestAgency, p_dossier: Record<string, string | string[]>) =>
    (
      await as(by).rpc('agency_forward_supplier_application', {
        p_application_id,
        p_dossier,
        p_recommendation: '',
      })
    ).error

  // 42501 is PostgreSQL's code for insufficient privilege. Reading is different: the other agency
  // gets an empty list and no error.
  expect((await forward(rival, full))?.code).toBe('42501')
  expect((await as(rival).from('b2b_supplier_applications').select('id')).data).toEqual([])
  // A blank string and an empty list both count as missing, and the message names the keys so that
  // the agency can see what to add.
  expect((await forward(agency, { ...full, kra_pin: ' ', owner_id: [] }))?.message).toBe(
    'dossier_incomplete:kra_pin,owner_id',
  )
  // A key that no requirement asks for is accepted and stored with the rest.
  expect(await forward(agency, { ...full, extra: 'kept' })).toBeNull()
  // The application is with the platform from here on, so the agency can no longer decline it.
  expect((await decline(agency, p_application_id)).error?.message).toContain('no longer waiting')
  expect((await as(agency).from('b2b_supplier_applications').select('*')).data).toMatchObject([
    { status: 'pending_platform', kyb_dossier: { extra: 'kept' }, kyb_requirements_version: data.version },
  ])
})

test('an application sent back is forwarded again, and the invitation comes from the agency', async () => {
  const [agency, operator] = [await openAgency(backend), await addOperator(backend)]
  const p_application_id = await apply(agency)
  const { data } = await as(agency).rpc('kyb_requirements_for', { p_country: 'Kenya' }).throwOnError()
  const p_dossier = Object.fromEntries(data.items.map(({ key }) => [key, 'given']))
  const forward = () =>
    as(agency)
      .rpc('agency_forward_supplier_application', { p_application_id, p_dossier, p_recommendation: '' })
      .throwOnError()
  const decide = async (body: object) =>
    (await postAs(backend, operator.token, 'functions/v1/b2b-supplier-onboarding', body)).body

  await forward()
  // The operator's question sends the application back to the agency, which is what allows it to
  // be forwarded a second time.
  await backend
    .client(operator.token)
    .rpc('brellix_request_supplier_clarification', { p_application_id, p_reason: 'A clearer ID' })
    .throwOnError()
  await forward()
  const { invite_id } = await decide({ action: 'approve', application_id: p_application_id })
  // Sends the same invitation again, so the applicant is expected to have exactly two mails, both
  // from the agency.
  await decide({ action: 'resend', invite_id })

  const mails = backend.mails.filter(({ to }) => to === `${p_application_id}@example.test`)
  const invitation = {
    fromName: 'Studio',
    text: expect.stringContaining(`${agency.host}/supplier-register`),
    // The agency has no support address.
    replyTo: expect.stringMatching(/^support@/),
  }
  expect(mails).toMatchObject([invitation, invitation])
  expect(JSON.stringify(mails)).not.toContain('Merovant')
  // Sorted because the query gives no order. Each of the operator's two decisions leaves its own
  // notice.
  expect((await noticesOf(agency)).map(({ decision }) => decision).sort()).toEqual([
    'approved',
    'needs_clarification',
  ])
})

test('a notice waits, is reworded, survives a failed sending and goes out once', async () => {
  const agency = await openAgency(backend)
  await decline(agency, await apply(agency))
  // Jobs run first, so a notice that is still a draft is waiting for the agency and not for a job.
  await runJobs(backend)
  const [notice] = await noticesOf(agency)
  expect(notice).toMatchObject({ status: 'draft', body: expect.stringContaining('Not trading yet.') })
  // Returns the request itself, so one caller can throw on an error and a later one can read it.
  const reword = () =>
    as(agency).rpc('agency_update_applicant_notice', {
      p_notice_id: notice?.id ?? '',
      p_subject: 'Sorry',
      p_body: 'No.',
    })
  const send = (by = agency) => notify(by.owner, { action: 'send', notice_id: notice?.id })
  await reword().throwOnError()
  // Another agency's owner cannot send the notice, even with its id.
  expect((await send(await openAgency(backend))).status).toBe(403)

  const down = { ...backend, sendMail: () => Promise.reject(new Error('down')) }
  // Called directly, because the backend whose mail fails has to be passed in. The notice is then
  // `failed`, a state from which it can still be sent.
  await expect(sendApplicantNotice(down, notice?.id ?? '')).rejects.toThrow('did not accept')
  expect(await noticesOf(agency)).toMatchObject([{ status: 'failed' }])
  // Two sends at once: the filter below must find a single mail, with the reworded subject.
  await Promise.all([send(), send()])
  expect(backend.mails.filter(({ to }) => to === notice?.recipient_email)).toMatchObject([
    { subject: 'Sorry', fromName: 'Studio', replyTo: expect.stringMatching(/^support@/) },
  ])
  expect((await reword()).error?.message).toContain('already been sent')
})

test('an operator’s decision goes out by itself where the agency chose so, from a verified domain only', async () => {
  const agency = await openAgency(backend)
  await as(agency).rpc('agency_set_applicant_notification_mode', {
    p_agency_id: agency.id,
    p_mode: 'automatic',
  })
  // Sets a sender address on a domain that the agency has not verified yet, so the first mail must
  // go out without it.
  await backend.database.query(
    `update agencies set brand = '{"email": {"transactional_from": "hi@studio.example"}}' where id = $1`,
    [agency.id],
  )
  const shop = await openClientShop(backend, agency)
  const { data: request } = await as(agency)
    .rpc('agency_request_b2b_conversion', { p_store_id: shop.id, p_vendor_type: 'wholesaler' })
    .throwOnError()
  const prepare = (by: { token: string }, decision: string) =>
    notify(by, {
      action: 'prepare',
      subject_kind: 'b2b_conversion',
      subject_id: Object(request).id,
      decision,
    })
  // The agency's owner may send notices but not prepare one for a decision, which is up to the
  // operator.
  expect((await prepare(agency.owner, 'approved')).status).toBe(403)

  const operator = await addOperator(backend)
  const admin = await addAgencyMember(backend, agency, 'admin')
  // An admin limited to branding, who must not be told about applications.
  const designer = await addAgencyMember(backend, agency, 'admin', { sections: ['branding'] })
  await prepare(operator, 'needs_clarification')
  // Sends the first notice before the domain is added. Without this run both mails would be
  // composed with the domain already active.
  await runJobs(backend)
  await backend.database.query(
    `insert into agency_domains (agency_id, host, kind, status) values ($1, 'app.studio.example', 'custom', 'active')`,
    [agency.id],
  )
  await prepare(operator, 'approved')
  // The same decision once more must not give the client or the agency's members a second mail.
  await prepare(operator, 'approved')
  await runJobs(backend)
  // The first mail has no sender address of the agency; the second, sent once the domain was
  // active, has it.
  expect(
    backend.mails.filter(({ to }) => to === shop.email).map((mail) => [mail.subject, mail.fromAddress]),
  ).toEqual([
    ['More detail needed for your wholesale application', undefined],
    ['Your wholesale application is approved', 'hi@studio.example'],
  ])
  const told = ['Client: more detail needed', 'Client: approved for wholesale']
  const toldTo = ({ email }: { email: string }) =>
    backend.mails.filter(({ to }) => to === email).map(({ subject }) => subject)
  // The owner and the full admin each hear of both decisions, and the designer of neither.
  expect([agency.owner, admin, designer].map(toldTo)).toEqual([told, told, []])
  // The link in the latest mail already uses the agency's own domain.
  expect(backend.mails.findLast(({ to }) => to === admin.email)?.text).toContain(
    'http://app.studio.example/agency/wholesale-applications',
  )
})
