// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { TabPanel, Tabs } from '@/ui/tabs'
import { find, render } from '@/ui/testing/render'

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
  expect(choose.mock.calls).toEqual([['fees']])
  expect(document.activeElement).toBe(tab)
})
