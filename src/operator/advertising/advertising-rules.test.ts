/*
 * Pins the edge cases of fillRate and toggleModel.
 */
import { expect, it } from 'vitest'
import { fillRate, toggleModel } from './advertising-rules'

it('measures running bookings against the capacity of active slots only', () => {
  const slots = [
    { is_active: true, capacity: 3 },
    { is_active: false, capacity: 5 },
  ]
  // Active capacity is 3: 1/3 rounds to 33, 4/3 is capped at 100, and the inactive slot alone
  // gives null.
  expect([fillRate(slots, 1), fillRate(slots, 4), fillRate(slots.slice(1), 1)]).toEqual([33, 100, null])
})

it('keeps pricing models in the order switched on, and the last one on', () => {
  expect(toggleModel(['cpc'], 'cpd')).toEqual(['cpc', 'cpd'])
  expect(toggleModel(['cpc', 'cpd'], 'cpc')).toEqual(['cpd'])
  expect(toggleModel(['cpd'], 'cpd')).toEqual(['cpd'])
})
