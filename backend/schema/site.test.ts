import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

describe('contact messages', () => {
  const send = (email: string, more = {}) =>
    backend
      .client()
      .rpc('submit_contact_message', {
        p_name: 'Ada',
        p_email: email,
        p_subject: 'sales',
        p_message: 'Hello',
        ...more,
      })

  test('a visitor files a message and cannot read the inbox; a source that is no web address is dropped', async () => {
    expect((await send('ada@studio.dev', { p_source_url: 'javascript:alert(1)' })).error).toBeNull()
    expect(await backend.database.query('select email, status, source_url from contact_submissions')).toEqual([
      { email: 'ada@studio.dev', status: 'new', source_url: null },
    ])
    expect((await backend.client().from('contact_submissions').select()).error?.code).toBe('42501')
  })

  test.each([
    [{ p_name: ' \n' }, 'Your name is required.'],
    [{ p_email: 'nobody' }, 'Enter a valid email address.'],
    [{ p_message: 'x'.repeat(10_001) }, 'The message can be at most 10000 characters long.'],
  ])('refuses bad input (%#)', async (fields, message) => {
    expect((await send('bad@studio.dev', fields)).error?.message).toBe(message)
  })

  test('limits messages by address and by sender', async () => {
    for (let sent = 0; sent < 5; sent++) expect((await send('eager@studio.dev')).error).toBeNull()
    expect((await send('EAGER@studio.dev')).error?.message).toMatch(/try again in an hour/)
    await backend.database.query("update auth.attempts set count = 20 where what = 'contact:in-process'")
    expect((await send('another@studio.dev')).error?.message).toMatch(/try again in an hour/)
  })
})

describe('agency applications', () => {
  async function call(action: string, email: string, code?: string) {
    const body = { action, email, purpose: 'agency', code }
    const { data, error } = await backend.client().functions.invoke('application-verify-email', { body })
    return error ? (await error.context.json()).code : data
  }
  async function mailedCode(email: string) {
    await call('send', email)
    return backend.mails.at(-1)?.text.match(/\b\d{6}\b/)?.[0]
  }
  const verify = async (email: string) => call('verify', email, await mailedCode(email))
  async function apply(email: string, more = {}) {
    const { error } = await backend.client().rpc('submit_agency_application', {
      p_applicant_name: 'Ada',
      p_applicant_email: email,
      p_business_name: 'Studio',
      ...more,
    })
    return error?.message ?? 'filed'
  }

  test('only a verified address applies, once, and again after a rejection', async () => {
    const code = await mailedCode('Ada@Studio.dev')
    expect(await call('verify', 'ada@studio.dev', 'wrong')).toBe('bad_code')
    expect(await apply('ada@studio.dev')).toBe('email_not_verified')
    expect(await call('verify', 'ada@studio.dev', code)).toEqual({ ok: true, verified: true })
    expect(await apply('other@studio.dev')).toBe('email_not_verified')
    expect(await apply('ada@studio.dev', { p_desired_slug: '-ada' })).toMatch(/lowercase letters/)
    expect(await apply('ADA@studio.dev')).toBe('filed')
    expect(await apply('ada@studio.dev')).toBe('email_not_verified')
    await verify('ada@studio.dev')
    expect(await apply('ada@studio.dev')).toBe('application_already_exists')
    await backend.database.query("update agency_applications set status = 'rejected'")
    expect(await apply('ada@studio.dev')).toBe('filed')
  })

  test('a verification expires', async () => {
    await verify('late@studio.dev')
    await backend.database.query("update app.verified_applicants set expires_at = now() - interval '1 second'")
    expect(await apply('late@studio.dev')).toBe('email_not_verified')
  })

  test('example and throwaway addresses are refused', async () => {
    expect(await call('send', 'ada@mailinator.com')).toBe('dummy_email_not_allowed')
    expect(await apply('ada@example.com')).toBe('dummy_email_not_allowed')
  })
})
