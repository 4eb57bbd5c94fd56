/*
 * Checks the rules for a sheet's values and for the choice of a template, using small made-up
 * fields and templates.
 */
import { expect, test } from 'vitest'
import { openingTemplate, recommendedTemplate, sheetSchema, valueError } from './sheet-rules.ts'

/**
 * Required by default, so that empty values produce an error; the sheet test below turns this off.
 */
const field = (field_type: string) => ({ field_name: 'x', field_label: 'X', field_type, is_required: true })

test.each([
  ['boolean', false, 'X is required'],
  ['multiselect', [], 'X is required'],
  ['number', 0, undefined],
  ['number', '12', undefined],
  ['number', '1.2 kg', 'X must be a valid number'],
  ['email', 'a@b', 'X must be a valid email'],
  ['email', 'a@b.c', undefined],
  ['url', 'example.com', 'X must be a valid URL'],
])('a required %s holding %j', (type, value, message) => {
  expect(valueError(field(type), value)).toBe(message)
})

test('an emptied number leaves the sheet, and entries of no field stay', () => {
  // The form gives null for x, which removes the stored 4, while 'former' matches no field and is
  // carried over.
  const schema = sheetSchema([{ ...field('number'), is_required: false }], { x: 4, former: 'kept' })
  expect(schema.parse({ values: [null] })).toEqual({ former: 'kept' })
})

test('templates are chosen by use, then category, then family', () => {
  // The ids run from t0 to t2 and the categories from c0 to c2, in the order of the names.
  const templates = ['Custom', 'General Product Spec — Services', 'Home & Living Spec — Mirrors'].map(
    (name, at) => ({ id: `t${at}`, name, category_id: `c${at}` }),
  )
  // Lighting appears in no template name: with an unknown category id, t2 is found through the
  // family that the category belongs to.
  const lamp = { category_id: 'c1', category_name: 'Lighting' }
  expect(openingTemplate(templates, ['deleted', 't0'], lamp)?.id).toBe('t0')
  expect(openingTemplate(templates, [], lamp)?.id).toBe('t1')
  expect(openingTemplate(templates, [], { ...lamp, category_id: 'other' })?.id).toBe('t2')
  expect(recommendedTemplate(templates, 'Books')?.id).toBe('t1')
})
