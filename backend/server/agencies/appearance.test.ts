/*
 * Runs the building, approval and withdrawal of looks against a test backend, with a scripted
 * model in place of a real one. The helpers act as the agency's owner unless given someone else.
 * All tests share one agency and depend on their order: the first expects no draft and no history,
 * and the last counts versions from the first approval.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addAgencyMember, openAgency, type TestAgency } from '../../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { openScriptedModel, type ScriptedModel } from '../../testing/language-model.ts'
import { postAs } from '../../testing/post-as.ts'

let backend: TestBackend
let model: ScriptedModel
let agency: TestAgency

beforeAll(async () => {
  backend = await openTestBackend()
  model = await openScriptedModel(backend)
  agency = await openAgency(backend)
})
afterAll(() => Promise.all([backend.close(), model.close()]))

/**
 * Scripts the model's next answer before posting, and gives back just the HTTP status.
 */
async function build(radius: number, { token } = agency.owner, palette?: object, nav?: object) {
  model.script({ save_look: { notes: `Radius ${radius}`, density: { radius }, palette, nav } })
  const body = { agency_id: agency.id, description: 'Softer' }
  return (await postAs(backend, token, 'v1/assistant/build-appearance', body)).status
}

/**
 * Takes the code from the newest mail, so nothing else may be mailed in between.
 */
async function mailedCode() {
  await postAs(backend, agency.owner.token, 'functions/v1/agency-otp', {
    action: 'send_agency_pricing',
    agency_id: agency.id,
  })
  return /\b\d{6}\b/.exec(backend.mails.at(-1)?.text ?? '')?.[0] ?? ''
}

const client = () => backend.client(agency.owner.token)
/**
 * What merchants at the agency's host get, as against `state`, which also shows the draft and the
 * history.
 */
const served = async () => (await client().rpc('resolve_branding', { p_host: agency.host })).data?.appearance
const state = async () => (await client().rpc('agency_appearance_get', { p_agency_id: agency.id })).data
const apply = (p_otp_code: string) =>
  client().rpc('agency_appearance_approve', { p_agency_id: agency.id, p_otp_code })
/**
 * Requests a fresh code for each call.
 */
const revert = async (p_version: number | null) =>
  client().rpc('agency_appearance_revert', {
    p_agency_id: agency.id,
    p_version,
    p_otp_code: await mailedCode(),
  })

// The owner of another agency and a plain member are both refused before the model is called.
test('an outsider costs no request to the model, and an unusable answer leaves no draft', async () => {
  for (const outsider of [
    (await openAgency(backend)).owner,
    await addAgencyMember(backend, agency, 'member'),
  ]) {
    expect(await build(4, outsider)).toBe(403)
    expect(model.asked).toEqual([])
  }
  // 900 exceeds the largest radius, 24.
  expect(await build(900)).toBe(502)
  expect(await state()).toEqual({ live: null, draft: null, history: [] })
})

// White on the yellow reaches about 1.3:1 and on the teal about 3.7:1; the limit is 3:1.
test.each([
  ['#fde047', 422],
  ['#0d9488', 200],
])('a look whose buttons are %s answers %i', async (colour, status) => {
  const shades = ['50', '100', '200', '300', '400', '500', '600', '700', '800', '900']
  const palette = Object.fromEntries(shades.map((shade) => [shade, colour]))
  expect(await build(4, agency.owner, palette)).toBe(status)
  // Holds for the refused colour because no earlier test has left a draft, so it must stay the
  // first row.
  expect((await state())?.draft !== null).toBe(status === 200)
})

// The first two paths aren't in MENU, so the whole answer fails its schema.
test('a look hides only what merchants’ menus can leave out', async () => {
  const hide = (path: string) => build(4, agency.owner, undefined, { hidden: [path] })
  expect([await hide('/settings'), await hide('/advertisements'), await hide('/sales')]).toEqual([
    502, 502, 200,
  ])
})

test('a look reaches merchants only with the code, and can be gone back to or removed', async () => {
  await build(2)
  // Replaces the draft with radius 2, which therefore never gets a version.
  await build(4)
  expect((await apply('wrong')).error?.message).toContain('wrong or has expired')
  expect(await served()).toEqual({})
  await apply(await mailedCode())
  await build(12)
  // Only approved looks are numbered: radius 4 is version 1, while 12 is still a draft.
  expect((await revert(2)).error?.message).toContain('no such version')
  await apply(await mailedCode())
  expect(await served()).toEqual({ density: { radius: 12 } })

  // Version 2, radius 12, moves to the history as version 1 goes live again.
  await revert(1)
  expect(await state()).toMatchObject({ live: { notes: 'Radius 4' }, draft: null, history: [{ version: 2 }] })
  await revert(null)
  expect(await served()).toEqual({})
})
