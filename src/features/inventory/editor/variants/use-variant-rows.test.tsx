// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { CurrencyContext, type CurrencyContextValue } from '@/foundation/money/use-currency'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { click, find, render, type } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'
import { BeforeSaveContext, usePendingWork } from '../use-before-save'
import { type RowActions, useVariantRows } from './use-variant-rows'
import { VariantBulkBar } from './variant-bulk-bar'
import { VariantTableRow } from './variant-table-row'
import { blankVariant, openedVariants, type VariantsForm, variantsSchema } from './variants-form'

/**
 * Props of a table row that stay the same throughout these tests.
 */
const ROW = {
  storeId: null,
  currencySymbol: '$',
  keptShare: 1,
  isSelected: false,
  isExpanded: false,
  isOnly: false,
  onSelect: () => {},
  onExpand: () => {},
}
const skuInputs = () => [...document.querySelectorAll<HTMLInputElement>('[data-sku]')]

/**
 * Set again by each render, so after an `act` they belong to the latest one. A test that needs
 * earlier keys has to copy them first. `BulkBar` sets `form` too.
 */
let form: VariantsForm
let actions: RowActions
let keys: string[]

function Editor() {
  const [a, b, c] = [blankVariant(true), blankVariant(false), blankVariant(false)]
  // The default row starts without an SKU, while the other two have B and C.
  const opened = { ...openedVariants(null), variants: [a, { ...b, sku: 'B' }, { ...c, sku: 'C' }] }
  form = useZodForm({
    schema: variantsSchema({ stored: () => opened, countStock: () => 0 }),
    defaultValues: opened,
    onSubmit: () => {},
  })
  ;({ keys, actions } = useVariantRows(form))
  // Reading `errors` during render subscribes to them. React Hook Form tracks only the state that
  // is read, and `getFieldState` depends on that subscription.
  void form.formState.errors
  return (
    <table>
      <tbody>
        {keys.map((key, at) => (
          <VariantTableRow
            key={key}
            {...{ at, actions }}
            {...ROW}
            onRemove={actions.remove}
            control={form.control}
          />
        ))}
      </tbody>
    </table>
  )
}
const open = () =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <Editor />
    </QueryClientProvider>,
  )
const rows = () => form.getValues('variants')
/**
 * One entry for each row, by position, so an error that stayed behind when its row moved shows up
 * at the wrong place.
 */
const skuErrors = () => rows().map((_, at) => form.getFieldState(`variants.${at}.sku`).error?.message)

test('when the default row goes the first one left takes its place, and errors stay with their rows', async () => {
  await open()
  const [first = '', second = '', third = ''] = keys
  // With the SKU of the second row emptied, the submit finds two rows without one and leaves the
  // third without an error.
  await act(async () => actions.change(second, { sku: '' }))
  await act(() => form.submit())
  expect(skuErrors()).toEqual(['SKU is required', 'SKU is required', undefined])

  // The second row moves from position 1 to 0, and its error has to move with it. The default mark
  // must pass on as well, since the row that had it is gone.
  await act(async () => actions.remove(first))
  expect(keys).toEqual([second, third])
  expect(rows().map(({ is_default }) => is_default)).toEqual([true, false])
  expect(skuErrors()).toEqual(['SKU is required', undefined])

  await act(async () => actions.changeMany(new Set([second, third]), { price: 9 }))
  expect(rows().map(({ price }) => price)).toEqual([9, 9])
  // A function receives the row as it is now. Its SKU was emptied above, so the result is "B-2",
  // and the error goes without another submit.
  await act(async () => actions.change(second, (row) => ({ sku: `${row.sku}B-2` })))
  expect(skuErrors()).toEqual([undefined, undefined])
  expect(keys).toEqual([second, third])

  await act(async () => actions.add())
  // In an `act` of its own, so that the render after `add` has put the new key into `keys[2]`
  // before it is read here. The mark then leaves the row that had it.
  await act(async () => actions.makeDefault(keys[2] ?? ''))
  expect(rows().map(({ is_default, sku }) => [sku, is_default])).toEqual([
    ['B-2', false],
    ['C', false],
    ['', true],
  ])
})

