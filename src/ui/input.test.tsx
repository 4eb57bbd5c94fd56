// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { Input } from '@/ui/input'
import { MoneyInput } from '@/ui/money-input'
import { NumberInput } from '@/ui/number-input'
import { Select } from '@/ui/select'
import { click, press, render, type } from '@/ui/testing/render'

/**
 * Mounts boxes in small components that hold their state, works them with focus, keys and blur,
 * and checks both what the box shows and what its owner was given. The two can differ: a number
 * box may show text that it reports as null. Blur and clicks are awaited, so that the state has
 * settled before the next step reads it. Here `trailing` is false and not undefined at first, so
 * the input sits in its frame from the start and isn't remounted at the first letter.
 */
function Search() {
  const [text, setText] = useState('')
  return <Input value={text} onValueChange={setText} trailing={text !== '' && <span>Searching</span>} />
}

test('a box that gains a spinner while somebody types keeps the focus', async () => {
  await render(<Search />)
  const input = document.querySelector('input')
  input?.focus()
  await type('Kil')
  expect(document.body.textContent).toContain('Searching')
  expect(document.activeElement).toBe(input)
})

/**
 * Save hands over the number in the state, not the text of the box, and Suggest changes that
 * number from outside, whatever the box shows by then.
 */
function Price({ onSave }: { onSave: (price: number | null) => void }) {
  const [price, setPrice] = useState<number | null>(14.9)
  return (
    <>
      <NumberInput value={price} digits={2} onValueChange={setPrice} />
      <button type="button" onClick={() => onSave(price)}>
        Save
      </button>
      <button type="button" onClick={() => setPrice(3.5)}>
        Suggest
      </button>
    </>
  )
}

// One point before three digits, as in 1.250, could part thousands or decimals, so it is refused:
// null is saved and the text stays, marked as invalid. With both signs, 1.250,00 is clear and
// gives 1250. Digits past the second go: 0.125 becomes 0.12.
test.each([
  ['1.250', null, '1.250', 'true'],
  ['€ 1.250', null, '€ 1.250', 'true'],
  ['33.3333', 33.33, '33.33', null],
  ['33,3333', 33.33, '33.33', null],
  ['0.125', 0.12, '0.12', null],
  ['1.250,00', 1250, '1250', null],
  ['12,505', 12505, '12505', null],
  ['3.5', 3.5, '3.5', null],
  ['19.50 each', 19.5, '19.5', null],
  ['2O', null, '2O', 'true'],
  ['1.250/12', null, '1.250/12', 'true'],
])('a price typed as “%s” is saved as %s', async (typed, price, shown, isInvalid) => {
  const onSave = vi.fn()
  await render(<Price onSave={onSave} />)
  const input = document.querySelector('input')
  input?.focus()
  // Each call hands over the whole text so far. On its way to 1.250 the box passes 1.25, a price
  // that can be read, and it must not stay behind in the state.
  for (const end of typed.split('').keys()) await type(typed.slice(0, end + 1))
  await act(async () => input?.blur())
  await click('button', 'Save')
  expect(onSave).toHaveBeenCalledWith(price)
  // getAttribute gives null for a missing attribute, so a price that was read carries no
  // aria-invalid at all.
  expect([input?.value, input?.getAttribute('aria-invalid')]).toEqual([shown, isInvalid])
})

test('what is pasted over a price and can’t be read doesn’t leave the price before it', async () => {
  const onSave = vi.fn()
  await render(<Price onSave={onSave} />)
  const input = document.querySelector('input')
  input?.focus()
  // In one go, so that no readable beginning changes the 14.9 first: the null below shows that the
  // box itself cleared it.
  await type('1,250.00 each/12')
  await act(async () => input?.blur())
  await click('button', 'Save')
  expect(onSave).toHaveBeenCalledWith(null)
  expect([input?.value, input?.getAttribute('aria-invalid')]).toEqual(['1,250.00 each/12', 'true'])
})

test.each([false, true])(
  'a suggestion takes the place of what can’t be read (left before: %s)',
  async (isLeft) => {
    const onSave = vi.fn()
    await render(<Price onSave={onSave} />)
    const input = document.querySelector('input')
    input?.focus()
    await type('1,250.00 each/12')
    if (isLeft) await act(async () => input?.blur())
    // Does nothing where the box was never left, so that both cases come to Suggest from a box
    // with the focus.
    input?.focus()
    await click('button', 'Suggest')
    // Leaving the box must not bring the unreadable text back over the 3.5.
    await act(async () => input?.blur())
    await click('button', 'Save')
    expect(onSave).toHaveBeenCalledWith(3.5)
    expect(input?.value).toBe('3.5')
  },
)

test.each([
  [false, '450.00'],
  [true, ''],
])('an amount that can’t be changed (%s) isn’t marked for typing', async (readOnly, marked) => {
  await render(<MoneyInput value="450.00" digits={2} readOnly={readOnly} onValueChange={vi.fn()} />)
  const input = document.querySelector('input') as HTMLInputElement
  input.focus()
  // The selected part of the text: all of it in a box that can be changed, nothing in a readonly
  // one.
  expect(input.value.slice(input.selectionStart ?? 0, input.selectionEnd ?? 0)).toBe(marked)
})

function Counts() {
  const [counts, setCounts] = useState([5, 6, 7])
  return (
    <form>
      {['lines.0.count', 'lines.1.count', 'total'].map((name, at) => (
        <NumberInput
          key={name}
          name={name}
          value={counts[at] ?? null}
          onValueChange={(count) => setCounts(counts.with(at, count ?? 0))}
        />
      ))}
    </form>
  )
}

// The first two names differ in their number alone, which makes them a list; "total" has no
// neighbours of its kind.
test('arrows go down a list of numbers, and change one that stands alone', async () => {
  await render(<Counts />)
  const boxes = [...document.querySelectorAll('input')]
  boxes[0]?.focus()
  // Two presses: the first goes to the second box, the other stays there, as the total isn't part
  // of the list.
  for (const _ of 'ab') await press('ArrowDown')
  expect(document.activeElement).toBe(boxes[1])
  boxes[2]?.focus()
  await press('ArrowDown')
  // Only the 7 went down by one. Moving through the list left the 5 and the 6 as they were.
  expect(boxes.map(({ value }) => value)).toEqual(['5', '6', '6'])
})

test('a key opens a list whose choice is saved at once, and picks nothing unseen', async () => {
  const showPicker = vi.fn()
  const choice = { value: 'buyer', options: [{ value: 'buyer', label: 'Buyer' }], onValueChange: () => {} }
  await render(
    <>
      <Select {...choice} savesAtOnce />
      <Select {...choice} />
    </>,
  )
  const picks = [...document.querySelectorAll('select')].map((select) => {
    select.showPicker = showPicker
    // dispatchEvent returns false for a key whose default was prevented. With `savesAtOnce` this
    // happens to ArrowDown and "a", while Tab still leaves the field; the plain list leaves all
    // three to the browser.
    return ['ArrowDown', 'a', 'Tab'].map((key) =>
      select.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })),
    )
  })
  expect(picks).toEqual([
    [false, false, true],
    [true, true, true],
  ])
  // Both lists share this mock, so the two calls are ArrowDown and "a" on the first one.
  expect(showPicker).toHaveBeenCalledTimes(2)
})
