/*
 * Checks the helpers that turn stored application JSON into labels and values, and the one that
 * derives an invite's expiry, with plain values and no backend.
 */
import { expect, test } from 'vitest'
import { applicationAnswers, businessDetails, effectiveInviteStatus } from './application-details'

test('answers follow the questions, whatever an applicant sent', () => {
  const business_details = { client_count: '5 – 20 clients' }
  // Takes the questions as JSON text, so that malformed ones get past the type checker, and
  // flattens each answer to `[label, value]`.
  const shown = (asked: string, field_values: Record<string, string | boolean>) =>
    applicationAnswers({ template_snapshot: JSON.parse(asked), field_values, business_details }).map(
      Object.values,
    )
  const asked = '[{"key":"vat","label":"VAT","type":"checkbox"},{"key":"pin","label":"PIN","type":"text"}]'
  // An unticked box is an answer, "No"; a missing one is a dash.
  expect(shown(asked, { vat: false })).toEqual([
    ['VAT', 'No'],
    ['PIN', '—'],
  ])
  // Without questions the field values are shown, and the business details only when those are
  // empty.
  expect(shown('[]', { website: 'a.example' })).toEqual([['Website', 'a.example']])
  expect(shown('[]', {})).toEqual([['How many clients to start', '5 – 20 clients']])
  expect(shown('[null, {"label":{"a":1}}]', {})).toEqual([['{"a":1}', '—']])
})

test('free details are labelled, and blank ones left out', () => {
  expect(businessDetails({ sells: 'Tea', notes: '', lead_time: 3 })).toEqual([
    { label: 'What they sell', value: 'Tea' },
    { label: 'Lead Time', value: '3' },
  ])
})

test('a pending invite has expired from the moment its time is up', () => {
  const invite = { status: 'pending', expires_at: new Date(1000).toISOString() } as const
  // The limit itself counts as expired: 999 is still pending, 1000 is not.
  expect([999, 1000].map((now) => effectiveInviteStatus(invite, now))).toEqual(['pending', 'expired'])
})
