/*
 * Overlays a partial edit on one loaded record and checks which field names would be written, with
 * `type` and `value` as a group.
 */
import { expect, test } from 'vitest'
import { editedFields } from './edited-fields.ts'

const LOADED = {
  name: 'Week',
  type: 'fixed',
  value: 500,
  status: 'active',
  hours: { start: '09:00', end: '17:00' },
  notes: null as string | null,
  countries: null as string[] | null,
}

// The expected names stand in alphabetical order, because the result is sorted before the
// comparison.
test.each<[string, Partial<typeof LOADED>, (keyof typeof LOADED)[]]>([
  ['one field', { status: 'ended' }, ['status']],
  ['an amount, which brings its type', { value: 400 }, ['type', 'value']],
  ['an object whose keys are in another order', { hours: { end: '17:00', start: '09:00' } }, []],
  ['a text and a list that are as empty as they were', { notes: '', countries: [] }, []],
])('an edit of %s', (_, edit, written) => {
  const fields = { ...LOADED, ...edit }
  expect(Object.keys(editedFields(fields, LOADED, ['type', 'value'])).sort()).toEqual(written)
})
