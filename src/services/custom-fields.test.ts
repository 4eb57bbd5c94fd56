/*
 * Runs the custom field service against a test backend, through the same calls the app makes. One
 * shop and one product serve all the tests, and definitions and values stay in the database from
 * one test to the next. Tests therefore use field names of their own, and a few depend on what ran
 * before them. Each test starts signed in as the shop and may then switch to a cashier or another
 * shop.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../backend/testing/app-client.ts'
import type { TestBackend } from '../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../backend/testing/shops.ts'
import type { CustomFieldPendingValue, CustomFieldType } from './custom-fields.ts'

let backend: TestBackend
let shop: Shop
/**
 * Only types are imported from the service at the top. The module itself is loaded in `beforeAll`,
 * after the test app is open, because a static import would run before that.
 */
let service: typeof import('./custom-fields.ts')
let entityId: string

const entityType = 'products'
const record = () => ({ storeId: shop.id, entityType, entityId }) as const

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  service = await import('./custom-fields.ts')
  const [product] = await backend.database.query<{ id: string }>(
    `insert into products (store_id, name) values ($1, 'Mug') returning id`,
    [shop.id],
  )
  entityId = product?.id ?? ''
})
afterAll(() => backend.close())
// A test may end as a cashier or as a rival shop, so the shop's own token is put back before the
// next one.
beforeEach(() => {
  actAs(backend, shop.token)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/**
 * The label defaults to the key, and `rest` comes last so that it can replace it. A field defined
 * without a type is stored as text, which the test of the taken key relies on.
 */
const define = (fieldName: string, rest: object = {}) =>
  service.setCustomFieldDefinition({
    storeId: shop.id,
    entityType,
    fieldName,
    fieldLabel: fieldName,
    ...rest,
  })
const fields = () => service.getCustomFieldsForEntity(shop.id, entityType, entityId)

// The last row shows both cuts. The 71 characters are first cut to 64, then `f_` is put in front
// because a key must start with a letter, and the 66 characters are cut to 64 again: `f_`, the 9
// and 61 times x.
test.each([
  ['Buyer PO number', 'buyer_po_number'],
  ['2nd phone', 'f_2nd_phone'],
  ['Café Notes!', 'caf_notes'],
  ['###', null],
  [`9${'x'.repeat(70)}`, `f_9${'x'.repeat(61)}`],
])('the name "%s" is stored as %s', (label, key) => {
  expect(service.customFieldKeyFromLabel(label)).toBe(key)
})

test('values and refusals read as people write them', () => {
  expect(service.formatCustomFieldValue({ field_type: 'boolean' }, 'true')).toBe('Yes')
  expect(service.formatCustomFieldValue({ field_type: 'multiselect' }, ['Silk', 'Wool'])).toBe('Silk, Wool')
  expect(service.formatCustomFieldValue({ field_type: 'json' }, { a: 1 })).toBe('{"a":1}')
  // The code before the colon is dropped and the first letter of the rest is raised.
  expect(service.customFieldErrorText('invalid_value: must be a number')).toBe('Must be a number')
})

test('a lost answer is explained as elsewhere, and the new field can be saved again', async () => {
  const answering = globalThis.fetch
  // The request does reach the backend and only its answer is lost: the real fetch is awaited
  // before the error is thrown. The mock holds for a single request, so the second save gets its
  // answer.
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    await answering(...request)
    throw new TypeError('Failed to fetch')
  })
  const warranty = () => define('warranty', { fieldType: 'text', isNew: true })
  expect(await warranty()).toEqual({ ok: false, error: 'Check your connection and try again.' })
  // Saving again with `isNew` succeeds even if the first attempt stored the field, because a draft
  // that repeats the stored definition is not treated as a clash.
  expect(await warranty()).toEqual({ ok: true })
})