test('a cell takes what is typed, also right after the rows were generated', async () => {
  await open()
  await act(async () => actions.replace([blankVariant(true), blankVariant(false)]))
  await act(async () => skuInputs()[1]?.focus())
  await type('A-1')
  // The inputs and the form are checked separately, as a cell could show the text without the form
  // having received it.
  expect(skuInputs().map(({ value }) => value)).toEqual(['', 'A-1'])
  expect(rows().map(({ sku }) => sku)).toEqual(['', 'A-1'])
})

/**
 * A form around the bulk bar that can take it away in two ways: `isSelecting` removes the bar
 * alone, while `isOpen` removes the whole form with it. The tests expect a typed price to be set
 * in the first case and discarded in the second.
 */
function BulkBar({ changeMany }: Pick<RowActions, 'changeMany'>) {
  const [isOpen, setOpen] = useState(true)
  const [isSelecting, setSelecting] = useState(true)
  // The set reaches the bar through the context and `settle` goes to the form, so that work
  // registered below can run before a submit.
  const { pendingWork, settle } = usePendingWork()
  const opened = openedVariants(null)
  // Both sizes start at a price of 9. A test can then change one of them and see which rows the
  // bar still sets.
  const row = { ...blankVariant(true), key: 'a', sku: 'A', name: 'S', price: 9, cost_price: 5 }
  const large = { ...row, key: 'b', sku: 'B', name: 'XL', is_default: false }
  const bar = useZodForm({
    schema: variantsSchema({ stored: () => opened, countStock: () => 0 }),
    defaultValues: { ...opened, name: 'Dress', category: 'c', variants: [row, large] },
    beforeSubmit: settle,
    onSubmit: () => {},
  })
  form = bar
  if (!isOpen) return null
  return (
    <BeforeSaveContext value={pendingWork}>
      <form onSubmit={bar.submit}>
        <button type="button" onClick={() => setOpen(false)}>
          Leave
        </button>
        {isSelecting && (
          <VariantBulkBar
            form={bar}
            selected={new Set(['a', 'b'])}
            changeMany={changeMany}
            onClear={() => setSelecting(false)}
          />
        )}
      </form>
    </BeforeSaveContext>
  )
}
const openBar = (actions: Parameters<typeof BulkBar>[0]) =>
  render(
    <CurrencyContext
      value={{ currencySymbol: 'KSh' } as Partial<CurrencyContextValue> as CurrencyContextValue}
    >
      <BulkBar {...actions} />
    </CurrencyContext>,
  )

// The unreadable text must stay visible and be quoted in a message, and no row may change.
test('a price for all sizes that can’t be read stays in its box, so that nobody takes it for saved', async () => {
  const changeMany = vi.fn()
  await openBar({ changeMany })
  const price = find('input', 'Price for the selected variants') as HTMLInputElement
  price.focus()
  await type('3200/=')
  await click('button', 'Set price')
  expect(price.value).toBe('3200/=')
  expect(takeToasts()).toMatchObject([{ title: expect.stringContaining('3200/=') }])
  expect(changeMany).not.toHaveBeenCalled()
})

// Each case names what somebody does next and does it. Only the last presses the button for the
// price; the others must set it as well.
test.each([
  ['saves the product', () => act(async () => document.querySelector('form')?.requestSubmit())],
  ['ends the selection', () => click('button', 'Clear')],
  ['presses “Set” at last', () => click('button', 'Set price')],
])(
  'a price for all sizes is set when somebody %s, but not over a dearer size typed since',
  async (_, goOn) => {
    const changeMany = vi.fn()
    await openBar({ changeMany })
    find('input', 'Price for the selected variants').focus()
    await type('5100')
    // XL gets its own price after 5100 was typed for both. As 5900 is higher, only row "a", still
    // at 9, may take the 5100.
    await act(async () => form.setValue('variants.1.price', 5900))
    await goOn()
    expect(changeMany).toHaveBeenCalledExactlyOnceWith(new Set(['a']), { price: 5100 })
    // Takes away the messages of this case, as the last test expects to find none.
    takeToasts()
  },
)

test('a price for all sizes is not reported as set when somebody leaves the editor', async () => {
  const changeMany = vi.fn()
  await openBar({ changeMany })
  find('input', 'Price for the selected variants').focus()
  await type('5100')
  // Unlike “Clear”, this removes the form together with the bar, so the 5100 in the box must
  // neither be set nor announced.
  await click('button', 'Leave')
  expect(changeMany).not.toHaveBeenCalled()
  expect(takeToasts()).toEqual([])
})
