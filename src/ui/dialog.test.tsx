// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { click, find, press, render } from '@/ui/testing/render'

function Screen({ autoFocus }: { autoFocus: boolean }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>Rename</Button>
      <Dialog open={open} onClose={() => setOpen(false)} title="New name">
        <input aria-label="Name" autoFocus={autoFocus} />
      </Dialog>
    </>
  )
}

test.each([true, false])('closing gives the focus back, with autoFocus %s on a field', async (autoFocus) => {
  await render(<Screen autoFocus={autoFocus} />)
  const opener = find('button', 'Rename')
  for (const _ of ['once', 'again']) {
    await act(async () => opener.focus())
    await click('button', 'Rename')
    expect(document.activeElement).toBe(find('input', 'Name'))
    await press('Escape')
    await vi.waitFor(() => expect(document.activeElement).toBe(opener))
  }
})
