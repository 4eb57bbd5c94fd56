/*
 * Runs the product services against a test backend and checks both what the calls return and what
 * the database then holds. The backend and one shop are opened once and shared by the tests, so
 * fixtures take fresh SKUs from a counter, and a test may see rows that earlier ones left. `mug`,
 * `update` and `detail` create a product, save changes to it and read it back, while `rows` and
 * `entries` query the tables directly, to look behind the services or to set up a state.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import type { ProductChanges, ProductFields, VariantFields } from './product-records.ts'

let backend: TestBackend
let shop: Shop
/**
 * Only the types are taken here. The modules themselves are loaded in `beforeAll`, once
 * `openTestApp` has finished.
 */
let service: typeof import('./product-service.ts')
let items: typeof import('./product-items.ts')
let online: typeof import('./online-products.ts')
let units: typeof import('./barcode-units.ts')
let lookup: typeof import('./product-lookup.ts')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  service = await import('./product-service.ts')
  items = await import('./product-items.ts')
  online = await import('./online-products.ts')
  units = await import('./barcode-units.ts')
  lookup = await import('./product-lookup.ts')
  // The catalogue cache asks for a session, which signing in would have left.
  const { backendClient } = await import('@/foundation/backend/backend-client')
  vi.spyOn(backendClient.auth, 'getSession').mockImplementation(
    async () => ({ data: { session: { access_token: shop.token } }, error: null }) as never,
  )
})
afterAll(() => backend.close())
beforeEach(() => {
  // Some tests act as a cashier or as another shop, so the shop's own token is put back before
  // each one. Without this a later test would run with the wrong rights.
  actAs(backend, shop.token)
  // Many tests provoke refusals on purpose, and their warnings and errors would clutter the
  // output.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

/**
 * Counts on through the whole run, because the tests share one shop, in which a SKU that is taken
 * is refused.
 */
let count = 0
const newSku = () => `SKU-${++count}`
const rows = (sql: string, ...values: unknown[]) => backend.database.query(sql, values)

/**
 * Throws instead of returning null, so that the tests can read the product's fields without
 * checking first.
 */
async function detail(id: string) {
  const product = await service.getProductById(id, shop.id)
  if (!product) throw new Error('the product is gone')
  return product
}

/** A simple product with its id, variant id and SKU. */
async function mug(fields: Partial<ProductFields> = {}, variant: Partial<VariantFields> = {}) {
  // The SKU is settled before the call because it is also returned. It stands last in the
  // variant's fields, whereas the price of 9 can be replaced by the caller's.
  const sku = variant.sku ?? newSku()
  const id = await service.createProduct({ name: 'Mug', ...fields }, { price: 9, ...variant, sku }, shop.id)
  const variantId = (await detail(id)).variants[0]?.id ?? ''
  return { id, sku, variantId }
}
/**
 * Variants follow as separate arguments; with none, an empty list is sent and just the product's
 * fields change.
 */
const update = (
  id: string,
  changes: ProductChanges,
  ...variants: Parameters<typeof service.updateProductWithAllVariants>[2]
) => service.updateProductWithAllVariants(id, changes, variants, shop.id)

/** What the accounts say was added to the stock of a SKU, in the order of entry. */
const entries = async (sku: string) =>
  (
    await rows(
      `select split_part(description, ':', 1) || ' ' || total_debit::float as entry from journal_entries
       where reference_type like 'INVENTORY%' and strpos(description, $1) > 0 order by created_at, id`,
      `(${sku})`,
    )
  ).map(({ entry }) => entry)

describe('creating', () => {
  test('a product sold in one form, its opening stock entered in the accounts', async () => {
    const { id, sku } = await mug(
      { seo_title: '', tags: ['warm'] },
      { stock: 5, cost_price: 2, threshold: 3 },
    )
    // The variants are taken apart from the product, so that each can be compared by itself. The
    // empty `seo_title` is expected back as null.
    const { variants, ...product } = await detail(id)
    expect(product).toMatchObject({
      has_variants: false,
      is_active: true,
      is_online_enabled: true,
      seo_title: null,
      tags: ['warm'],
    })
    expect(variants).toMatchObject([
      {
        name: 'Default',
        is_default: true,
        barcode_type: 'CODE128',
        tracking_mode: 'quantity',
        inventory: { stock: 5, threshold: 3 },
      },
    ])
    // The entry is the value of the goods: 5 pieces at a cost of 2 make 10.
    expect(await entries(sku)).toEqual(['Opening inventory 10'])
    // The same stock without a cost price has no value to enter, so the accounts stay empty.
    const free = await mug({}, { stock: 5 })
    expect(await entries(free.sku)).toEqual([])
  })

  test('60 variants of three axes in both ways of tracking, in the order given', async () => {
    const variants: VariantFields[] = []
    for (const Colour of ['Red', 'Blue', 'Green', 'Sand', 'Black']) {
      for (const Size of ['S', 'M', 'L', 'XL']) {
        for (const Cut of ['Slim', 'Wide', 'Long']) {
          const sku = newSku()
          // The Slim cut is tracked by unit and gets two codes, the other cuts a plain count of 4.
          // Five colours, four sizes and three cuts make 60 variants, 20 of them tracked by unit.
          const counted =
            Cut === 'Slim'
              ? { tracking_mode: 'barcode' as const, scannedBarcodes: [`${sku}-a`, `${sku}-b`] }
              : { stock: 4 }
          const variant_attributes = { Colour, Size, Cut }
          variants.push({
            sku,
            price: 20,
            name: `${Colour} / ${Size} / ${Cut}`,
            variant_attributes,
            ...counted,
          })
        }
      }
    }
    const { productId, variantIds } = await service.createProductWithAllVariants(
      { name: 'Shirt' },
      variants,
      shop.id,
    )
    const product = await detail(productId)
    expect(product.has_variants).toBe(true)
    const byId = new Map(product.variants.map((variant) => [variant.id, variant]))
    // The service promises ids in the order of the variants given, whatever order the product
    // lists them in. Looking up the SKU by id checks the pairing and not just the set.
    expect(variantIds.map((id) => byId.get(id)?.sku)).toEqual(variants.map(({ sku }) => sku))
    expect(product.variants.filter((variant) => variant.is_default).map(({ id }) => id)).toEqual([
      variantIds[0],
    ])
    // The set folds the 60 variants into their distinct combinations. A stock of 2 for the tracked
    // ones comes from their two codes, as no count was sent for them.
    expect(
      new Set(product.variants.map((variant) => `${variant.tracking_mode} ${variant.inventory?.stock}`)),
    ).toEqual(new Set(['barcode 2', 'quantity 4']))
  })

  test.each([
    [
      'a SKU that is taken',
      { sku: 'TAKEN' },
      'A variant with SKU "TAKEN" already exists. Please use a unique SKU.',
    ],
    [
      'a unit of another product',
      { scannedBarcodes: ['NEW-1', 'UNIT-1'] },
      'Barcode UNIT-1 already exists in inventory',
    ],
    [
      'a unit named twice',
      { scannedBarcodes: ['NEW-1', 'NEW-1'] },
      'Barcode NEW-1 already exists in inventory',
    ],
  ])('leaves nothing behind when it is refused for %s', async (_, variant, message) => {
    // The three cases need the same taken SKU and unit code. Whichever runs first creates them,
    // and the others find the unit there; creating them again would itself be refused.
    if (!(await units.checkBarcodeAvailability('UNIT-1', shop.id)).item)
      await mug({}, { sku: 'TAKEN', tracking_mode: 'barcode', scannedBarcodes: ['UNIT-1'] })
    // The case's own fields come last, so `TAKEN` replaces the fresh SKU. The variant before this
    // one in the list is valid, so a save that wrote its rows one by one would leave a product
    // behind.
    const refused = { price: 1, tracking_mode: 'barcode' as const, sku: newSku(), ...variant }
    const creation = service.createProductWithAllVariants(
      { name: 'Half' },
      [{ sku: newSku(), price: 1 }, refused],
      shop.id,
    )
    await expect(creation).rejects.toThrow(message)
    // A `select` without columns still returns a row, if an empty one, for each match, so the
    // empty list proves that nothing was stored.
    expect(await rows(`select from products where name = 'Half'`)).toEqual([])
    expect(await rows(`select from barcode_inventory where barcode = 'NEW-1'`)).toEqual([])
  })

  test('is for those who manage the inventory of this store', async () => {
    const rival = await openShop(backend, 'Rival')
    // A cashier belongs to the store but lacks the role, and the rival's owner has the role in
    // another store. The pattern accepts either refusal.
    for (const token of [await addEmployee(backend, shop, 'cashier'), rival.token]) {
      actAs(backend, token)
      await expect(mug()).rejects.toThrow(/Your role does not allow|not authorized for store/)
    }
  })
})

describe('updating', () => {
  test('writes what is given and nothing else; null clears', async () => {
    const described = {
      gtin: '4006381333931',
      mpn: 'M-1',
      weight_grams: 300,
      dimensions_cm: '9x9x9',
      condition: 'used' as const,
    }
    // Fills many optional fields, so that one which the later update wrongly resets would show up.
    const { id, variantId } = await mug(
      { brand: 'Kiln', image: 'https://x.test/a.png' },
      { ...described, stock: 7, barcode: 'SHARED' },
    )
    const before = await detail(id)
    await update(id, { name: 'Cup' }, { id: variantId, price: 11, mpn: null })
    const after = await detail(id)
    const [variant] = before.variants
    // The expected product is built from the one read before the update, with the named changes
    // laid over it. `toEqual` then also catches a change that nobody asked for; the timestamps
    // alone may differ.
    expect(after).toEqual({
      ...before,
      name: 'Cup',
      updated_at: expect.anything(),
      variants: [{ ...variant, price: 11, mpn: null, updated_at: expect.anything() }],
    })
  })

  test('of a GTIN leaves no old one among the attributes', async () => {
    const { id, variantId } = await mug({}, { gtin: '400', variant_attributes: { gtin: '400', Size: 'S' } })
    // The code was stored both as the variant's field and among its attributes. Clearing the field
    // has to remove the copy as well, while the real option `Size` stays.
    await update(id, {}, { id: variantId, gtin: null })
    expect((await detail(id)).variants[0]?.variant_attributes).toEqual({ Size: 'S' })
  })

  test('of a description alone outdates its blocks; both together stay', async () => {
    const blocks = { blocks: [{ type: 'paragraph', data: { text: 'Old' } }] }
    const { id } = await mug({ description: 'Old', description_blocks: blocks })
    // The cast allows a key that products don't have. What matters is that this save carries no
    // description, so the blocks must survive it.
    await update(id, { price: 3 } as ProductChanges)
    expect((await detail(id)).description_blocks).toEqual(blocks)
    // Two effects show here: the markup with its handler is stripped to plain `New`, and the
    // blocks become null, because they would otherwise still hold the old text.
    await service.updateProduct(id, { description: '<i onclick="steal()">New</i>' }, shop.id)
    expect(await detail(id)).toMatchObject({ description: 'New', description_blocks: null })
    await service.updateProduct(id, { description: 'Both', description_blocks: blocks }, shop.id)
    expect(await detail(id)).toMatchObject({ description: 'Both', description_blocks: blocks })
    expect(await service.getDescriptions([id], shop.id)).toEqual(new Map([[id, 'Both']]))
  })

  test('enters every count in the accounts', async () => {
    const { id, sku, variantId } = await mug({}, { stock: 4, cost_price: 3 })
    // Going from 4 to 10 adds 6 pieces at a cost of 3, entered as a restock of 18.
    await update(id, {}, { id: variantId, stock: 10 })
    // A lower count on the same day would correct the delivery.
    await rows(
      'update inventory_tracking set delivered_on = delivered_on - 1 where variant_id = $1',
      variantId,
    )
    // With the delivery moved to the day before, the drop from 10 to 0 is an adjustment of 30, and
    // the count of 6 after it is another of 18.
    await update(id, {}, { id: variantId, stock: 0 })
    await update(id, {}, { id: variantId, stock: 6 })
    // Both calls carry this key, so the second is recognised as the same change. The stock stays
    // at 7 instead of rising to 8, and the accounts get a single entry of 3.
    const key = crypto.randomUUID()
    // The second time as after a lost response.
    for (const _ of [1, 2]) {
      const { stock } = await service.updateInventoryTracking(variantId, { stock_change: 1 }, shop.id, key)
      expect(stock).toBe(7)
    }
    expect(await entries(sku)).toEqual([
      'Opening inventory 12',
      'Inventory restock 18',
      'Inventory adjustment 30',
      'Inventory adjustment 18',
      'Inventory adjustment 3',
    ])
    const added = newSku()
    // A variant added later gets an opening entry of its own, 8 pieces at 1, and turns the product
    // into one with variants.
    await service.addProductVariant(id, { sku: added, price: 9, stock: 8, cost_price: 1 }, shop.id)
    expect(await entries(added)).toEqual(['Opening inventory 8'])
    expect((await detail(id)).has_variants).toBe(true)
    // Where units have codes, their number is the stock. The count of 40 is therefore ignored: the
    // stock stays at 1 and no entry joins the opening one of 5.
    const coded = await mug({}, { tracking_mode: 'barcode', cost_price: 5, scannedBarcodes: [newSku()] })
    await update(coded.id, {}, { id: coded.variantId, stock: 40 })
    expect(await entries(coded.sku)).toEqual(['Opening inventory 5'])
    expect((await detail(coded.id)).variants[0]?.inventory?.stock).toBe(1)
  })

  test('by two people at once loses neither’s change', async () => {
    const { id, variantId } = await mug({}, { stock: 10 })
    // The deltas must add up in whatever order the calls arrive: 10 + 5 × 1 + 20 - 3 = 32. The
    // saves of the price and the brand send no stock, and so must not write back an old number.
    await Promise.all([
      ...Array.from({ length: 5 }, () =>
        service.updateInventoryTracking(variantId, { stock_change: 1 }, shop.id),
      ),
      update(id, {}, { id: variantId, stock_change: 20 }),
      update(id, {}, { id: variantId, price: 12 }),
      update(id, { brand: 'Kiln' }),
      rows('select app.take_stock($1, $2, 3)', shop.id, variantId),
    ])
    expect(await detail(id)).toMatchObject({
      brand: 'Kiln',
      variants: [{ price: 12, inventory: { stock: 32 } }],
    })
    // Taking 99 from 32 stops at 0 instead of going below, and the threshold in the same call is
    // still written.
    const none = await service.updateInventoryTracking(
      variantId,
      { stock_change: -99, threshold: 2 },
      shop.id,
    )
    expect(none).toMatchObject({ stock: 0, threshold: 2 })
  })

  test('registers new units, and takes those that the variant has already for what they are', async () => {
    const [first, second] = [newSku(), newSku()]
    const { id, variantId } = await mug({}, { tracking_mode: 'barcode', scannedBarcodes: [first] })
    // `first` is already a unit of this variant and is accepted without an error or a second row;
    // `second` is new.
    await update(id, {}, { id: variantId, scannedBarcodes: [first, second] })
    expect((await units.getVariantBarcodes(variantId, shop.id)).map(({ barcode }) => barcode).sort()).toEqual(
      [first, second].sort(),
    )
    const other = await mug({}, { tracking_mode: 'barcode' })
    // Here the code belongs to a different variant, so the save is refused as a whole. The product
    // keeps the name `Mug`, although the new name by itself would have been fine.
    await expect(
      update(other.id, { name: 'Never' }, { id: other.variantId, scannedBarcodes: [first] }),
    ).rejects.toThrow(`Barcode ${first} already exists`)
    expect((await detail(other.id)).name).toBe('Mug')
  })

  test('reopens the category and the branch that a product is put into, and lets go of another category’s branch', async () => {
    // Inserts a row that is switched off, so that a later `active` can only come from the save.
    // `$1` is the store's id, which is why the placeholders for the values begin at `$2`.
    const add = async (table: string, columns: string, ...values: unknown[]) => {
      const [row] = await rows(
        `insert into ${table} (store_id, active, ${columns}) values ($1, false, ${values.map((_, at) => `$${at + 2}`)}) returning id`,
        shop.id,
        ...values,
      )
      return String(row?.id)
    }
    const [drinks, garden] = [
      await add('categories', 'name', 'Hot drinks'),
      await add('categories', 'name', 'Garden plots'),
    ]
    const tea = await add('subcategories', 'name, category_id', 'Tea', drinks)
    const green = await add('subcategories', 'name, category_id, parent_id', 'Green', drinks, tea)
    const { id } = await mug()
    // `green` lies under `tea`, so filing the product there has to switch on three rows: the
    // category, the subcategory and the one above it.
    await update(id, { category_id: drinks, subcategory_id: green })
    expect(await rows(`select from categories where id = $1 and active`, drinks)).toHaveLength(1)
    expect(
      await rows(`select from subcategories where id = any ($1::uuid[]) and active`, [tea, green]),
    ).toHaveLength(2)
    // Only the category is given. `green` belongs to `drinks`, so keeping it would leave the
    // product filed under two categories at once.
    await update(id, { category_id: garden })
    expect(await detail(id)).toMatchObject({
      category_id: garden,
      subcategory_id: null,
      categories: { name: 'Garden plots' },
    })
  })
})

describe('the list of variants', () => {
  async function shirt() {
    const skus = [newSku(), newSku(), newSku()]
    const variants = skus.map((sku) => ({ sku, name: sku, price: 5, stock: 1 }))
    const { productId, variantIds } = await service.createProductWithAllVariants(
      { name: 'Shirt' },
      variants,
      shop.id,
    )
    const [a = '', b = '', c = ''] = variantIds
    return { id: productId, a, b, c, skus }
  }
  const left = async (id: string) => (await detail(id)).variants.map((variant) => variant.id)

  test('is complete only with has_variants, and then retires those that the editor knew', async () => {
    const { id, a, b, c, skus } = await shirt()
    // Without `has_variants` the list holds changes only, so the two variants that it doesn't name
    // stay.
    await update(id, {}, { id: b, price: 6 })
    expect(await left(id)).toEqual([a, b, c])
    // Added after the editor is taken to have opened, and so missing from its known ids below.
    const late = await service.addProductVariant(id, { sku: newSku(), price: 5 }, shop.id)
    // The SKU of a variant that goes is free in the same save.
    const { variantIds } = await update(
      id,
      { has_variants: true, known_variant_ids: [a, b, c] },
      { id: b },
      { sku: skus[0] ?? '', price: 7 },
    )
    // The kept variant comes first and the new one second, as in the list given. The known `a` and
    // `c` were left out and are retired; `late` wasn't known to the editor and stays.
    expect(variantIds[0]).toBe(b)
    expect(new Set(await left(id))).toEqual(new Set([b, late, variantIds[1]]))
    // The default was `a`, which is now retired, so the mark must have passed to exactly one of
    // the others.
    expect((await detail(id)).variants.filter((variant) => variant.is_default)).toHaveLength(1)
    // No known ids are sent this time, so the list counts as complete as it stands: the other
    // variants are retired and `late` becomes the default.
    await update(id, { has_variants: false }, { id: late })
    expect(await detail(id)).toMatchObject({
      has_variants: false,
      variants: [{ id: late, is_default: true }],
    })
  })

  test('may hold one that somebody else has retired, as long as it is unchanged and not the last', async () => {
    const { id, a, b, c, skus } = await shirt()
    const opened = { has_variants: true, known_variant_ids: [a, b, c] }
    // Leaves out `a`, which retires it. The saves that follow use the same `opened`, as an editor
    // would that hasn't noticed.
    await update(id, opened, { id: b }, { id: c })
    // `a` is sent with its id alone, which asks for no change, so the save goes through and `a`
    // stays retired.
    await update(id, opened, { id: a }, { id: b, price: 6 }, { id: c })
    // A price for the retired `a` would be lost silently, so the save is refused and names the
    // variant.
    await expect(update(id, opened, { id: a, price: 1 }, { id: b })).rejects.toThrow(
      `"${skus[0]}" has been removed meanwhile`,
    )
    // Accepting this would leave the product without a variant, because the one that is listed is
    // already retired.
    await expect(update(id, opened, { id: a })).rejects.toThrow('A product needs at least one.')
    await expect(update(id, {}, { id: (await mug()).variantId })).rejects.toThrow('not one of this product')
    // Shows that the refused saves changed nothing: `b` has the price of the save that passed, and
    // `a` is still gone.
    expect((await detail(id)).variants).toMatchObject([{ id: b, price: 6, is_default: true }, { id: c }])
  })

  test.each(['replace', 'keep'])(
    'is refused if it divides goods that somebody else has divided meanwhile (%ss the first row)',
    async (way) => {
      // `other` is how the first person divides the goods and `way` how the second does, so the
      // two parameters together cover all four pairings.
      for (const other of ['replace', 'keep']) {
        const { id, variantId } = await mug({}, { stock: 10 })
        // Splits a stock of 10 into sizes of 5. With `keep`, the existing variant becomes the
        // first size and tells the stock that was shown; with `replace`, every size is new and the
        // existing variant is retired for being known but not listed.
        const divide = (how: string, ...names: string[]) => {
          const [first, ...sizes] = names.map((name) => ({ sku: newSku(), name, price: 9, stock: 5 }))
          const kept = { ...first, id: variantId, stock_shown: 10 }
          const opened = { has_variants: true, known_variant_ids: [variantId] }
          return update(id, opened, ...(how === 'keep' ? [kept] : first ? [first] : []), ...sizes)
        }
        await divide(other, 'Small', 'Large')
        // The second person still works from the undivided 10. Accepting this would divide the
        // same goods twice, so the message names the sizes that are there already.
        await expect(divide(way, 'S', 'L')).rejects.toThrow(/divided .* meanwhile: .*Large\. Open it again/)
        expect((await detail(id)).variants.map(({ name }) => name)).toEqual(['Small', 'Large'])
      }
    },
  )

  test('takes a new size beside one that somebody else has added meanwhile', async () => {
    const { id, variantId } = await mug({}, { stock: 10 })
    const opened = { has_variants: true, known_variant_ids: [variantId] }
    // The existing variant is sent without a stock, so its goods aren't divided and the new size
    // brings its own count.
    await update(id, opened, { id: variantId }, { sku: newSku(), name: 'Blue', price: 9, stock: 4 })
    // This editor doesn't know of `Blue`, and leaving it out of the list therefore doesn't retire
    // it.
    await update(id, opened, { id: variantId }, { sku: newSku(), name: 'Red', price: 9, stock: 3 })
    expect((await detail(id)).variants.map(({ name }) => name)).toEqual(['Default', 'Blue', 'Red'])
  })

  test('is sold online without those that are switched off', async () => {
    const { id, a, b, c } = await shirt()
    await update(id, {}, { id: b, is_active: false })
    const sold = await rows('select variant_id from online_inventory_view where product_id = $1', id)
    expect(sold.map(({ variant_id }) => variant_id).sort()).toEqual([a, c].sort())
  })

  test('may trade SKUs and choose another default', async () => {
    const { id, a, b, skus } = await shirt()
    // Each SKU is still held by the other variant when the save begins, so the check for
    // duplicates has to judge the outcome of the whole save and not its single steps.
    await update(id, {}, { id: a, sku: skus[1] }, { id: b, sku: skus[0], is_default: true })
    const variants = (await detail(id)).variants
    // The default is listed first, so choosing `b` also moves it ahead of `a`.
    expect(variants.slice(0, 2).map((one) => [one.id, one.sku, one.is_default])).toEqual([
      [b, skus[0], true],
      [a, skus[1], false],
    ])
    // This SKU belongs to `c`, which the save doesn't give another one, so it remains a real
    // duplicate.
    await expect(update(id, {}, { id: a, sku: skus[2] })).rejects.toThrow(`SKU "${skus[2]}"`)
  })
})

test('two people who edit the tags of a product at once both keep what they changed', async () => {
  const { id } = await mug({ tags: ['tea', 'gift'] })
  await update(id, { tags: ['tea', 'gift', 'sale'], tags_shown: ['tea', 'gift'] })
  // Measured against the tags shown, this save removes `gift` and adds `new`. It says nothing of
  // `sale`, which the save before it added, so that tag stays.
  await update(id, { tags: ['tea', 'new'], tags_shown: ['tea', 'gift'] })
  expect((await detail(id)).tags).toEqual(['tea', 'sale', 'new'])
})

test('two people who edit the attributes of a variant at once both keep what they changed', async () => {
  const attributes_shown = { Colour: 'Red', Size: 'L', Glaze: 'Matt' }
  const { id, variantId } = await mug({}, { variant_attributes: attributes_shown })
  const save = (variant_attributes: Record<string, string>) =>
    update(id, {}, { id: variantId, variant_attributes, attributes_shown })
  await save({ Colour: 'Blue', Size: 'L', Glaze: 'Matt', Handle: 'Left' })
  // Compared with what was shown, this changes `Size` and drops `Glaze`. `Colour` is sent as it
  // was shown, so it isn't a change and the `Blue` of the first save stands.
  await save({ Colour: 'Red', Size: 'M' })
  expect((await detail(id)).variants[0]?.variant_attributes).toEqual({
    Colour: 'Blue',
    Size: 'M',
    Handle: 'Left',
  })
})

// The columns are the case, the attributes, the name generated from them, the new name and the
// attributes expected after it. An option follows when its part of the name can be told apart:
// `Red / new` to `Red / old` changes `Size` but not `condition`, which also holds `new`. With `30
// / 30` it is unclear which value belongs to which option, so neither changes.
test.each<[string, Record<string, string>, string, string, Record<string, string>]>([
  ['the only option', { Date: 'Sat 23 Jan' }, 'Sat 23 Jan', 'Sun 24 / 25 Jan', { Date: 'Sun 24 / 25 Jan' }],
  [
    'the option that is meant, and no other attribute',
    { Color: 'Red', Size: 'new', Care: 'Wash cold', condition: 'new' },
    'Red / new',
    'Red / old',
    { Color: 'Red', Size: 'old', Care: 'Wash cold', condition: 'new' },
  ],
  [
    'both',
    { Date: '23 Jan', Time: '10:00' },
    '23 Jan / 10:00',
    '24 Jan / 9:00',
    { Date: '24 Jan', Time: '9:00' },
  ],
  [
    'one to the value of another',
    { Waist: '30', Length: '32' },
    '30 / 32',
    '32 / 32',
    { Waist: '32', Length: '32' },
  ],
  [
    'none for a note',
    { Size: '38', Color: 'Red' },
    '38 / Red',
    '38 / Red SALE',
    { Size: '38', Color: 'Red' },
  ],
  ['the colour beside a note', { Color: 'Red' }, 'Red SALE', 'Blue', { Color: 'Blue' }],
  ['half a size', { Size: '7' }, '7', '7 1/2', { Size: '7 1/2' }],
  ['none for another order', { Size: 'S', Color: 'Red' }, 'S / Red', 'Red / S', { Size: 'S', Color: 'Red' }],
  ['none of two alike', { Waist: '30', Length: '30' }, '30 / 30', '30 / 32', { Waist: '30', Length: '30' }],
  [
    'none for a name of its own',
    { Size: 'S', Color: 'Red' },
    'S / Red',
    'Small',
    { Size: 'S', Color: 'Red' },
  ],
  ['none where the name was its own', { Size: 'S' }, 'Small', 'Tiny', { Size: 'S' }],
])('a new name of a variant changes %s', async (_, variant_attributes, generated_name, name, renamed) => {
  const [before, after] = [newSku(), newSku()]
  // The same renaming goes by two routes. The first variant is created with the new name and its
  // `generated_name`; the second is created with the generated name and renamed by the update
  // below. Both must end with the same attributes.
  const sizes = [
    { sku: before, price: 9, name, generated_name, variant_attributes },
    { sku: after, price: 9, name: generated_name, variant_attributes },
  ]
  const { productId, variantIds } = await service.createProductWithAllVariants(
    { name: 'Class' },
    sizes,
    shop.id,
  )
  await update(productId, {}, { id: variantIds[1] ?? '', name })
  const { variants } = await detail(productId)
  expect(variants.map((one) => [one.name, one.variant_attributes])).toEqual([
    [name, renamed],
    [name, renamed],
  ])
})

test('a stock change names the mistake of passing a product’s id', async () => {
  const { id } = await mug()
  // Passing a product's id is an easy slip, as both are plain strings, so the message points to
  // it.
  await expect(service.updateInventoryTracking(id, { stock: 1 }, shop.id)).rejects.toThrow(
    `No product variant found for id ${id} in this store (was a product id passed instead of a variant id?)`,
  )
})

test('a scanned code finds the variant, by its own code only while the unit can be sold', async () => {
  const [shared, free, sold] = [newSku(), newSku(), newSku()]
  const { variantId } = await mug({}, { tracking_mode: 'barcode', scannedBarcodes: [free, sold] })
  // Set directly in the table, to get a sold unit without going through a sale.
  await rows(`update barcode_inventory set status = 'sold' where barcode = $1`, sold)
  const other = await mug({}, { barcode: shared })
  expect(await lookup.getProductsByBarcode(shared, shop.id)).toMatchObject([{ variant_id: other.variantId }])
  expect(await lookup.getProductsByBarcode(free, shop.id)).toMatchObject([
    { variant_id: variantId, scannedBarcodes: [free] },
  ])
  expect(await lookup.getProductsByBarcode(sold, shop.id)).toEqual([])
  // Has no barcode of its own, so the maker's code is the only way to find it.
  const listed = await mug({}, { gtin: '4006381333948' })
  expect(await lookup.getProductsByBarcode('4006381333948', shop.id)).toMatchObject([
    { variant_id: listed.variantId },
  ])
  // Has a different barcode of its own. While no variant has the scanned code as its barcode, both
  // matches by GTIN are returned.
  const labelled = await mug({}, { barcode: newSku(), gtin: '4006381333948' })
  expect(
    (await lookup.getProductsByBarcode('4006381333948', shop.id)).map((row) => row.variant_id).sort(),
  ).toEqual([listed.variantId, labelled.variantId].sort())
  // Now one variant has the code as its own barcode and comes first. Of the matches by GTIN,
  // `listed` stays because it has no barcode, and `labelled` drops out because it has another.
  const colour = await mug({}, { barcode: '4006381333948' })
  expect(await lookup.getProductsByBarcode('4006381333948', shop.id)).toMatchObject([
    { variant_id: colour.variantId },
    { variant_id: listed.variantId },
  ])
  const { findCodeOwners } = await import('./code-owners')
  expect(await findCodeOwners(['4006381333948'], shop.id, colour.id)).toMatchObject([{ name: 'Mug' }])
  // An American code, from a list that has a zero before it and from a spreadsheet that has dropped the one it begins with.
  const padded = await mug({}, { barcode: '0602004061256' })
  const cut = await mug({}, { barcode: '41554541234' })
  const book = await mug({}, { barcode: '0140449132' })
  // None of these codes is stored as scanned, so the lookup falls back to their other forms.
  // Leading zeros may differ, and a book's 13-digit number leads to its 10-digit one: `978` is
  // taken off, and the last digit is a check digit that differs between the two, here 6 and 2.
  for (const [code, { variantId }] of [
    ['602004061256', padded],
    ['041554541234', cut],
    ['0041554541234', cut],
    ['9780140449136', book],
  ] as const)
    expect(await lookup.getProductsByBarcode(code, shop.id)).toMatchObject([{ variant_id: variantId }])
  // These are the first digits of a stored code. A part of a code isn't another form of it and
  // must find nothing.
  expect(await lookup.getProductsByBarcode('41554541', shop.id)).toEqual([])
  // A sold unit can't be found at the till, yet its code stays taken and can't be registered anew,
  // even for the same variant.
  await expect(units.addUnitBarcode(sold, variantId, shop.id)).rejects.toThrow(
    `Barcode ${sold} already exists in inventory`,
  )
  await expect(units.addUnitBarcode(free, other.variantId, shop.id)).rejects.toThrow(
    `${free} is in stock as Mug`,
  )
  // The till would sell the other product at every scan of this unit.
  await expect(units.addUnitBarcode(shared, variantId, shop.id)).rejects.toThrow(
    `${shared} is the barcode of`,
  )
})

describe('a product as one flat record', () => {
  test('is created, changed and deleted by its row', async () => {
    const sku = newSku()
    // The count of 7 and the shared barcode `X` contradict tracking by unit. The row below shows
    // that neither is kept: one scanned code makes a stock of 1, and `barcode` is null.
    const form = {
      name: 'Jug',
      sku,
      price: 4,
      stock: 7,
      tracking_mode: 'barcode' as const,
      barcode: 'X',
      scannedBarcodes: [newSku()],
    }
    const row = await items.createSimpleProduct(form, shop.id)
    expect(row).toMatchObject({ name: 'Jug', sku, stock: 1, barcode: null })
    expect(row).not.toHaveProperty('description')
    // One flat record reaches two places: `price` goes to the variant and `online_price` to the
    // product.
    const changed = await items.updateProductByItemId(row.variant_id, { price: 5, online_price: 6 }, shop.id)
    expect(changed).toMatchObject({ price: 5, online_price: 6, sku, stock: 1 })
    expect((await service.getLowStockProducts(shop.id)).map((one) => one.sku)).not.toContain(sku)
    await items.deleteProductByItemId(row.variant_id, shop.id)
    expect((await service.getProducts(shop.id)).filter((one) => one.sku === sku)).toEqual([])
    // `row.id` is the product's id, which the lookup tries after the variant's. A deleted product
    // has no catalogue row, so the error comes from the lookup; the service called directly below
    // gives its own message.
    await expect(items.deleteProductByItemId(row.id, shop.id)).rejects.toThrow(
      `Product with ID ${row.id} not found`,
    )
    await expect(service.deleteProduct(row.id, shop.id)).rejects.toThrow('it may already have been removed')
  })

  test('never changes the first of several variants by mistake', async () => {
    const { id } = await mug()
    await service.addProductVariant(id, { sku: newSku(), price: 1 }, shop.id)
    // `id` is the product's, and a price belongs to a variant, so the call doesn't say which of
    // the two is meant.
    await expect(items.updateProductByItemId(id, { price: 2 }, shop.id)).rejects.toThrow(
      'has several variants',
    )
    // A name belongs to the product, so the same id is clear enough here.
    await expect(items.updateProductByItemId(id, { name: 'Pair' }, shop.id)).resolves.toMatchObject({
      name: 'Pair',
    })
  })
})

test('the online store renames products, and sells none without a price', async () => {
  const { id } = await mug({ is_online_enabled: false }, { price: 0 })
  const edit = (fields: Parameters<typeof online.OnlineProductService.update>[2]) =>
    online.OnlineProductService.update(id, shop.id, fields)
  // An empty online name falls back to the product's own instead of showing a blank.
  expect(await edit({ online_name: '', featured: true })).toMatchObject({ name: 'Mug', featured: true })
  expect(await edit({ online_name: 'Big mug' })).toMatchObject({ name: 'Big mug' })
  await expect(edit({ is_online_enabled: true })).rejects.toThrow('zero or negative price')
  const unpriced = async () =>
    (await online.getZeroPricedOnlineProducts(shop.id)).map((one) => one.product_id)
  // The general update accepts what the online service has just refused, so products without a
  // price can end up online. The list checked next exists to find them.
  await service.updateProduct(id, { is_online_enabled: true }, shop.id)
  expect(await unpriced()).toEqual([id])
  // The variant's price is still 0; an online price of its own is enough to take the product off
  // the list.
  await service.updateProduct(id, { online_price: 3 }, shop.id)
  expect(await unpriced()).toEqual([])
})

test('a restore that is refused says what stands in its way', async () => {
  const coded = { tracking_mode: 'barcode' as const, scannedBarcodes: [newSku()] }
  const { id, sku } = await mug({}, coded)
  const restore = () => service.restoreProduct(id, shop.id)
  await expect(restore()).rejects.toThrow('it may already be back')
  await service.deleteProduct(id, shop.id)
  // Takes over both the SKU and the unit's code, which shows that deleting a product frees them.
  // The restore now meets two obstacles and names the SKU first.
  const other = await mug({}, { ...coded, sku })
  await expect(restore()).rejects.toThrow('one of its SKUs')
  // Clears the first obstacle only, so the next attempt gets as far as the barcode.
  await update(other.id, {}, { id: other.variantId, sku: newSku() })
  await expect(restore()).rejects.toThrow('one of its barcodes')
  await service.deleteProduct(other.id, shop.id)
  await restore()
  expect(await detail(id)).toMatchObject({ deleted_at: null, variants: [{ sku }] })
})

test('what is inactive leaves the online catalogue, and stays in the one that can switch it on again', async () => {
  // Four ways to stand: active, product switched off, variant switched off, and one whose category
  // is switched off just below.
  const [active, ...inactive] = [
    await mug(),
    await mug({ is_active: false }),
    await mug({}, { is_active: false }),
    await mug(),
  ]
  await rows(
    `with c as (insert into categories (store_id, name, active) values ($1, 'Switched off', false) returning id)
     update products set category_id = c.id from c where products.id = $2`,
    shop.id,
    inactive[2]?.id,
  )
  const skus = [active, ...inactive].map((one) => one?.sku)
  expect(await rows('select sku from online_inventory_view where sku = any ($1)', skus)).toEqual([
    { sku: active?.sku },
  ])
  const listed = (await items.getStoreProducts(shop.id)).filter(({ sku }) => skus.includes(sku))
  // The store's own catalogue keeps all four and marks the three that are off, so that they can be
  // found and switched on again.
  expect(listed.filter((item) => !item.is_inactive).map(({ sku }) => sku)).toEqual([active?.sku])
  expect(listed).toHaveLength(4)
})

test('the catalogue, which travels by column, arrives as the rows that the view has', async () => {
  // The values are chosen to trip up a conversion: quotes, commas, brackets and a backslash in the
  // names, the word `null` as a brand beside a real null, and a list of tags beside none.
  await rows(
    `with p as (insert into products (store_id, name, brand, tags)
       values ($1, 'Zz "a", "a"', 'null', '{x,y}'), ($1, 'Zz [ü]\\', null, null) returning id, name)
     insert into product_variants (store_id, product_id, sku, price, variant_attributes)
     select $1, id, name, 2.5, '{"Size": "L"}' from p`,
    shop.id,
  )
  // The view is read directly as the yardstick. Comparing by variant id leaves the order of the
  // rows out of it.
  const view = await backend.client(shop.token).from('inventory_view').select().throwOnError()
  const byVariant = (list: { variant_id: string }[]) => new Map(list.map((row) => [row.variant_id, row]))
  expect(byVariant(await service.getProducts(shop.id))).toEqual(byVariant(view.data))
})

test('the stocks of many sizes are asked for in addresses that fit through a proxy', async () => {
  const { variantId } = await mug({}, { stock: 3 })
  // At 36 characters an id, 400 of them make 14,400, well over the limit checked below, so a
  // single request can't pass. The ids are made up and must be missing from the answer, not listed
  // with a stock of 0.
  const others = Array.from({ length: 400 }, () => crypto.randomUUID())
  const requests = vi.spyOn(globalThis, 'fetch')
  expect(await lookup.getStockLevels([...others, variantId], shop.id)).toEqual(new Map([[variantId, 3]]))
  const lengths = requests.mock.calls.map(([address]) => String(address).length)
  requests.mockRestore()
  expect(Math.max(...lengths)).toBeLessThan(8000)
})
