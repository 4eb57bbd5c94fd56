/*
 * Checks the template schema without any interface: which message a faulty application field gets,
 * and what a valid one looks like once it is transformed for storage.
 */
import { expect, test } from 'vitest'
import { NEW_FIELD, type TemplateForm, templateFormOf, templateSchema } from './template-form'

type Field = Partial<TemplateForm['fields'][number]>

/**
 * Starts from a blank form with a valid field, so a case spells out just what it changes; `{}`
 * stands for a correct text field with the key 'kind'.
 */
const parse = (...fields: Field[]) =>
  templateSchema.safeParse({
    ...templateFormOf(),
    name: 'Standard',
    fields: fields.map((field) => ({ ...NEW_FIELD, key: 'kind', label: 'Kind', ...field })),
  })

// The last case shows that keys are compared after trimming: ' kind ' clashes with 'kind'.
test.each<[Field[], string]>([
  [[{ key: ' ' }], 'Field 1 needs a key.'],
  [[{}, { key: 'other', label: '' }], 'Field 2 needs a label.'],
  [[{ type: 'select', options: ' , ,' }], 'Field "Kind" is a dropdown and needs at least one option.'],
  [[{}, { key: ' kind ' }], 'Field keys must be unique.'],
])('refuses %j', (fields, message) => {
  expect(parse(...fields).error?.issues[0]?.message).toBe(message)
})

// The second field is a text field, so its option 'a' is dropped, and its blank help leaves no
// `help` property at all.
test('only a dropdown keeps its options, trimmed', () => {
  const { data } = parse({ type: 'select', options: 'a , b,, c' }, { key: 'pin', options: 'a', help: ' ' })
  expect(data?.template.fields).toEqual([
    { key: 'kind', label: 'Kind', type: 'select', required: false, options: ['a', 'b', 'c'] },
    { key: 'pin', label: 'Kind', type: 'text', required: false },
  ])
})
