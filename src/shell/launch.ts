import { getShellKind } from '@/foundation/runtime/shell-kind'

/** Long enough that the panel doesn't flash by. */
const LAUNCH_MIN_VISIBLE_MS = 900
const LAUNCH_FADE_MS = 220
/** The desktop shell's window starts hidden: it must not stay so when the app fails to start. */
const DESKTOP_SHOW_FALLBACK_MS = 5000

const programStartTime = Date.now()
let bootFinished = false

async function showDesktopWindow(): Promise<void> {
  if (getShellKind() !== 'desktop') return
  try {
    const { getCurrentWindow } = await import('@tauri-apps/api/window')
    const shown = getCurrentWindow()
    await shown.show()
    await shown.setFocus()
  } catch {}
}

export function scheduleDesktopShowFallback(): void {
  if (getShellKind() !== 'desktop') return
  setTimeout(() => {
    if (!bootFinished) void showDesktopWindow()
  }, DESKTOP_SHOW_FALLBACK_MS)
}

/** Shoppers see the page at once, without the merchants' launch panel. */
export function skipLaunchPanel(): void {
  document.getElementById('mv-boot')?.remove()
}

/** Removes the splash screen once the app has rendered its first screen. */
export function finishBoot(): void {
  if (bootFinished) return
  const elapsed = Date.now() - programStartTime
  if (elapsed < LAUNCH_MIN_VISIBLE_MS) {
    setTimeout(finishBoot, LAUNCH_MIN_VISIBLE_MS - elapsed)
    return
  }
  bootFinished = true
  void showDesktopWindow()
  const panel = document.getElementById('mv-boot')
  panel?.classList.add('mv-boot--done')
  setTimeout(() => panel?.remove(), LAUNCH_FADE_MS)
}
