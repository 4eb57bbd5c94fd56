/*
 * Covers each wording in turn: a named interval, whole weeks, whole days, plain hours.
 */
import { expect, test } from 'vitest'
import { formatStandingRuleInterval } from './standing-rules'

test.each([
  [720, 'Every month'],
  [504, 'Every 3 weeks'],
  [2160, 'Every 90 days'],
  [36, 'Every 36 hours'],
])('%i hours read "%s"', (hours, label) => expect(formatStandingRuleInterval(hours)).toBe(label))
