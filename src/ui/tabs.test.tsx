// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { TabPanel, Tabs } from '@/ui/tabs'
import { find, render } from '@/ui/testing/render'
import { useLeaveGuard } from '@/ui/use-leave-guard'

const ITEMS = [
  { value: 'hours', label: 'Hours' },
  { value: 'fees', label: 'Fees' },
] as const

test('pressing a tab chooses it once, also where that is declined', async () => {
  const choose = vi.fn()
  await render(
    <Tabs label="Store" items={ITEMS} value="hours" onValueChange={choose}>
      <TabPanel value="hours">9 to 5</TabPanel>
    </Tabs>,
  )
  const tab = find('[role=tab]', 'Fees')
  await act(async () => tab.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, button: 0 })))
  // The mock never passes the choice back, so `value` stays `hours`, and a focus that also chose
  // the tab would show up as a second call.
  expect(choose.mock.calls).toEqual([['fees']])
  expect(document.activeElement).toBe(tab)
})

function Settings({ onChoose }: { onChoose: (tab: string) => void }) {
  // With the guard on, `mayLeave` asks through `confirm`, which the test below stubs.
  useLeaveGuard(true)
  return (
    <Tabs label="Store" items={ITEMS} value="hours" onValueChange={onChoose} asksFirst>
      <TabPanel value="hours">9 to 5</TabPanel>
    </Tabs>
  )
}

test('whoever stays with unsaved changes is not asked again as the question gives the focus back', async () => {
  const ask = vi.fn(() => false)
  vi.stubGlobal('confirm', ask)
  const choose = vi.fn()
  await render(<Settings onChoose={choose} />)
  const tab = find('[role=tab]', 'Fees')
  await act(async () => tab.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, button: 0 })))
  // Acts out the question taking the focus and giving it back. The blur also removes
  // `data-pressed`, so from here only manual activation keeps the returning focus from choosing
  // the tab.
  await act(async () => tab.blur())
  await act(async () => tab.focus())
  expect([ask.mock.calls.length, choose.mock.calls.length]).toEqual([1, 0])
  // Having stayed once doesn't block the tab: Enter asks again, and a yes lets the choice through.
  ask.mockReturnValue(true)
  await act(async () => tab.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key: 'Enter' })))
  expect(choose.mock.calls).toEqual([['fees']])
})
