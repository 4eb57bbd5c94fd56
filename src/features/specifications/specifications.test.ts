/*
 * Runs the specification services and the file helpers against a test backend, with one shop
 * shared by the tests. Small builders insert categories and variants by SQL and create templates
 * through the service; the tests then save, copy, publish or import sheets and read them back.
 * Nothing clears the shop between tests, so categories, templates and SKUs need names that no
 * other test uses. Checks on permissions skip the services and call the database functions
 * directly with another user's token.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import type {
  SpecificationFieldInput,
  SpecificationTemplate,
} from '@/services/specifications/specification-records'
import { actAs, dropNextResponse, openTestApp } from '../../../backend/testing/app-client.ts'
import { addEmployee, openShop } from '../../../backend/testing/shops.ts'

// The caches ask for a session, which these tests don't have.
vi.mock('@/foundation/backend/edge-caches')

const backend = await openTestApp()
const shop = await openShop(backend, 'Corner')
/**
 * Imported dynamically so that openTestApp has run first. Static imports would be hoisted and
 * evaluated before it.
 */
const templates = await import('@/services/specifications/template-service')
const sheets = await import('@/services/specifications/specifications-service')
const transfer = await import('@/services/specifications/values-transfer')
const { importSpecificationTemplates } = await import('@/services/specifications/template-import')
const { importRowsOf, mappingIssues, proposeMapping, readValuesFile } = await import('./files/read-files.ts')
const { buildSpecTemplateCsv, exportFile, buildSpecValuesCsv } = await import('./files/write-files.ts')
const { parseTemplateCsv } = await import('./templates/template-csv.ts')

const sql = (text: string, ...values: unknown[]) => backend.database.query<{ id: string }>(text, values)
/**
 * Gives the id of the first row, or an empty string when the statement returns none, so a lookup
 * that finds nothing doesn't throw here.
 */
const idOf = async (text: string, ...values: unknown[]) => (await sql(text, ...values))[0]?.id ?? ''
const category = (name: string) =>
  idOf('insert into categories (store_id, name) values ($1, $2) returning id', shop.id, name)
/**
 * The first insert hands the new product's id to the second, so product and default variant come
 * from one statement. The SKU doubles as the product's name.
 */
const variant = (sku: string, categoryId: string | null = null) =>
  idOf(
    `with p as (insert into products (store_id, name, category_id) values ($1, $2, $3) returning id)
     insert into product_variants (store_id, product_id, sku, price, is_default) select $1, id, $2, 5, true from p returning id`,
    shop.id,
    sku,
    categoryId,
  )
/**
 * Builds a field without an id, with its name as the label. A test that renames a field spreads a
 * stored one instead, which keeps the id.
 */
const field = (field_name: string, field_type = 'text'): SpecificationFieldInput => ({
  field_name,
  field_label: field_name,
  field_type,
})
/**
 * Also inserts a category named like the template, which callers can reach again through
 * category_id.
 */
const template = async (name: string, ...fields: SpecificationFieldInput[]) =>
  templates.createSpecificationTemplate(shop.id, {
    id: newId(),
    name,
    categoryId: await category(name),
    fields,
  })

/**
 * Takes the whole path of an upload: read the file, propose a column for each field from the
 * headers, turn cells into rows and import them as published sheets. The rows go to the given
 * template through defaultTemplateId. mappingIssues isn't asked, so missing required values don't
 * stop a row here.
 */
async function importFile(into: SpecificationTemplate, upload: File) {
  const file = await readValuesFile(upload)
  const rows = importRowsOf(file, into.fields, proposeMapping(file.columns, into.fields))
  return transfer.importSpecifications(shop.id, { rows, defaultTemplateId: into.id, status: 'published' })
}
const csv = (...lines: string[]) => new File([lines.join('\n')], 'values.csv')

// Errors are provoked on purpose, so console.error is silenced. From here on the services act as
// the shop's own user; tests that need somebody else pass a token to backend.client.
beforeAll(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  actAs(backend, shop.token)
})
afterAll(() => backend.close())

