// @vitest-environment happy-dom
import { beforeAll, expect, test, vi } from 'vitest'
import { dismissDialog, findTopmostOpenDialog } from './open-dialogs'

beforeAll(() => {
  // The test's document has no layout.
  HTMLElement.prototype.getClientRects = () => Object.assign([], { item: () => null })
  Object.defineProperty(HTMLElement.prototype, 'offsetParent', {
    get: function (this: HTMLElement) {
      return this.hidden ? null : document.body
    },
  })
})

test.each([
  ['<i role="dialog" data-state="open" id="a"></i><i role="alertdialog" id="b"></i>', 'b'],
  ['<i role="alertdialog" id="b"></i><i role="dialog" data-state="open" id="a"></i>', 'b'],
  ['<i role="dialog" id="a"></i><i role="dialog" id="b" hidden></i>', 'a'],
  ['<i role="dialog" id="a"></i><i role="dialog" id="b"></i>', 'b'],
  ['<i role="dialog" aria-hidden="true" id="a"></i>', undefined],
  ['', undefined],
])('of %s closes %s', (dialogs, id) => {
  document.body.innerHTML = dialogs
  expect(findTopmostOpenDialog()?.id).toBe(id)
})

test('a dialog is closed by its own button, else by Escape', () => {
  const closed = vi.fn()
  document.body.innerHTML = '<i role="dialog"><button aria-label="Close"></button></i><i role="dialog"></i>'
  document.querySelector('button')?.addEventListener('click', () => closed('button'))
  document.addEventListener('keydown', ({ key }) => closed(key), { once: true })
  for (const dialog of document.querySelectorAll<HTMLElement>('i')) dismissDialog(dialog)
  expect(closed.mock.calls).toEqual([['button'], ['Escape']])
})
