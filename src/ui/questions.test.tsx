// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { DraftDialog } from '@/ui/draft-dialog'
import { click, find, press, render, type } from '@/ui/testing/render'
import { type ConfirmDeleteOptions, useConfirmDialog } from '@/ui/use-confirm-dialog'
import { usePromptDialog } from '@/ui/use-prompt-dialog'

type Asker = ReturnType<typeof useConfirmDialog> & ReturnType<typeof usePromptDialog>

function Screen({ onDrawn }: { onDrawn: (asker: Asker) => void }) {
  const confirm = useConfirmDialog()
  const prompt = usePromptDialog()
  // Both hooks return a `dialog`, and the spread keeps only the prompt's. That is why each dialog
  // is drawn from its own hook's result below.
  onDrawn({ ...confirm, ...prompt })
  return (
    <>
      {confirm.dialog}
      {prompt.dialog}
    </>
  )
}

async function renderAsker(): Promise<Asker> {
  const drawn = vi.fn<(asker: Asker) => void>()
  await render(<Screen onDrawn={drawn} />)
  // The tests keep using the functions of the first render, even after the screen has been drawn
  // again. They must therefore go on working when a later render has replaced them.
  const [first] = drawn.mock.calls
  if (!first) throw new Error('The screen was not drawn')
  return first[0]
}

/** Asks without waiting for the answer, which is looked at later. */
async function ask<T>(question: () => Promise<T>): Promise<{ answer: Promise<T> }> {
  // The promise is wrapped in an object because an async function that returned it bare would wait
  // for it. `act` would then not finish before the question was answered, and the test could never
  // answer it.
  return act(async () => ({ answer: question() }))
}

// Backing out in whatever way listed here resolves to false; it neither rejects nor leaves the
// caller waiting.
test.each<[string, () => Promise<void>, boolean]>([
  ['the confirm button', () => click('button', 'Remove'), true],
  ['the cancel button', () => click('button', 'Cancel'), false],
  ['the cross', () => click('button', 'Close'), false],
  ['Escape', () => press('Escape'), false],
])('a confirmation answered by %s', async (_, leave, answer) => {
  const { confirm } = await renderAsker()
  const question = await ask(() =>
    confirm({ title: 'Remove it?', message: 'For good.', confirmLabel: 'Remove' }),
  )
  // With the focus here, Enter confirms at once, which is why a held key matters in the next test.
  expect(document.activeElement).toBe(find('button', 'Remove'))
  await leave()
  expect(await question.answer).toBe(answer)
  expect(document.querySelector('[role=alertdialog]')).toBeNull()
})

test('Enter that is held since it opened a question gives no answer', async () => {
  const { confirm, prompt } = await renderAsker()
  const enter = { key: 'Enter', bubbles: true, cancelable: true }
  // `dispatchEvent` returns false once a handler has prevented the default. The pair [false, true]
  // thus means that a repeated Enter is stopped and a fresh one goes through.
  const isTaken = (repeat: boolean) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { ...enter, repeat }))
  await ask(() => confirm({ title: 'Remove it?' }))
  expect([isTaken(true), isTaken(false)]).toEqual([false, true])
  // Closes the first question, so that the focused element in the next check belongs to the
  // prompt.
  await click('button', 'Cancel')
  await ask(() => prompt({ title: 'Reason' }))
  expect([isTaken(true), isTaken(false)]).toEqual([false, true])
})

test('a newer question takes the place of an open one, which counts as declined', async () => {
  const { confirm } = await renderAsker()
  const first = await ask(() => confirm({ title: 'First?', message: '' }))
  const second = await ask(() => confirm({ title: 'Second?', message: '' }))
  // Without this answer the code that asked first would wait forever, since its dialog is gone.
  expect(await first.answer).toBe(false)
  expect(find('h2', 'Second?')).toBeTruthy()
  await click('button', 'Confirm')
  expect(await second.answer).toBe(true)
})

test.each<[ConfirmDeleteOptions, string]>([
  [
    { noun: 'supplier' },
    'It will be removed from your suppliers right away. You can restore it for the next 90 days, under “Deleted” on this page.',
  ],
  [{ noun: 'supplier', effect: 'Orders stop.', permanent: true }, 'Orders stop. This cannot be undone.'],
])('deleting with %j says what happens, and whether it can be undone', async (options, text) => {
  const { confirmDelete } = await renderAsker()
  await ask(() => confirmDelete('Acme', options))
  expect(find('h2', 'Delete Acme?')).toBeTruthy()
  // `toContain`, because the dialog's text also includes its title and buttons.
  expect(document.querySelector('[role=alertdialog]')?.textContent).toContain(text)
})

test('a required text is refused while blank and handed back as typed', async () => {
  const { prompt } = await renderAsker()
  const question = await ask(() => prompt({ title: 'Name', defaultValue: 'Old', required: true }))
  await type('   ')
  expect(find('button', 'Submit').hasAttribute('disabled')).toBe(true)
  // Submits past the disabled button, so it is the check in `onSubmit` that has to refuse.
  await act(async () => document.querySelector('form')?.requestSubmit())
  expect(document.querySelector('[role=dialog]')).not.toBeNull()
  // `type` replaces what is in the field, as the answer below has none of the earlier blanks
  // beyond these two.
  await type('  New')
  await click('button', 'Submit')
  expect(await question.answer).toBe('  New')
})

test('Escape asks before it drops what was typed into a prompt', async () => {
  const { prompt } = await renderAsker()
  const question = await ask(() => prompt({ title: 'Reason' }))
  await type('Two pages of reasons')
  await press('Escape')
  expect(find('button', 'Discard changes')).toBeTruthy()
  // The first Escape brought up the question about discarding; this one declines it and leads back
  // to the prompt, with its text still there to submit.
  await press('Escape')
  await click('button', 'Submit')
  expect(await question.answer).toBe('Two pages of reasons')
})

test('backing out of a prompt gives null, and the next one starts from its own text', async () => {
  const { prompt } = await renderAsker()
  const question = await ask(() => prompt({ title: 'One' }))
  await type('half')
  await click('button', 'Cancel')
  expect(await question.answer).toBeNull()
  // Neither "half" nor an empty box may show here: the new request brings its own text.
  await ask(() => prompt({ title: 'Two', defaultValue: 'start' }))
  expect(document.querySelector('input')?.value).toBe('start')
})

// `unsaved` is false, so only the `data-unsaved` mark inside the dialog can make it ask. `onClose`
// must wait until discarding is confirmed, and then run just once.
test('Escape asks too where only a part was edited that the dialog’s form knows nothing of', async () => {
  const onClose = vi.fn()
  await render(
    <DraftDialog title="Customer" unsaved={false} onClose={onClose}>
      <section data-unsaved />
    </DraftDialog>,
  )
  await press('Escape')
  expect(onClose).not.toHaveBeenCalled()
  await click('button', 'Discard changes')
  expect(onClose).toHaveBeenCalledOnce()
})
