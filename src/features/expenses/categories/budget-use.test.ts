/*
 * Checks budgetUse at its edges: no budget, exactly 80%, exactly 100%, and just over, where
 * percent passes 100 but filled doesn't.
 */
import { expect, test } from 'vitest'
import { budgetUse } from './budget-use.ts'

test.each([
  [0, 30, 0, 0, 'danger'],
  [100, 80, 80, 80, 'success'],
  [100, 85, 85, 85, 'warning'],
  [100, 100, 100, 100, 'warning'],
  [100, 100.5, 101, 100, 'danger'],
])('a budget of %d with %d spent', (budget, spent, percent, filled, tone) => {
  expect(budgetUse({ budget, spent })).toMatchObject({ percent, filled, tone })
})
