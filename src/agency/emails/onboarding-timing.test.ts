/*
 * Pins the delay wording: 21 days reads as 3 weeks, while 30 days stays in days.
 */
import { expect, test } from 'vitest'
import { formatOnboardingDelay } from './onboarding-timing'

test.each([
  [0, 'Immediately'],
  [3600, 'After 0 days'],
  [86_400, 'After 1 day'],
  [604_800, 'After 1 week'],
  [1_814_400, 'After 3 weeks'],
  [2_592_000, 'After 30 days'],
])('%i seconds read "%s"', (seconds, label) => expect(formatOnboardingDelay(seconds)).toBe(label))
