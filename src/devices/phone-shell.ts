import { dismissDialog, findTopmostOpenDialog, scrollFocusedFieldIntoView } from '@/devices/open-dialogs'
import { isNativeShell } from '@/foundation/runtime/shell-kind'

const STATUS_BAR_COLOR = '#FAFAFA'

let statusBarConfigured = false
let backButtonHandlerInstalled = false
let keyboardHandlerInstalled = false

export async function configureStatusBar(): Promise<void> {
  if (!isNativeShell() || statusBarConfigured) return
  statusBarConfigured = true
  try {
    const { StatusBar, Style } = await import('@capacitor/status-bar')
    await StatusBar.setStyle({ style: Style.Light })
    await StatusBar.setBackgroundColor({ color: STATUS_BAR_COLOR })
    await StatusBar.setOverlaysWebView({ overlay: false })
  } catch {}
}

/** The hardware button closes what is open, then goes back, and only then exits the app. */
export async function installBackButtonHandler(): Promise<void> {
  if (!isNativeShell() || backButtonHandlerInstalled) return
  backButtonHandlerInstalled = true
  try {
    const { App } = await import('@capacitor/app')
    await App.addListener('backButton', ({ canGoBack }) => {
      const dialog = findTopmostOpenDialog()
      if (dialog) dismissDialog(dialog)
      else if (canGoBack || window.history.length > 1) window.history.back()
      else void App.exitApp()
    })
  } catch {
    backButtonHandlerInstalled = false
  }
}

/** Tells the page how tall the keyboard is and keeps the field being filled in above it. */
export async function installKeyboardHandler(): Promise<void> {
  if (!isNativeShell() || keyboardHandlerInstalled) return
  keyboardHandlerInstalled = true
  const setHeight = (pixels: number) =>
    document.documentElement.style.setProperty('--keyboard-height', `${pixels}px`)
  try {
    const { Keyboard, KeyboardResize } = await import('@capacitor/keyboard')
    await Keyboard.setResizeMode({ mode: KeyboardResize.Native }).catch(() => undefined)
    await Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => {
      setHeight(keyboardHeight)
      scrollFocusedFieldIntoView()
    })
    await Keyboard.addListener('keyboardWillHide', () => setHeight(0))
  } catch {
    keyboardHandlerInstalled = false
  }
}
