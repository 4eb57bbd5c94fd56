import { expect, test } from 'vitest'
import { activityDetail, formatActivityAge } from './activity-text'

test.each([
  ['sent', null, 2, 'Sent via resend'],
  ['skipped', 'turned off', 1, 'Skipped — turned off'],
  ['failed', null, 1, 'Failed'],
  ['failed', 'x'.repeat(200), 3, `Failed — ${'x'.repeat(80)} · 3 attempts`],
  ['waiting', 'too many this hour', 1, 'Waits for the next hour'],
  ['waiting', 'refused', 1, 'Waits until Twilio is connected again', 'sms'],
  ['queued', 'waiting', 1, ''],
])('the detail of a %s entry', (status, error, attempts, detail, channel?: string) => {
  expect(activityDetail({ status, error, attempts, channel, updated_at: '' }, 'Sent via resend')).toBe(detail)
})

test.each([
  [-5, 'just now'],
  [61, '1h ago'],
  [49 * 60, '2d ago'],
  [20 * 24 * 60, '20d ago'],
])('an entry of %i minutes ago is "%s"', (minutes, age) => {
  expect(formatActivityAge(new Date(Date.now() - minutes * 60_000).toISOString())).toBe(age)
})
