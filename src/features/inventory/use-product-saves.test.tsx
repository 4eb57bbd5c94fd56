// @vitest-environment happy-dom
import { QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { answerConflicts } from '@/shared/forms/merged-edits'
import { click, find, render, type } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'
import { actAs, dropNextResponse, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'
import type { BulkProductGroup } from './bulk/bulk-products.ts'
import { bulkReducer, openBulkState } from './bulk/bulk-state.ts'
import { mugCosting } from './testing/mug.ts'

// Vitest hoists `vi.mock` above the imports, so this factory and the next can't rely on values
// such as `shop` that are set up later.
vi.mock('@/foundation/auth/use-permissions', () => ({
  usePermissions: () => ({ hasPermission: () => true }),
}))
vi.mock('@/foundation/money/use-currency', async (original) => ({
  ...(await original<object>()),
  useCurrency: () => ({ formatPrice: String }),
}))
/**
 * The tests share this backend and shop and depend on their order: the last one, for instance,
 * needs the `fabric` field that the second defines.
 */
const backend = await openTestApp()
const shop = await openShop(backend, 'Corner')
// `doMock` isn't hoisted, so its factory can use the shop opened above. It affects only modules
// imported afterwards, which is why the code under test is loaded with `await import` below.
vi.doMock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: shop.id }) }))
actAs(backend, shop.token)

const { appQueryClient } = await import('@/foundation/backend/query-client')
const { setCustomFieldDefinition, setCustomFieldValue, getCustomFieldsForEntity } = await import(
  '@/services/custom-fields'
)
const { setBulkRefreshSuppressed } = await import('@/services/products/product-catalog')
const { findProductByItemId } = await import('@/services/products/product-items')
const { createProduct, deleteProduct, updateProduct } = await import('@/services/products/product-service')
const { CustomFieldsPanel } = await import('@/shared/custom-fields/custom-fields-panel')
const { useCustomFieldsForm } = await import('@/shared/custom-fields/use-custom-fields-form')
const { createBulkSaves } = await import('./bulk/bulk-saves.ts')
const { useProductSaves } = await import('./use-product-saves.tsx')

setBulkRefreshSuppressed(true)
afterAll(() => backend.close())
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The mock is shared by the tests, so calls left from one would break `toHaveBeenCalledOnce` in
  // the next. It is declared further down, which works because this callback runs after the module
  // has been evaluated.
  refreshAfterSave.mockClear()
})

/**
 * Assigned at each render of `Editor`, so the tests call the handlers of the latest render.
 */
let saves: ReturnType<typeof useProductSaves>
const refreshAfterSave = vi.fn()

/**
 * Gives the hooks a component to run in. The panel shown belongs to the same form that is passed
 * to the saves, so what a test types there goes along with the product.
 */
function Editor() {
  const customFields = useCustomFieldsForm('products', shop.id)
  saves = useProductSaves({ customFields, refreshAfterSave })
  return <CustomFieldsPanel {...customFields.panelProps()} />
}

const MUG = mugCosting(0)
/**
 * Calling it again with a name already used changes that field, as the second test does to turn
 * `pieces` into a number.
 */
const define = (fieldName: string, rest: object) =>
  setCustomFieldDefinition({
    storeId: shop.id,
    entityType: 'products',
    fieldName,
    fieldLabel: fieldName,
    ...rest,
  })
/**
 * Follows the label to its input and focuses it first, because `type` is given only the text and
 * no target.
 */
const fill = async (label: string, text: string) => {
  const { htmlFor } = find('label', label) as HTMLLabelElement
  document.getElementById(htmlFor)?.focus()
  await type(text)
}