describe('templates', () => {
  test('fields are added, retyped and reordered, and sheets keep their values', async () => {
    const { id } = await template('Lamps', field('watts'), field('shade'), field('plug'))
    // The template has no cord field yet, so that value sits in specification_data alone until the
    // update adds a field of this name.
    const specificationData = { watts: '40', shade: 'Linen', plug: 'G', cord: '2 m' }
    const sheet = await sheets.createProductSpecification(shop.id, {
      variantId: await variant('LAMP'),
      templateId: id,
      specificationData,
    })
    // Drops plug, adds cord, turns watts into a number and changes the order, all in one save.
    const updated = await templates.updateSpecificationTemplate(shop.id, {
      id,
      fields: [field('shade'), field('cord'), field('watts', 'number')],
    })
    expect(updated.fields.map((one) => one.field_name)).toEqual(['shade', 'cord', 'watts'])

    const stored = await sheets.getProductSpecification(shop.id, sheet.id)
    expect(stored).toMatchObject({ specification_data: specificationData, status: 'draft' })
    // plug has lost its field value but is still in specification_data. The three left belong to
    // shade, cord and watts.
    expect(stored?.field_values).toHaveLength(3)
    // Values are looked up by the ids the update returned, in the new order. The text "40" now has
    // the numeric value 40, so retyping a field derives its stored values again.
    expect(
      updated.fields.map((one) => stored?.field_values.find((value) => value.field_id === one.id)),
    ).toMatchObject([{ value: 'Linen' }, { value: '2 m' }, { numeric_value: 40 }])
  })

  test('relabelled fields take their values along, also when they trade names', async () => {
    const { id, fields } = await template(
      'Paints',
      ...['colur', 'wet', 'dry', 'colour'].map((name) => field(name)),
    )
    // "outdated" belongs to the field about to be removed, and tin to no field at all.
    const sheet = await sheets.createProductSpecification(shop.id, {
      variantId: await variant('PAINT'),
      templateId: id,
      specificationData: { colur: 'Red', wet: '1 h', dry: '1 day', colour: 'outdated', tin: '5 l' },
    })
    // wet and dry trade names, so moving one value after the other would overwrite one of them. "1
    // h" has to end up under dry and "1 day" under wet.
    const names = new Map([
      ['colur', 'colour'],
      ['wet', 'dry'],
      ['dry', 'wet'],
    ])
    // The spread keeps each field's id, which is what tells a renamed field from a new one. The
    // fourth field, colour, is left out and its name goes to the former colur.
    const renamed = [
      // The field that was called "colour" before is removed.
      ...fields.slice(0, 3).map((one) => ({ ...one, field_name: names.get(one.field_name) ?? '' })),
      // A new field under a former name starts without values.
      field('colur'),
    ]
    // The second save is a retry, which still names the fields by their former ids.
    for (const _ of [1, 2]) await templates.updateSpecificationTemplate(shop.id, { id, fields: renamed })
    // "Red" has replaced "outdated" under colour, and the new colur field is empty. The second
    // save must not trade wet and dry back, and tin stays although no field names it.
    const stored = await sheets.getProductSpecification(shop.id, sheet.id)
    const values = { colour: 'Red', dry: '1 h', wet: '1 day' }
    expect(stored?.specification_data).toEqual({ ...values, tin: '5 l' })
    expect(
      Object.fromEntries(stored?.field_values.map(({ field_name, value }) => [field_name, value]) ?? []),
    ).toEqual(values)
  })

  test.each([
    [[field('a'), field('a')], 'Field name "a" is used more than once'],
    [[{ ...field(''), field_label: '?!' }], 'Field "?!" has no field name'],
    [[field('b', 'hologram')], 'field_type'],
  ])('a refused save changes nothing: %#', async (fields, message) => {
    // The refused save also carries a new name, so finding the template equal to its earlier self
    // shows that no part of the save went through.
    const before = await template(`Kept ${message}`, field('kept'))
    await expect(
      templates.updateSpecificationTemplate(shop.id, { id: before.id, name: 'New', fields }),
    ).rejects.toThrow(message)
    expect(await templates.getSpecificationTemplate(shop.id, before.id)).toEqual(before)
  })

  test('a category without templates gets its family’s starters, which can’t be deleted', async () => {
    await category('Tablets')
    // Tablets exists at this point and gets a starter template. Laptops is inserted afterwards and
    // has none of its own, so the lookup falls back to the one made for Tablets.
    await sql('select app.provision_spec_templates($1)', shop.id)
    const matchingTemplates = await templates.getTemplatesByCategory(shop.id, await category('Laptops'))
    expect(matchingTemplates.map(({ name }) => name)).toEqual(['Electronics Spec — Tablets'])
    await expect(
      templates.deleteSpecificationTemplate(shop.id, matchingTemplates[0]?.id ?? ''),
    ).rejects.toThrow('Built-in')

    // A template the shop made itself can be deleted, but a second delete throws instead of
    // passing silently.
    const own = await template('Passing', field('a'))
    await templates.deleteSpecificationTemplate(shop.id, own.id)
    expect((await templates.listSpecificationTemplates(shop.id)).map(({ id }) => id)).not.toContain(own.id)
    await expect(templates.deleteSpecificationTemplate(shop.id, own.id)).rejects.toThrow(
      'already have been removed',
    )
  })

  test('definitions are imported once, and a failed one is reported', async () => {
    const categoryId = await category('Clothes')
    // The two shirt rows become one template although their case differs, and the second may leave
    // out the category. "clothes" finds Clothes, "S;M|L" is split at both separators, and the type
    // Color ends up as text.
    const rows = parseTemplateCsv(
      [
        'Template Name,Category,Field,Type,Required,Options',
        'Shirts,clothes,size,Select,Y,S;M|L',
        'shirts,,tint,Color',
        ',Clothes,a',
        'Hats,Nowhere,a',
      ].join('\n'),
    )
    const report = await importSpecificationTemplates(shop.id, rows)
    // The total of 2 counts Shirts and Hats. The row without a template name isn't part of it but
    // does count as failed, which makes 2 failures together with Hats.
    expect(report).toMatchObject({ templates_total: 2, templates_created: 1, templates_failed: 2 })
    expect(report.errors.map(({ reason }) => reason)).toEqual([
      'template name is required',
      'category "Nowhere" does not exist — create it first',
    ])
    expect((await templates.getTemplatesByCategory(shop.id, categoryId))[0]?.fields).toMatchObject([
      { field_label: 'size', field_type: 'select', is_required: true, field_options: ['S', 'M', 'L'] },
      { field_label: 'tint', field_type: 'text', is_required: false },
    ])
    // A template that already exists is skipped, so the same file can be imported again without
    // making a second Shirts.
    expect(await importSpecificationTemplates(shop.id, rows)).toMatchObject({
      templates_created: 0,
      templates_skipped: 1,
    })
  })
})

