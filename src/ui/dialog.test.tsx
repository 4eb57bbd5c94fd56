// @vitest-environment happy-dom
import { useState } from 'react'
import { expect, test } from 'vitest'
import { Dialog } from '@/ui/dialog'
import { Input } from '@/ui/input'
import { SearchableSelect } from '@/ui/searchable-select'
import { click, find, press, render } from '@/ui/testing/render'

/**
 * The key changes with the step, so Next unmounts one dialog and mounts another in the same
 * update. Closing goes back to step 0, which leaves only Begin.
 */
function Steps({ withField = false }) {
  const [step, setStep] = useState(0)
  const next = () => setStep(step + 1)
  return (
    <>
      <button type="button" onClick={next}>
        Begin
      </button>
      {step > 0 && (
        <Dialog key={step} title={`Step ${step}`} onClose={() => setStep(0)}>
          {withField && <Input aria-label="Name" autoFocus />}
          <button type="button" onClick={next}>
            Next
          </button>
        </Dialog>
      )}
    </>
  )
}

// Next is pressed in Step 1 and again in Step 2, so Escape closes a third dialog. By then the
// buttons focused in between are gone, and the opener has to have been handed on from dialog to
// dialog.
test('the focus goes back to the button that opened the first of several dialogs in a row', async () => {
  await render(<Steps />)
  find('button', 'Begin').focus()
  await click('button', 'Begin')
  for (const title of ['Step 1', 'Step 2']) {
    expect(find('h2', title)).toBeTruthy()
    find('button', 'Next').focus()
    await click('button', 'Next')
  }
  await press('Escape')
  await expect.poll(() => document.activeElement).toBe(find('button', 'Begin'))
})

// `autoFocus` moves the focus before Radix would place it, so the opener must come from the lookup
// during the first render.
test('the focus goes back to the opener of a dialog whose field has taken it', async () => {
  await render(<Steps withField />)
  find('button', 'Begin').focus()
  await click('button', 'Begin')
  expect(document.activeElement).toBe(find('input', 'Name'))
  await press('Escape')
  await expect.poll(() => document.activeElement).toBe(find('button', 'Begin'))
})

// The picker counts as a field through its combobox role, and wins because it stands first.
test('the focus begins at the first field, also where that is a picker', async () => {
  await render(
    <Dialog title="New buyer" onClose={() => undefined}>
      <SearchableSelect aria-label="Customer" options={[]} onChange={() => undefined} />
      <Input aria-label="Credit limit" />
    </Dialog>,
  )
  expect(document.activeElement).toBe(find('combobox', 'Customer'))
})
