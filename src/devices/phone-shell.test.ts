// @vitest-environment happy-dom
import { beforeAll, expect, test, vi } from 'vitest'
import { configureStatusBar, installBackButtonHandler, installKeyboardHandler } from '@/devices/phone-shell'

/** What the shell was told, and what it tells in turn. */
const shell = vi.hoisted(() => {
  const listeners = new Map<string, (event: object) => void>()
  const addListener = vi.fn(async (event: string, listener: (event: object) => void) => {
    listeners.set(event, listener)
  })
  return {
    tell: (event: string, detail = {}) => listeners.get(event)?.(detail),
    App: { addListener, exitApp: vi.fn() },
    StatusBar: { setStyle: vi.fn(), setBackgroundColor: vi.fn(), setOverlaysWebView: vi.fn() },
    Keyboard: { addListener, setResizeMode: vi.fn().mockRejectedValue(new Error('not here')) },
  }
})
vi.mock('@capacitor/app', () => shell)
vi.mock('@capacitor/status-bar', () => ({ ...shell, Style: { Light: 'LIGHT' } }))
vi.mock('@capacitor/keyboard', () => ({ ...shell, KeyboardResize: { Native: 'native' } }))

async function start() {
  await Promise.all([configureStatusBar(), installBackButtonHandler(), installKeyboardHandler()])
}

beforeAll(async () => {
  await start()
  expect(shell.App.addListener).not.toHaveBeenCalled()
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  await start()
  await start()
})

test('the shell is fitted once', () => {
  expect(shell.StatusBar.setBackgroundColor).toHaveBeenCalledExactlyOnceWith({ color: '#FAFAFA' })
  expect(shell.App.addListener).toHaveBeenCalledTimes(3)
})

test('the back button closes what is open, then goes back, then leaves', () => {
  const back = vi.spyOn(window.history, 'back').mockImplementation(() => undefined)
  document.body.innerHTML = '<div role="alertdialog"><button aria-label="Close"></button></div>'
  const dialog = document.querySelector('div')
  if (!dialog) throw new Error('the page has no dialog')
  vi.spyOn(dialog, 'getClientRects').mockReturnValue(Object.assign([new DOMRect()], { item: () => null }))
  const close = vi.fn()
  dialog.querySelector('button')?.addEventListener('click', close)

  shell.tell('backButton', { canGoBack: true })
  expect([close, back, shell.App.exitApp].map(({ mock }) => mock.calls.length)).toEqual([1, 0, 0])
  dialog.remove()
  shell.tell('backButton', { canGoBack: true })
  expect([close, back, shell.App.exitApp].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0])
  shell.tell('backButton', { canGoBack: false })
  expect([close, back, shell.App.exitApp].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1])
})

test('the page knows how tall the keyboard is', () => {
  const height = () => document.documentElement.style.getPropertyValue('--keyboard-height')
  shell.tell('keyboardWillShow', { keyboardHeight: 300 })
  expect(height()).toBe('300px')
  shell.tell('keyboardWillHide')
  expect(height()).toBe('0px')
})