test('a product whose save got no answer isn’t called a failure, and the list is read again', async () => {
  await render(
    <QueryClientProvider client={appQueryClient}>
      <Editor />
    </QueryClientProvider>,
  )
  // The request gets lost on the way and nothing is stored, so the next test can still create a
  // product with the SKU "MUG".
  dropNextResponse('create_product_with_variants', { arrives: false })
  await act(() => expect(saves.handleAddProduct(MUG)).rejects.toThrow())
  expect(takeToasts()).toMatchObject([{ title: 'No answer from the server' }])
  // Without an answer the client can't know whether the product exists, so the list has to be read
  // again.
  expect(refreshAfterSave).toHaveBeenCalledOnce()
})

test('a new product takes its own fields along, and a save that fails says why', async () => {
  await define('fabric', { isRequired: true })
  await define('pieces', {})
  // A request of the test before may have been answered between the two.
  appQueryClient.clear()
  await render(
    <QueryClientProvider client={appQueryClient}>
      <Editor />
    </QueryClientProvider>,
  )
  // The field definitions arrive after the first render, so the label has to be waited for.
  await vi.waitFor(() => find('label', 'fabric'))

  // The required field is still empty. Its message has to turn up in three places: the rejection,
  // the toast and the page.
  await act(() => expect(saves.handleAddProduct(MUG)).rejects.toThrow('fabric is required.'))
  expect(takeToasts()).toMatchObject([{ description: 'Failed to add product. fabric is required.' }])
  expect(document.body.textContent).toContain('fabric is required.')

  await fill('fabric', 'Clay')
  await fill('pieces', 'two')
  // Somebody else wants a number there by now.
  await define('pieces', { fieldType: 'number' })
  // The product is created even though one of its fields is refused: "two" is not a number, which
  // leads to a second toast and not to a rejection.
  await act(() => saves.handleAddProduct(MUG))
  expect(takeToasts()).toMatchObject([
    { title: 'Product Created', description: 'Mug has been added to inventory' },
    { title: 'Some of its own fields were not saved', description: 'Pieces must be a number.' },
  ])
  // This one call belongs to the successful save; the attempt stopped by the empty field did not
  // refresh the list.
  expect(refreshAfterSave).toHaveBeenCalledOnce()
  const [row] = await backend.database.query<{ id: string }>('select id from products')
  const stored = await getCustomFieldsForEntity(shop.id, 'products', row?.id)
  // The refused field doesn't hold back the other one: "Clay" is stored, while `pieces` has no
  // value.
  expect(stored.map(({ value }) => value)).toEqual(['Clay', null])

  // The mug exists by now, so submitting it again collides on its SKU.
  await fill('fabric', 'Glass')
  await act(() => expect(saves.handleAddProduct(MUG)).rejects.toThrow())
  expect(takeToasts()).toMatchObject([
    { title: 'Duplicate SKU Error', description: expect.stringContaining('"MUG" already exists') },
  ])

  const item = await findProductByItemId(row?.id ?? '', shop.id)
  if (!item) throw new Error('the product is gone')
  await act(() =>
    saves.handleUpdateProduct(item, { ...MUG, _loaded: MUG, stock: 5, _changes: ['Stock updated'] }),
  )
  expect(takeToasts()).toMatchObject([
    { title: 'Product Updated Successfully', description: 'Stock updated' },
  ])
  // Going from 3 to 5 counts as a raise of 2. `toEqual` compares the whole row, so no other column
  // may have changed.
  expect(await findProductByItemId(item.id, shop.id)).toEqual({ ...item, stock: 5, stock_raises: 2 })

  // The list still offers what a colleague has removed.
  refreshAfterSave.mockClear()
  await deleteProduct(item.product_id, shop.id)
  const changed = { ...MUG, _loaded: MUG, price: 12 }
  await act(() => expect(saves.handleUpdateProduct(item, changed)).rejects.toThrow('has been deleted'))
  // The refused save refreshes too, so that the deleted product can leave the list.
  expect(refreshAfterSave).toHaveBeenCalledOnce()
  // Empties the toasts, as the next test counts its own.
  takeToasts()
})