describe('a value', () => {
  const options = ['Silk', 'Wool']
  // Each row holds a kind, a value that fits, what is read back, and a value that is refused, or
  // null where no refusal is tried. Numbers come back as the text that was given, so `-2.50` keeps
  // its last zero. The two dates differ in that 2024 is a leap year and 2023 is not.
  test.each<[CustomFieldType, CustomFieldPendingValue, unknown, CustomFieldPendingValue | null]>([
    ['text', { value: 'Any' }, 'Any', { valueJson: ['Any'] }],
    ['textarea', { value: 'Two\nlines' }, 'Two\nlines', null],
    ['number', { value: '-2.50' }, '-2.50', { value: 'two' }],
    ['number', { value: '.5' }, '.5', { value: '.' }],
    ['boolean', { value: 'false' }, 'false', { value: 'no' }],
    ['select', { value: 'Silk' }, 'Silk', { value: 'Felt' }],
    ['multiselect', { valueJson: ['Wool'] }, ['Wool'], { valueJson: ['Wool', 'Felt'] }],
    ['date', { value: '2024-02-29' }, '2024-02-29', { value: '2023-02-29' }],
    ['json', { valueJson: { a: [1] } }, { a: [1] }, { value: '{' }],
    ['dimensions', { valueJson: { width: 10 } }, { width: 10 }, { value: '10' }],
    ['weight', { valueJson: 3 }, 3, { value: 'heavy' }],
  ])('of the kind %s is kept as given, and refused when it does not fit', async (kind, good, stored, bad) => {
    // Both number rows share the key `kind_number`. The second one redefines the same field, which
    // the first has left empty.
    const key = `kind_${kind}`
    await define(key, { fieldType: kind, fieldOptions: options })
    const set = (value: CustomFieldPendingValue) =>
      service.saveCustomFieldValues({ ...record(), values: { [key]: value } })
    const value = async () => (await fields()).find((one) => one.field_name === key)?.value
    expect(await set(good)).toEqual({ ok: true, errors: {} })
    expect(await value()).toEqual(stored)
    // The label equals the key here, so the message begins with it, and `customFieldErrorText`
    // raises its first letter: `kind_date` becomes `Kind_date`.
    if (bad) expect((await set(bad)).errors[key]).toMatch(new RegExp(`^Kind_${kind} must be `))
    // A refused value must leave the earlier one in place.
    expect(await value()).toEqual(stored)
    // Null clears a field that is not required, whatever its kind.
    expect(await set({ value: null })).toEqual({ ok: true, errors: {} })
    expect(await value()).toBeNull()
  })

  test('that is required is missed while there is none, and can’t be taken away', async () => {
    await define('fabric', { fieldLabel: 'Fabric', isRequired: true })
    // The match is exact, so no earlier test may leave a required field empty on this product.
    expect(await service.getMissingRequiredCustomFields(record())).toEqual({ fabric: 'Fabric is required' })
    const set = (value: string | null) =>
      service.setCustomFieldValue({ ...record(), fieldName: 'fabric', value })
    expect(await set('Silk')).toEqual({ ok: true })
    expect(await service.getMissingRequiredCustomFields(record())).toEqual({})
    // An empty text counts as taking the value away, and is refused just as a missing value would
    // be.
    expect(await set('')).toEqual({ ok: false, error: 'Fabric is required.' })
  })

  test('is for those who may edit the record, and for a record that there is', async () => {
    await define('note')
    const set = (id: string) =>
      service.setCustomFieldValue({ ...record(), entityId: id, fieldName: 'note', value: 'x' })
    // The shop's id stands in for a record id that no product has.
    expect(await set(shop.id)).toMatchObject({ ok: false, error: 'This record does not exist any more.' })
    actAs(backend, await addEmployee(backend, shop, 'cashier'))
    expect(await set(entityId)).toMatchObject({ ok: false })
    // A cashier may read a product's fields, but neither set a value nor define a field.
    expect((await fields()).length).toBeGreaterThan(0)
    expect(await define('mine')).toMatchObject({ ok: false })
    actAs(backend, (await openShop(backend, 'Rival')).token)
    // Reads throw when they are refused, while the writes above return an answer with `ok: false`.
    // `fields` still asks for the first shop's product here.
    await expect(fields()).rejects.toThrow('not authorized for store')
  })
})

