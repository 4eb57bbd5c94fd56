/*
 * Checks the rules the database keeps for categories, subcategories, products and coded units,
 * against one shop that is opened once and shared by the tests. Most rows are put in with plain
 * SQL, while the behaviour under test is mostly driven through the owner's client, so that the
 * owner's rights apply too. State stays behind from test to test: a name or SKU that is still live
 * can collide with a later one, and the first test counts rows under Shoes, so the order of the
 * tests matters.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { Database as Tables } from '../../src/foundation/backend/database.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { openShop, type Shop } from '../testing/shops.ts'

let backend: TestBackend
let shop: Shop
let owner: SupabaseClient<Tables>
const categories: Record<string, string> = {}

/**
 * Builds the insert from the keys of the row: `add('categories', { name: 'Bags' })` becomes
 * `insert into categories (store_id,name) values ($1,$2)`. The shop's id is put in front of both
 * lists, which keeps names and values in step. Only values are bound; table and column names go
 * into the text as they are. Reading the id through `to_jsonb` gives null for a table without such
 * a column, and '' is returned then.
 */
const add = async (table: string, row: Record<string, unknown>): Promise<string> => {
  const names = ['store_id', ...Object.keys(row)]
  const [stored] = await backend.database.query<{ id: string }>(
    `insert into ${table} (${names}) values (${names.map((_, at) => `$${at + 1}`)}) returning to_jsonb(${table}) ->> 'id' as id`,
    [shop.id, ...Object.values(row)],
  )
  return stored?.id ?? ''
}
/**
 * Looks the category's id up when called, so it works only once `beforeAll` has filled
 * `categories`.
 */
const branch = (name: string, parent_id: string | null = null, category = 'Shoes') =>
  add('subcategories', { name, parent_id, category_id: categories[category] })
/**
 * `soft_delete_row` and `restore_row` take the same three arguments, so one object serves both.
 */
const deletion = (table: string, id: string) => ({ p_table: table, p_store_id: shop.id, p_id: id })

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Catalogue')
  owner = backend.client(shop.token)
  // Comes after `openShop`, because `add` reads `shop.id`.
  for (const name of ['Shoes', 'Bags']) categories[name] = await add('categories', { name })
})
afterAll(() => backend.close())