test('whoever changes a price hears that the product keeps its online price', async () => {
  await render(
    <QueryClientProvider client={appQueryClient}>
      <Editor />
    </QueryClientProvider>,
  )
  const id = await createProduct({ name: 'Cup' }, { sku: 'CUP', price: 9, stock: 3 }, shop.id)
  const read = async () => {
    const item = await findProductByItemId(id, shop.id)
    if (!item) throw new Error('the product is gone')
    return item
  }
  // Reads the item anew for each save, so that `_loaded` agrees with the stored price and stock
  // and only the given changes count as edits.
  const save = async (changes: object) => {
    const item = await read()
    const loaded = { ...MUG, name: 'Cup', sku: 'CUP', price: item.price, stock: item.stock }
    await act(() => saves.handleUpdateProduct(item, { ...loaded, _loaded: loaded, ...changes }))
  }
  const kept = { title: 'Some online prices stay as they are', description: expect.stringMatching(/^Cup\./) }
  // The next two saves must not bring up the online price: at the first none has been set, and the
  // second changes only the stock. That leaves one success toast for each.
  await save({ price: 10 })
  await updateProduct(id, { is_online_enabled: true, online_price: 8 }, shop.id)
  await save({ stock: 4 })
  expect(takeToasts()).toHaveLength(2)
  // The price goes from 10 to 12 while the online price stays at 8, so the hint is due beside the
  // success toast.
  await save({ price: 12 })
  const toasts = takeToasts()
  // The hint may arrive after the save has resolved. Each try appends the newly taken toasts, and
  // `push` returns the new length, so the wait ends once there are two in total.
  await vi.waitFor(() => expect(toasts.push(...takeToasts())).toBe(2))
  expect(toasts).toContainEqual(expect.objectContaining(kept))

  // Saving in bulk has to give the same hint. The price is raised from 12 to 14 through the
  // reducer, without rendering the page.
  const state = openBulkState([await read()])
  const dearer = (group: BulkProductGroup) => ({
    ...group,
    variants: group.variants.map((one) => ({ ...one, price: '14' })),
  })
  const typed = bulkReducer(state, { type: 'change', productId: id, change: dearer })
  await createBulkSaves(async () => null)(
    typed,
    shop.id,
    () => {},
    () => {},
  )
  // The array has to match in length as well, so the hint must be the only toast.
  await vi.waitFor(() => expect(takeToasts()).toMatchObject([kept]))
})

test('a detail that a colleague has changed meanwhile is asked about', async () => {
  const [row] = await backend.database.query<{ id: string }>('select id from products')
  const record = { storeId: shop.id, entityType: 'products', entityId: row?.id ?? '' } as const
  // Asks the backend and not the panel, so the final check sees what was really kept.
  const stored = async () =>
    (await getCustomFieldsForEntity(shop.id, 'products', record.entityId)).find(
      ({ field_name }) => field_name === 'fabric',
    )?.value
  await render(
    <QueryClientProvider client={appQueryClient}>
      <CustomFieldsPanel {...record} />
    </QueryClientProvider>,
  )
  await vi.waitFor(() => find('label', 'fabric'))
  await fill('fabric', 'Clay, kept for Ann')
  // Has to come after the panel has loaded and been typed into, so that saving meets a value it
  // did not start from.
  await setCustomFieldValue({ ...record, fieldName: 'fabric', value: 'Clay, kept for Ben' })
  const ask = vi.fn(async () => 'theirs' as const)
  // `answerConflicts` returns the function that undoes it, which then runs at the end of this test
  // even if an expectation fails.
  onTestFinished(answerConflicts(ask))
  await click('button', 'Save details')
  await vi.waitFor(() => expect(ask).toHaveBeenCalledWith(['fabric']))
  // Answering "theirs" gives up the typed text, so the colleague's value stays.
  expect(await stored()).toBe('Clay, kept for Ben')
})
