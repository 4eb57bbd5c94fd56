/*
 * Pins down the date and message rules of the recurring expenses at their boundaries, with fixed
 * days instead of the current date.
 */
import { expect, test } from 'vitest'
import { gridDays } from './calendar-days.ts'
import { runMessage } from './run-message.ts'
import { scheduleStatus } from './schedule-status.ts'

test.each([
  ['2025-03-09', 'Overdue (1 days)'],
  ['2025-03-10', 'Due Today'],
  ['2025-03-11', 'Due in 1 day'],
  ['2025-03-13', 'Due in 3 days'],
  ['2025-03-14', 'Active'],
])('on 10 March a template due on %s reads "%s"', (next_due_date, label) => {
  expect(scheduleStatus({ is_active: true, next_due_date }, '2025-03-10').label).toBe(label)
})

test('a month is six weeks from a Sunday', () => {
  // 1 March 2025 is a Saturday, so the grid starts six days earlier; index 41 is the last of 42
  // days.
  expect(gridDays('2025-03-01')).toMatchObject({ 0: '2025-02-23', 41: '2025-04-05' })
  // 1 June 2025 is itself a Sunday, so no earlier days are added.
  expect(gridDays('2025-06-01')[0]).toBe('2025-06-01')
})

test('a run never hides what failed or waits', () => {
  expect(runMessage({ processed: 1, created: 0, errors: ['No account.'] }).variant).toBe('destructive')
  // 3 processed less 1 created and 1 failed leaves 1 waiting.
  expect(runMessage({ processed: 3, created: 1, errors: ['No account.'] })).toMatchObject({
    variant: 'warning',
    description: 'No account. 1 recurring expense is waiting for approval in the calendar.',
  })
})