test('the values of expenses are read by those who may see expenses', async () => {
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  await expect(service.getCustomFieldsForEntity(shop.id, 'expenses', entityId)).rejects.toThrow('Your role')
  await expect(service.getCustomFieldValues(shop.id, 'expenses')).rejects.toThrow('Your role')
  // Without a record id only the definitions are read, which a cashier may do. The list is empty
  // because no test defines a field for expenses.
  expect(await service.getCustomFieldsForEntity(shop.id, 'expenses')).toEqual([])
  // Relies on a value that an earlier test left on the product, such as Silk in `fabric`.
  expect((await service.getCustomFieldValues(shop.id, 'products')).size).toBeGreaterThan(0)
})

describe('a definition', () => {
  test('keeps what a change does not name, but for the hint and the unit', async () => {
    await define('cost_centre', {
      helpText: 'Ask Ada',
      unitType: 'kg',
      placeholderText: 'A1',
      isRequired: true,
    })
    // Everything left out of this draft is sent as null. For the placeholder and the required flag
    // that means "keep", for the help text and the unit it means "clear".
    await define('cost_centre', { fieldLabel: 'Cost centre' })
    expect((await fields()).find((one) => one.field_name === 'cost_centre')).toMatchObject({
      ...{ field_label: 'Cost centre', placeholder_text: 'A1', is_required: true },
      ...{ help_text: null, unit_type: null, owner_scope: 'store', field_options: [] },
    })
    const setting = { ...record(), fieldName: 'cost_centre', value: '7' }
    await service.setCustomFieldValue(setting)
    await service.deleteCustomFieldDefinition(shop.id, entityType, 'cost_centre')
    // Defining the key again after deleting it must not bring back the 7 that was stored under it.
    await define('cost_centre')
    expect((await fields()).find((one) => one.field_name === 'cost_centre')?.value).toBeNull()
  })

  // An empty label is sent as it is and refused, whereas a label left out would be sent as null
  // and keep the present one.
  test.each([
    ['Key', {}, 'The key may hold lower-case letters'],
    ['choice', { fieldType: 'select', fieldOptions: [] }, 'Add at least one choice.'],
    ['nameless', { fieldLabel: '' }, 'Give the field a name.'],
  ])('%s %j is refused', async (key, rest, error) => {
    expect(await define(key, rest)).toEqual({ ok: false, error: expect.stringContaining(error) })
  })

  test('of the platform is not the store’s to change', async () => {
    await define('given')
    // The owner is changed directly in the database, since a draft has no property for it.
    await backend.database.query(
      `update custom_field_definitions set owner_scope = 'agency' where field_name = 'given'`,
    )
    const refusal = {
      ok: false,
      error: 'This field is defined by your platform and can not be changed here.',
    }
    expect(await define('given')).toEqual(refusal)
    expect(await service.deleteCustomFieldDefinition(shop.id, entityType, 'given')).toEqual(refusal)
  })
})

test('a new field whose key is taken is refused, unless its first response was lost, and the existing one stays as it is', async () => {
  await define('finish', { fieldLabel: 'Finish', isNew: true })
  // The same key, label and type count as a repeat of the first request, so this is accepted. The
  // next draft differs in label and type and is refused, with the label of the existing field in
  // the message.
  expect(await define('finish', { fieldLabel: 'Finish', isNew: true })).toEqual({ ok: true })
  expect(await define('finish', { fieldLabel: 'Finish!', fieldType: 'number', isNew: true })).toEqual({
    ok: false,
    error: 'The field "Finish" is already stored under this name. Choose another name.',
  })
  expect(await fields()).toContainEqual(
    expect.objectContaining({ field_label: 'Finish', field_type: 'text' }),
  )
})
