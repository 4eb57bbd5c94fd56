// @vitest-environment happy-dom
import { act, useEffect, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { SearchableSelect, type SelectOption } from '@/ui/searchable-select'
import { click, find, press, render, type } from '@/ui/testing/render'

// The list scrolls its highlighted row into view, which would throw where the test's DOM has no
// such method.
Element.prototype.scrollIntoView ??= () => undefined

/**
 * Yellow stands apart from the other warm colours, so the drawn order differs from this one:
 * grouping moves Blue to the end. Orange is the row that the keyboard must skip.
 */
const OPTIONS = [
  { value: 'r', label: 'Red', group: 'Warm', keywords: ['crimson'] },
  { value: 'b', label: 'Blue', group: 'Cold' },
  { value: 'o', label: 'Orange', group: 'Warm', disabled: true },
  { value: 'y', label: 'Yellow', group: 'Warm' },
]

/** Asks a moment after the typing, and answers after another. */
function useServerOptions(text: string) {
  // `loading` is true only while these two differ, from about 10 to 30 ms after a change. Before
  // that the old options still stand, as they do while a caller waits for the typing to stop.
  const [asked, setAsked] = useState('')
  const [answered, setAnswered] = useState('')
  useEffect(() => {
    const timers = [setTimeout(() => setAsked(text), 10), setTimeout(() => setAnswered(text), 30)]
    return () => timers.forEach(clearTimeout)
  }, [text])
  // The text "x" gives the values "x1" and "x2"; before any typing they are "1" and "2".
  const options = [1, 2].map((n) => ({ value: `${answered}${n}`, label: `${answered} ${n}` }))
  return { options, loading: answered !== asked }
}

function ServerSearch({ onChange }: { onChange: (value: string) => void }) {
  const [text, setText] = useState('')
  return <SearchableSelect {...useServerOptions(text)} onChange={onChange} onSearch={setText} />
}

/**
 * Searches the whole document, because the list is drawn in a portal outside the component. A
 * closed list gives an empty array.
 */
const rows = () => [...document.querySelectorAll('[role=option]')].map((row) => row.textContent)

/**
 * Keeps the values in state, so that each choice builds on the one before it; a mere mock would
 * leave Blue as the only one chosen.
 */
function Colours() {
  const [values, setValues] = useState(['b'])
  return <SearchableSelect multiple options={OPTIONS} values={values} onValuesChange={setValues} />
}

// Values without an option are dropped before the chips are counted: of the five in the second
// case three remain, so two are shown and "+1". With only "gone" the box is blank, not the
// placeholder, since something is still chosen.
test.each([
  [['r', 'b', 'o', 'y'], 'RedBlue+2'],
  [['r', 'gone', 'b', 'lost', 'y'], 'RedBlue+1'],
  [['gone'], ''],
  [[], 'Colours'],
])('several choices %j read %j in the closed box', async (values, text) => {
  await render(
    <SearchableSelect
      multiple
      options={OPTIONS}
      values={values}
      onValuesChange={vi.fn()}
      placeholder="Colours"
    />,
  )
  expect(find('combobox', text)).toBeTruthy()
})

test('a value that no option has is shown bare, and the cross empties it without opening the list', async () => {
  const change = vi.fn()
  await render(<SearchableSelect options={OPTIONS} value="old-key" onChange={change} allowClear />)
  find('combobox', 'old-key')
  // The cross is a button beside the box and not inside it, so its click doesn't reach the trigger
  // that opens the list.
  await click('button', 'Clear selection')
  expect(change).toHaveBeenCalledExactlyOnceWith('')
  expect(rows()).toEqual([])
})

test('the keyboard searches, walks past disabled rows, wraps round and chooses', async () => {
  await render(<Colours />)
  await click('combobox', 'Blue')
  expect(rows()).toEqual(['Red', 'Orange', 'Yellow', 'Blue'])
  // Red is highlighted on opening, so one step down passes over Orange to Yellow. After that is
  // chosen, two more steps go to Blue and round to Red, which makes the order Blue, Yellow, Red.
  await press('ArrowDown')
  await press('Enter')
  await press('ArrowDown')
  await press('ArrowDown')
  await press('Enter')
  find('button', 'BlueYellow+1')
  // Only Red's keyword "crimson" holds these letters, and case doesn't matter.
  await type('CRIM')
  expect(rows()).toEqual(['Red'])
})

test('a code that is scanned takes the place of the one before it, and stays chosen when it is scanned twice', async () => {
  await render(<Colours />)
  await click('combobox', 'Blue')
  const box = document.querySelector('input')
  box?.focus()
  // The third code names the same option as the second. Choosing a row again would normally remove
  // it, but not when the typed text is the option's whole label.
  for (const code of ['Red', 'YELLOW', 'yellow']) {
    await type(code)
    await press('Enter')
    // The text is selected from end to end, so the next code overwrites it.
    expect([box?.selectionStart, box?.selectionEnd]).toEqual([0, code.length])
  }
  find('button', 'BlueRed+1')
})

test('opens at what is chosen, so that Enter changes nothing', async () => {
  const change = vi.fn()
  await render(<SearchableSelect options={OPTIONS} value="b" onChange={change} />)
  await click('combobox', 'Blue')
  // Opening highlights the row of the current value. Were it the first row instead, this Enter
  // would choose Red. The callback still runs, with the value that was there already.
  await press('Enter')
  expect(change).toHaveBeenCalledExactlyOnceWith('b')
})

test('offers to create only what no option is called', async () => {
  const create = vi.fn()
  await render(<SearchableSelect options={OPTIONS} onChange={vi.fn()} onCreate={create} />)
  await click('combobox', 'Select…')
  // Spaces and case are ignored in the comparison, so this counts as the name of Red and no row
  // for creating appears.
  await type(' red ')
  expect(rows()).toEqual(['Red'])
  await type(' navy ')
  expect(rows()).toEqual(['Create “navy”'])
  await press('Enter')
  // The name arrives trimmed, and a single choice closes the list after creating.
  expect(create).toHaveBeenCalledExactlyOnceWith('navy')
  expect(rows()).toEqual([])
})

interface GrowingListProps {
  onChange: (value: string) => void
  onCreate: () => void
  onMissing: () => void
}

function GrowingList({ onMissing, ...props }: GrowingListProps) {
  const [options, setOptions] = useState<readonly SelectOption[]>(OPTIONS)
  const readAgain = () => {
    onMissing()
    // The new option comes 20 ms later, so for a while the search finds nothing and creating is
    // the only row.
    setTimeout(() => setOptions([...OPTIONS, { value: 'n', label: 'Navy blue' }]), 20)
  }
  return <SearchableSelect {...props} options={options} onMissing={readAgain} />
}

test('reads the options again when a search finds none, and Enter then takes what a colleague has added', async () => {
  const [choose, create, readAgain] = [vi.fn(), vi.fn(), vi.fn()]
  await render(<GrowingList onChange={choose} onCreate={create} onMissing={readAgain} />)
  await click('combobox', 'Select…')
  await type('nav')
  // Both texts find nothing at first, yet they may cause only one reading between them.
  await type('navy')
  await vi.waitFor(() => expect(rows()).toEqual(['Navy blue', 'Create “navy”']))
  expect(readAgain).toHaveBeenCalledOnce()
  // Creating was highlighted while it was the only row. Its row value changes from "only create"
  // to "create" once something is found, so the highlight falls to the first option, and Enter
  // takes that.
  await press('Enter')
  expect(choose).toHaveBeenCalledExactlyOnceWith('n')
  expect(create).not.toHaveBeenCalled()
})

/**
 * Loading ends after 5 ms with the list as empty as before, the very state that asked for the
 * reading.
 */
function FailingList({ onMissing }: { onMissing: () => void }) {
  const [isLoading, setIsLoading] = useState(false)
  const readAgain = () => {
    onMissing()
    setIsLoading(true)
    setTimeout(() => setIsLoading(false), 5)
  }
  return <SearchableSelect options={[]} loading={isLoading} onChange={vi.fn()} onMissing={readAgain} />
}

test('reads options that can’t be loaded only once more for a search', async () => {
  const readAgain = vi.fn()
  await render(<FailingList onMissing={readAgain} />)
  await click('combobox', 'Select…')
  await type('nav')
  // Long enough for many rounds of 5 ms, so a reading that set off the next one would show up as
  // further calls.
  await act(() => new Promise((resolve) => setTimeout(resolve, 100)))
  expect(readAgain).toHaveBeenCalledOnce()
})

test('lists everything it is given when the caller searches', async () => {
  const search = vi.fn()
  await render(<SearchableSelect options={OPTIONS} onChange={vi.fn()} onSearch={search} />)
  await click('combobox', 'Select…')
  await type('zzz')
  expect(search).toHaveBeenLastCalledWith('zzz')
  // No colour matches "zzz", so all four rows show that the component's own filter is left out.
  expect(rows()).toHaveLength(4)
})

test('Enter chooses the first row that the caller found', async () => {
  const choose = vi.fn()
  await render(<ServerSearch onChange={choose} />)
  await click('combobox', 'Select…')
  await type('x')
  // Waits past the answer at 30 ms. The highlight still names a row of the old answer by then, and
  // has to move to the first new one.
  await act(() => new Promise((resolve) => setTimeout(resolve, 60)))
  await press('Enter')
  expect(choose).toHaveBeenCalledExactlyOnceWith('x1')
})

test('of thousands of options the first are drawn, and typing finds the others', async () => {
  // If the search looked at values, "2999" would match all 3000 options; finding a single row
  // shows that it goes by the labels.
  const options = Array.from({ length: 3000 }, (_, at) => ({
    // Every id holds the number that is sought.
    value: `${String(at).padStart(8, '0')}-2999-4000-8000-000000000000`,
    label: `Shelf ${at}`,
  }))
  await render(<SearchableSelect options={options} onChange={vi.fn()} />)
  await click('combobox', 'Select…')
  // The first few rows are drawn at once and the rest, up to 300, in a later transition. The note
  // counts what is beyond that: 3000 less 300.
  expect(rows()).toHaveLength(300)
  expect(document.body.textContent).toContain('2700 more: type to find them')
  await type('shelf 2999')
  expect(rows()).toEqual(['Shelf 2999'])
})

// A whole label beats one that merely contains the text, and a label that begins with it beats one
// with it further in. Words match without the dash and slash between them.
test.each([
  ['india', 'India'],
  ['guinea', 'Guinea'],
  ['gui', 'Guinea-Bissau'],
  ['ocean', 'British Indian Ocean Territory'],
  ['paint white 2 l matt', 'Paint White — 2 L / Matt'],
])('Enter after typing "%s" chooses %s', async (typed, chosen) => {
  // The weaker matches stand before the better ones, so taking the first match in the given order
  // would fail: "Equatorial Guinea" and "Guinea-Bissau" both come before "Guinea".
  const labels = [
    'Paint Broken White — 2 L / Matt',
    'Paint White — 2 L / Matt',
    'British Indian Ocean Territory',
    'Equatorial Guinea',
    'Guinea-Bissau',
    'Guinea',
    'India',
  ]
  const change = vi.fn()
  await render(
    <SearchableSelect options={labels.map((label) => ({ value: label, label }))} onChange={change} />,
  )
  await click('combobox', 'Select…')
  await type(typed)
  await press('Enter')
  expect(change).toHaveBeenCalledExactlyOnceWith(chosen)
})
