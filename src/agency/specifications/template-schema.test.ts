/*
 * Checks how `templateSchema` names, keeps, drops and refuses field rows.
 */
import { expect, test } from 'vitest'
import { templateSchema } from './template-schema'

const row = (field_label: string, more = {}) => ({ field_name: '', field_label, field_type: 'text', ...more })
/**
 * Everything except the fields is valid, so the outcome depends on the rows alone.
 */
const parse = (...fields: object[]) =>
  templateSchema.safeParse({ category_name: 'Hats', name: 'Spec', description: '', is_enabled: true, fields })

// `toMatchObject` also compares array length, which proves that the `--` row is gone.
test('new fields are named after their labels, stored ones keep all they have, and blank ones are dropped', () => {
  expect(
    parse(row(' Size (cm) '), row('--'), row('Brim', { field_name: 'width', unit_type: 'cm' })).data?.fields,
  ).toMatchObject([
    { field_name: 'size_cm', field_label: 'Size (cm)' },
    { field_name: 'width', field_label: 'Brim', unit_type: 'cm' },
  ])
})

// `Size` and `size` give one name; `?` gives none, leaving an empty list.
test.each([
  [[row('Size'), row('size')], /same name/],
  [[row('?')], /at least one field/],
])('%o is refused', (fields, message) => {
  expect(parse(...fields).error?.issues[0]?.message).toMatch(message)
})
