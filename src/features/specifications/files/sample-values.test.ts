/*
 * Pins the two example values that sampleSpecValue gives for a field: ranges give way to other
 * options, a lone option repeats, a multiselect grows, and storage_capacity wins over storage.
 */
import { expect, test } from 'vitest'
import { sampleSpecValue } from './sample-values.ts'

test.each([
  ['age', 'select', ['3-5', '6-8', 'Large'], ['Large', 'Large']],
  ['age', 'select', ['3-5', '6-8'], ['3-5', '6-8']],
  ['tint', 'multiselect', ['Red', 'Blue', 'Green'], ['Red', 'Red,Blue']],
  ['storage_capacity', 'text', [], ['128 GB', '8 GB']],
  ['frame', 'select', [], ['Example value', 'Another example']],
])('examples for %s, a %s of %j', (name, field_type, field_options, examples) => {
  const field = { field_name: name, field_label: name, field_type, field_options }
  expect([sampleSpecValue(field, 0), sampleSpecValue(field, 1)]).toEqual(examples)
})