describe('subcategories', () => {
  // A query with `in` promises no order, so the rows are put back in the order of the ids asked
  // for. An id that isn't found gives undefined in its place, rather than shifting the others.
  const states = async (...ids: string[]) => {
    const { data } = await owner
      .from('subcategories')
      .select('id, active, category_id, parent_id')
      .in('id', ids)
    return ids.map((id) => data?.find((row) => row.id === id))
  }

  test('are switched off with everything below, and on with everything above', async () => {
    const boots = await branch('Boots')
    const winter = await branch('Winter boots', boots)
    const lined = await branch('Lined', winter)
    const scope = { p_store_id: shop.id }
    const off = await owner.rpc('set_category_active_cascade', {
      ...scope,
      p_id: categories.Shoes ?? '',
      p_active: false,
    })
    // The category itself and the three subcategories made above: 1 + 3. Subcategories that
    // another test had left under Shoes would fall under the same cascade.
    expect(off.data).toBe(4)
    // Switching the middle one on reaches upwards only: Boots and the category come on with it,
    // while Lined, below it, stays off.
    await owner.rpc('activate_subcategory_with_ancestors', { ...scope, p_id: winter })
    expect((await states(boots, winter, lined)).map((row) => row?.active)).toEqual([true, true, false])
    const { data } = await owner.from('categories').select('active').eq('name', 'Shoes').single()
    expect(data?.active).toBe(true)
    await owner.rpc('set_subcategory_active_cascade', { ...scope, p_id: boots, p_active: false })
    expect((await states(boots, winter, lined)).map((row) => row?.active)).toEqual([false, false, false])
  })

  test('go off with their category, and those that were on come back with it', async () => {
    const [on, below, off] = [await branch('Slippers'), await branch('Felt slippers'), await branch('Spats')]
    // All three start at the top level, and this update hangs one below another, so the way back
    // is checked for a nested row as well.
    await owner.from('subcategories').update({ parent_id: on }).eq('id', below)
    // Switched off before its category is, which is what must keep it off when the category
    // returns.
    await owner.from('subcategories').update({ active: false }).eq('id', off)
    const p_id = categories.Shoes ?? ''
    await owner.rpc('set_category_active_cascade', { p_store_id: shop.id, p_id, p_active: false })
    const meanwhile = (await states(on, below, off)).map((row) => row?.active)
    // A plain update of the category's row, not a procedure, has to bring the subcategories back.
    await owner.from('categories').update({ active: true }).eq('id', p_id)
    expect(meanwhile).toEqual([false, false, false])
    expect((await states(on, below, off)).map((row) => row?.active)).toEqual([true, true, false])
  })

  test('move to another category with their branch, unless a name there is taken', async () => {
    const top = await branch('Sandals')
    const below = await branch('Beach', top)
    // Clears the parent along with the category, since a parent in the old category could not hold
    // a row of the new one.
    const move = (id: string, category: string) =>
      owner
        .from('subcategories')
        .update({ category_id: categories[category], parent_id: null })
        .eq('id', id)
        .select('id')
    expect((await move(top, 'Bags')).error).toBeNull()
    // Only the top row was written, yet the one below has followed it and still hangs from it.
    expect((await states(below))[0]).toMatchObject({ category_id: categories.Bags, parent_id: top })
    // Differs from Beach in case and in level, and still takes its name in Shoes. The clash is
    // therefore with a row below the one being moved, and 23505, a unique violation, must refuse
    // the move as a whole.
    await branch('beach', null, 'Shoes')
    expect((await move(top, 'Shoes')).error?.code).toBe('23505')
    expect((await states(below))[0]).toMatchObject({ category_id: categories.Bags })
  })

  test('never stand below themselves, nor below another category’s or a deleted one', async () => {
    const top = await branch('Loafers')
    const below = await branch('Tassel', top)
    const bag = await branch('Totes', null, 'Bags')
    const hang = (parent_id: string) => owner.from('subcategories').update({ parent_id }).eq('id', top)
    // Tassel already hangs from Loafers, so this would close a circle; it is refused as a check
    // violation. The next one, a parent from another category, is refused as a foreign key
    // violation.
    expect((await hang(below)).error?.code).toBe('23514')
    expect((await hang(bag)).error?.code).toBe('23503')
    const deletedBranch = await branch('Clogs')
    await owner.rpc('soft_delete_row', deletion('subcategories', deletedBranch))
    expect((await hang(deletedBranch)).error?.message).toBe('The parent subcategory has been deleted.')
  })
})