describe('sheets', () => {
  // Each case has a field type, the value put in and what must be derived from it. Input that
  // doesn't fit the type keeps its text while the typed value is null: "1.2 kg" is no number here,
  // and 2026-02-30 is no date because February never has 30 days.
  test.each([
    ['number', -1.5, { value: '-1.5', numeric_value: -1.5 }],
    ['number', '1.2 kg', { value: '1.2 kg', numeric_value: null }],
    ['date', '2026-02-28', { date_value: '2026-02-28' }],
    ['date', '2026-02-30', { value: '2026-02-30', date_value: null }],
    ['boolean', false, { value: 'No', boolean_value: false }],
    ['boolean', 'maybe', { boolean_value: null }],
    ['multiselect', ['A', 'B'], { value: 'A, B', field_value_json: ['A', 'B'] }],
    ['json', '{"a":1}', { field_value_json: { a: 1 } }],
    ['json', '{broken', { value: '{broken', field_value_json: null }],
  ])('a %s field holding %j', async (type, value, derived) => {
    const name = `${type} ${value}`
    const sheet = await sheets.createProductSpecification(shop.id, {
      variantId: await variant(name),
      templateId: (await template(name, field('x', type), field('empty'))).id,
      specificationData: { x: value, empty: '' },
    })
    // toMatchObject also compares the length of an array, so this proves that the empty field got
    // no field value.
    expect(sheet.field_values).toMatchObject([derived])
  })

  test('a copy is a draft, and replaces a stored sheet only when allowed to', async () => {
    const { id: templateId } = await template('Mugs', field('size'))
    const copy = { sourceVariantId: await variant('MUG-1'), targetVariantId: await variant('MUG-2') }
    const publish = (id: string, size: string) =>
      sheets.publishProductSpecifications(shop.id, {
        variantIds: [id],
        templateId,
        specificationData: { size },
      })
    // The last argument is the question asked before a stored sheet is replaced, and answer is the
    // reply to it.
    const copied = (answer: boolean) => sheets.copyProductSpecifications(shop.id, copy, async () => answer)
    // Neither variant has a sheet yet. A missing source is an error even when replacing is
    // allowed.
    await expect(copied(true)).rejects.toThrow('Source product has no specifications to copy')
    await publish(copy.sourceVariantId, 'Large')
    await publish(copy.targetVariantId, 'Small')
    // Declining isn't an error: the copy resolves to null, and the target keeps "Small".
    expect(await copied(false)).toBeNull()
    // Publishing made version 1 of the target's sheet and the copy made version 2, which falls
    // back from published to draft.
    expect(await copied(true)).toMatchObject({
      specification_data: { size: 'Large' },
      status: 'draft',
      version: 2,
    })
  })

  test('a GTIN saved for sales channels stays with its variant when its sheet is shared, copied or imported', async () => {
    const cups = await template('Cups', field('size'))
    const templateId = cups.id
    const variantIds = [await variant('CUP-1'), await variant('CUP-2'), await variant('CUP-3')]
    // The defaults are there for the type checker, which may treat an array element as undefined.
    // The array holds three ids.
    const [sourceVariantId = '', targetVariantId = '', third = ''] = variantIds
    // The template has just a size field, so gtin and condition are extra values that travel with
    // the sheet.
    const specificationData = { size: 'Large', gtin: '4006381333931', condition: 'used' }
    const created = { variantId: sourceVariantId, templateId, specificationData }
    await sheets.createProductSpecification(shop.id, created)
    await sheets.createProductSpecification(shop.id, {
      ...created,
      variantId: targetVariantId,
      specificationData: { gtin: '96385074' },
    })
    const valuesOf = async (id: string) => (await sheets.getVariantSheets(shop.id, id))[0]?.specification_data

    await sheets.copyProductSpecifications(shop.id, { sourceVariantId, targetVariantId }, async () => true)
    // The size came from the source, but the target kept its own gtin and took over neither the
    // source's gtin nor its condition.
    expect(await valuesOf(targetVariantId)).toEqual({ size: 'Large', gtin: '96385074' })
    // One set of values goes to three variants. The first already had this gtin and condition and
    // keeps them, the second keeps its own gtin, and the third, which had no sheet, gets the size
    // alone.
    await sheets.publishProductSpecifications(shop.id, { variantIds, templateId, specificationData })
    expect(await Promise.all([sourceVariantId, targetVariantId, third].map(valuesOf))).toEqual([
      specificationData,
      { size: 'Large', gtin: '96385074' },
      { size: 'Large' },
    ])

    // A file has a gtin for each row, so CUP-2 takes the new one. The blank cell of CUP-1 leaves
    // its stored gtin in place, and condition, which has no column, stays too.
    await importFile(cups, csv('sku,size,gtin', 'CUP-1,Small,', 'CUP-2,Small,4006381333931'))
    expect(await Promise.all([sourceVariantId, targetVariantId].map(valuesOf))).toEqual([
      { ...specificationData, size: 'Small' },
      { size: 'Small', gtin: '4006381333931' },
    ])
  })

  test('only the store’s inventory managers write, and only to its own products', async () => {
    const { id: templateId } = await template('Guarded', field('a'))
    const variantId = await variant('GUARDED')
    const rival = await openShop(backend, 'Rival')
    // Calls the database function without the service in between, so the refusals below come from
    // the backend itself.
    const write = (token: string, storeId: string) =>
      backend.client(token).rpc('upsert_product_specification', {
        p_store_id: storeId,
        p_variant_id: variantId,
        p_template_id: templateId,
        p_specification_data: {},
      })
    // 42501 is the PostgreSQL code for insufficient privilege: the cashier may not write, and the
    // rival has no rights in this shop. In its own store the rival gets past that check, but the
    // variant isn't found there, hence P0002.
    expect((await write(await addEmployee(backend, shop, 'cashier'), shop.id)).error?.code).toBe('42501')
    expect((await write(rival.token, shop.id)).error?.code).toBe('42501')
    expect((await write(rival.token, rival.id)).error?.code).toBe('P0002')
    // rival.id is the id of a store, not of a variant. One unknown id refuses the whole call, and
    // the empty list below shows that the valid variant got no sheet either.
    await expect(
      sheets.publishProductSpecifications(shop.id, {
        variantIds: [variantId, rival.id],
        templateId,
        specificationData: {},
      }),
    ).rejects.toThrow('Product not found')
    expect(await sheets.getProductSpecifications(shop.id, { templateId })).toEqual([])
  })

  test('templates can’t be changed, nor values imported, from outside', async () => {
    const before = await template('Sealed', field('a'))
    await variant('SEALED')
    const rival = await openShop(backend, 'Intruder')
    const save = (token: string, storeId: string, p_template = {}) =>
      backend.client(token).rpc('save_specification_template', {
        p_store_id: storeId,
        p_template_id: before.id,
        p_template,
        p_fields: [],
      })
    const load = (token: string, storeId: string) =>
      backend.client(token).rpc('import_product_specifications', {
        p_store_id: storeId,
        p_rows: [{ sku: 'SEALED', template: before.id, specification_data: { a: '1' } }],
      })
    // Someone not signed in, an employee without the right and the owner of another shop must all
    // be refused, for saving as well as for importing.
    for (const token of [backend.keys.anon, await addEmployee(backend, shop, 'cashier'), rival.token]) {
      expect((await save(token, shop.id)).error?.code).toBe('42501')
      expect((await load(token, shop.id)).error?.code).toBe('42501')
    }
    // With its own store the rival passes the permission check but can't reach the template. The
    // import answers with a reason for the row instead of failing the call, so data is checked
    // here and not error.
    expect((await save(rival.token, rival.id)).error?.code).toBe('P0002')
    expect((await load(rival.token, rival.id)).data).toEqual([
      { reason: 'SKU "SEALED" does not match any product' },
    ])
    expect(await templates.getSpecificationTemplate(shop.id, before.id)).toEqual(before)

    // The owner's save does go through, as the emptied fields show, yet the new category_id is
    // ignored and the template stays where it was.
    await save(shop.token, shop.id, { name: 'Moved', category_id: await category('Elsewhere') })
    expect(await templates.getSpecificationTemplate(shop.id, before.id)).toMatchObject({
      category_id: before.category_id,
      fields: [],
    })
  })
})

