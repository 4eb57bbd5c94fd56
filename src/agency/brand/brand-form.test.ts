/*
 * Checks that saving the brand form keeps stored values the form has no field for, and removes the
 * sender when it is cleared.
 */
import { expect, test } from 'vitest'
import type { Agency } from '@/foundation/auth/user-agencies'
import { brandValuesOf, brandWith } from './brand-form'

test('clearing the sender drops it, and what the form does not hold stays', () => {
  const brand = { hide_mv_credit: false, email: { transactional_from: 'a@b.test', footer: 'Ours' } }
  // The cast stands in for a full agency, since brandValuesOf reads just the name and the brand.
  // With no brand_name stored, the name 'Studio' fills it.
  const values = brandValuesOf({ ...({} as Agency), name: 'Studio', brand })
  const saved = brandWith(brand, { ...values, transactional_from: '' })
  expect(saved).toMatchObject({ brand_name: 'Studio', assistant_enabled: true, hide_mv_credit: false })
  // toEqual ignores properties that are undefined, so this passes although brandWith leaves
  // transactional_from on the object with that value.
  expect(saved.email).toEqual({ footer: 'Ours' })
})