describe('deleting and restoring', () => {
  test('a subcategory lets its children and products go, and takes them back while its name is free', async () => {
    const deletedBranch = await branch('Heels')
    const child = await branch('Stilettos', deletedBranch)
    // Three products start in the same subcategory and part ways while it is deleted: one is left
    // alone, one is given another subcategory and one another category.
    const product = await add('products', {
      name: 'Pump',
      category_id: categories.Shoes,
      subcategory_id: deletedBranch,
    })
    const moved = await add('products', {
      name: 'Mule',
      category_id: categories.Shoes,
      subcategory_id: deletedBranch,
    })
    const elsewhere = await add('products', {
      name: 'Heel pad',
      category_id: categories.Shoes,
      subcategory_id: deletedBranch,
    })
    const placeOf = async (id: string) =>
      (await owner.from('products').select('subcategory_id').eq('id', id).single()).data?.subcategory_id
    expect((await owner.rpc('soft_delete_row', deletion('subcategories', deletedBranch))).data).toEqual({
      ok: true,
    })
    // Deleting twice is answered with `ok: false`, not with an error.
    expect((await owner.rpc('soft_delete_row', deletion('subcategories', deletedBranch))).data).toMatchObject(
      {
        ok: false,
      },
    )
    const above = async () =>
      (await owner.from('subcategories').select('parent_id').eq('id', child).single()).data?.parent_id
    expect(await above()).toBeNull()
    expect(await placeOf(product)).toBeNull()
    // A restore must not undo what was decided in the meantime, so this product has to stay with
    // the child, and the next one has to stay without a subcategory.
    await owner.from('products').update({ subcategory_id: child }).eq('id', moved).throwOnError()
    await owner.from('products').update({ category_id: categories.Bags }).eq('id', elsewhere).throwOnError()
    // The same name in lower case is enough to block the restore, until this row is deleted in
    // turn.
    const taken = await branch('heels')
    expect((await owner.rpc('restore_row', deletion('subcategories', deletedBranch))).data).toMatchObject({
      ok: false,
    })
    await owner.rpc('soft_delete_row', deletion('subcategories', taken))
    expect((await owner.rpc('restore_row', deletion('subcategories', deletedBranch))).data).toEqual({
      ok: true,
    })
    expect(await above()).toBe(deletedBranch)
    expect([await placeOf(product), await placeOf(moved), await placeOf(elsewhere)]).toEqual([
      deletedBranch,
      child,
      null,
    ])
    // Marks the restored row as deleted again, 91 days ago. Its name is free now, so age is what
    // remains to refuse the restore.
    await backend.database.query(
      `update subcategories set deleted_at = now() - interval '91 days' where id = $1`,
      [deletedBranch],
    )
    expect((await owner.rpc('restore_row', deletion('subcategories', deletedBranch))).data).toMatchObject({
      ok: false,
    })
  })

  test('a product frees its SKUs and unit codes, and takes them back with its stock', async () => {
    // Uses the same SKU and unit code at each call, so a second call can succeed only while the
    // first product is deleted.
    const stocked = async (name: string) => {
      const product_id = await add('products', { name })
      const variant = await add('product_variants', {
        product_id,
        sku: 'CAM-1',
        price: 10,
        tracking_mode: 'barcode',
      })
      await add('barcode_inventory', { variant_id: variant, barcode: 'UNIT-1' })
      return product_id
    }
    const listed = async () =>
      (await owner.from('inventory_view').select('name, stock').eq('sku', 'CAM-1')).data
    const first = await stocked('Camera')
    // Each `add` is a statement of its own, so the product Twin stays behind without a variant
    // when its SKU is refused.
    await expect(stocked('Twin')).rejects.toThrow('product_variants_sku_key')
    await owner.rpc('soft_delete_row', deletion('products', first))
    expect(await listed()).toEqual([])
    const second = await stocked('Camera II')
    expect(await listed()).toEqual([{ name: 'Camera II', stock: 1 }])
    // The second camera holds the SKU and the unit code now, so the first can't return before that
    // one is deleted.
    expect((await owner.rpc('restore_row', deletion('products', first))).data).toMatchObject({ ok: false })
    await owner.rpc('soft_delete_row', deletion('products', second))
    expect((await owner.rpc('restore_row', deletion('products', first))).data).toEqual({ ok: true })
    expect(await listed()).toEqual([{ name: 'Camera', stock: 1 }])
  })

  test('only listed tables, and only for those who manage them', async () => {
    expect((await owner.rpc('soft_delete_row', deletion('users', shop.ownerId))).error?.message).toContain(
      'users',
    )
    const rival = await openShop(backend, 'Rival')
    const product = await add('products', { name: 'Mine' })
    const { error } = await backend.client(rival.token).rpc('soft_delete_row', deletion('products', product))
    // 42501 is the code for insufficient privilege: the rival is signed in, but to another shop.
    expect(error?.code).toBe('42501')
  })
})

test('stock of a variant with coded units is the number of those available, whatever is written', async () => {
  const product_id = await add('products', { name: 'Phone' })
  const variant_id = await add('product_variants', {
    product_id,
    sku: 'PHONE',
    price: 100,
    tracking_mode: 'barcode',
  })
  const unit = (barcode: string) => ({ store_id: shop.id, variant_id, barcode })
  await owner.from('barcode_inventory').insert([unit('A'), unit('B'), unit('C')])
  // Of three units one is now sold, which leaves B and C.
  await backend.database.query(`update barcode_inventory set status = 'sold' where barcode = 'A'`)
  // Asks for a stock of 40 and gets 2, the units available, while the threshold written along with
  // it is kept.
  const { data } = await owner
    .from('inventory_tracking')
    .upsert({ variant_id, store_id: shop.id, stock: 40, threshold: 5 })
    .select('stock, threshold, last_restocked')
    .single()
  expect(data).toEqual({ stock: 2, threshold: 5, last_restocked: expect.any(String) })
  // Names a sold unit and an available one. Only B goes, A stays on record as sold, and the stock
  // falls from 2 to 1.
  await owner.from('barcode_inventory').delete().eq('store_id', shop.id).in('barcode', ['A', 'B'])
  const left = await owner
    .from('barcode_inventory')
    .select('barcode, status')
    .eq('variant_id', variant_id)
    .order('barcode')
  expect(left.data).toEqual([
    { barcode: 'A', status: 'sold' },
    { barcode: 'C', status: 'available' },
  ])
  expect((await owner.from('inventory_view').select('stock').eq('sku', 'PHONE').single()).data?.stock).toBe(1)
})