describe('files', () => {
  test('a filled template is imported, and every file written from it imports the same values', async () => {
    // Two options contain a comma, so a cell with several tags can't simply be split at each
    // comma.
    const rugs = await template(
      'Rugs',
      field('notes', 'textarea'),
      field('fit'),
      field('low', 'number'),
      { ...field('tags', 'multiselect'), field_options: ['Red', 'Blue', '2,000 knots', '12,000 knots'] },
      field('washable', 'boolean'),
    )
    const variantId = await variant('RUG-1', rugs.category_id)
    // Takes the column names from the template file itself, so the row below has to follow the
    // order in which buildSpecTemplateCsv writes them.
    const [header = ''] = (await buildSpecTemplateCsv(rugs).text()).split('\n')
    // These values are awkward to carry through a file: a quote and a line break, text that begins
    // with a minus, a negative number, an option with a comma in it, and false. loom has no field
    // in the template.
    const values = {
      notes: 'Wool, 15"\nHand-made',
      fit: '-5 to 5 cm',
      low: -1200,
      tags: ['Red', '12,000 knots'],
      washable: false,
      loom: 'Old',
    }
    const stored = async () =>
      (await sheets.getProductSpecifications(shop.id, { variantId }))[0]?.specification_data

    // The lower-case rug-1 has to find RUG-1. "-1,200" becomes -1200, "Red, 12,000 knots" becomes
    // two tags and "No" becomes false.
    const filled = csv(
      `${header},loom`,
      'rug-1,"Wool, 15""\nHand-made",-5 to 5 cm,"-1,200","Red, 12,000 knots",No,Old',
    )
    expect(await importFile(rugs, filled)).toMatchObject({ rows_created: 1, errors: [] })
    expect(await stored()).toEqual(values)

    const exported = await transfer.getTemplateExportRows(shop.id, rugs.id)
    const seeds = await transfer.getTemplateSeedRows(shop.id, rugs.id)
    // Each file goes in over the stored sheet, so the row counts as updated, and the values must
    // come out unchanged. Both sets of rows were read before the loop.
    for (const file of [
      exportFile(rugs, exported, 'csv'),
      exportFile(rugs, exported, 'json'),
      buildSpecValuesCsv(rugs, seeds),
    ]) {
      expect(await importFile(rugs, file)).toMatchObject({ rows_updated: 1, errors: [] })
      expect(await stored()).toEqual(values)
    }
  })

  test('a file with a few columns keeps the other values, and clears what it leaves blank', async () => {
    const bulbs = await template('Bulbs', field('watts', 'number'), field('lumens', 'number'), field('base'))
    const variantId = await variant('BULB')
    // In this file with semicolons 4,5 is read as 4.5 and 1.250 as 1250. finish matches no field
    // but is stored as well.
    await importFile(bulbs, csv('sku;watts;lumens;base;finish', 'BULB;4,5;1.250;E27;Brass'))
    const stored = async () =>
      (await sheets.getProductSpecifications(shop.id, { variantId }))[0]?.specification_data
    expect(await stored()).toEqual({ watts: 4.5, lumens: 1250, base: 'E27', finish: 'Brass' })
    // base has a column with a blank cell, so its value is cleared. lumens and finish have no
    // column, so they keep theirs.
    expect(await importFile(bulbs, csv('sku,watts,base', 'BULB,6,'))).toMatchObject({ errors: [] })
    expect(await stored()).toEqual({ watts: 6, lumens: 1250, finish: 'Brass' })
  })

  test('refused rows are reported in order and don’t stop the others', async () => {
    const pots = await template('Pots', field('litres', 'number'))
    const id = await variant('POT')
    // Marks the variant as deleted without removing its row. Its SKU must then match nothing.
    await sql('update product_variants set deleted_at = now() where id = $1', await variant('GONE'))
    // Row numbers start at 2 because the header is row 1. The first four rows fail for different
    // reasons and the fifth is stored, with "12,345.6 l" read as 12345.6.
    const { errors } = await importFile(
      pots,
      csv('sku,litres', 'GONE,1', 'POT,"1,2,3"', ',1', 'POT,abc', 'POT,"12,345.6 l"'),
    )
    expect(errors.map(({ row, reason }) => `${row} ${reason}`)).toEqual([
      '2 SKU "GONE" does not match any product',
      '3 litres: "1,2,3" is not a valid number',
      '4 no SKU, variant_id, or product_id provided',
      '5 no specification values provided',
    ])
    expect((await sheets.getVariantSheets(shop.id, id))[0]?.specification_data).toEqual({ litres: 12345.6 })
    // "Variant ID" is recognised as the column to match by. The first row has no valid id and is
    // reported with its original cells, while the second still updates the sheet.
    expect(await importFile(pots, csv('Variant ID,litres', '123,1', `${id},2`))).toMatchObject({
      rows_updated: 1,
      errors: [{ reason: 'variant_id "123" is not a valid id', original: ['123', '1'] }],
    })
  })

  // A comma before three digits groups thousands, so "1,200" is 1200, but after a lone zero it is
  // a decimal mark, so "0,500" is 0.5. When both marks occur, the last one is the decimal mark:
  // "1.200,5" is 1200.5. Text after the number is ignored, and "1.2.3" can't be read.
  test.each([
    ['1,200', 1200],
    ['-12,345.6 kg', -12345.6],
    ['12 cm, roughly', 12],
    ['0,500', 0.5],
    ['1.200,5', 1200.5],
    ['1 200,5', 1200.5],
    ['2e3 lumens', 2000],
    ['1.2.3', undefined],
  ])('the number cell %s', (cell, number) => {
    // The parsed file is made by hand to test the cell alone. An empty match means that no column
    // identifies the product, and the mapping's fields line up with the field list by position.
    const [row] = importRowsOf(
      { columns: ['n'], rows: [{ n: cell }], rowNumbers: [2] },
      [{ ...field('n', 'number'), is_required: false }],
      { match: '', fields: ['n'] },
    )
    // A missing value may be null or undefined; both count as no number. The row must be marked
    // unreadable in just that case.
    expect(row?.specification_data.n ?? undefined).toBe(number)
    expect(Boolean(row?.unreadable)).toBe(number === undefined)
  })

  test('a long import reports its progress and a lost batch; the export has every row', async () => {
    const tins = await template('Tins', field('n', 'number'))
    // Adds 1100 variants to the product of TIN in one statement, far quicker than calling the
    // builder for each.
    await sql(
      `insert into product_variants (store_id, product_id, sku, price)
       select store_id, product_id, 'TIN-' || n, 1 from product_variants, generate_series(1, 1100) n where id = $1`,
      await variant('TIN'),
    )
    // The template is given by name, with a leading space and in lower case, and has to find Tins
    // because no default template is passed.
    const rows = Array.from({ length: 1100 }, (_, at) => ({
      rowIndex: at + 1,
      sku: `TIN-${at + 1}`,
      template: ' tins',
      specification_data: { n: at },
      original: [],
    }))
    // Once 50 rows are done, the next import call gets no response, which costs one batch of 50.
    // The other 1050 rows must still be created.
    const onProgress = vi.fn(
      (done) => done === 50 && dropNextResponse('import_product_specifications', { arrives: false }),
    )
    expect(await transfer.importSpecifications(shop.id, { rows, onProgress })).toMatchObject({
      rows_created: 1050,
      rows_failed: 50,
    })
    // Progress counts the lost rows too, so it ends at 1100 and not at 1050.
    expect(onProgress).toHaveBeenLastCalledWith(1100)
    // Counting distinct SKUs means that a row exported twice can't hide one that was left out.
    expect(new Set((await transfer.getTemplateExportRows(shop.id, tins.id)).map(({ sku }) => sku)).size).toBe(
      1050,
    )
  })

  test('columns are proposed by name, and required values are asked for', () => {
    const fields = ['name', 'weight', 'net_size', 'size'].map((name) => ({
      ...field(name),
      is_required: name === 'name',
    }))
    // product_name must not be taken for name, and "Net Size" goes to net_size but not to size as
    // well. Fields without a column get an empty string at their position.
    const columns = ['product_name', 'Product_SKU', 'weight_kg', 'Net Size']
    const mapping = proposeMapping(columns, fields)
    expect(mapping).toEqual({ match: 'Product_SKU', fields: ['', 'weight_kg', 'Net Size', ''] })
    // A required field without a column is reported for the mapping and again for the row that
    // lacks its value.
    expect(mappingIssues({ columns, rows: [{}], rowNumbers: [2] }, fields, mapping)).toEqual([
      'Required field "name" is not mapped',
      'Row 2: Missing required value for "name"',
    ])
  })
})
