import { setTimeout } from 'node:timers/promises'
import type { Page } from '@playwright/test'

const KEY_MS = 4
/** From the keyboard to the scanner and back. */
const REACH_MS = 120

/**
 * Types codes as a scanner does: a key every few milliseconds and Enter after each code. Each key bears the time at
 * which it was due, so that it is a scan however busy this machine is.
 */
export async function scan(page: Page, ...codes: string[]): Promise<void> {
  const keyboard = await page.context().newCDPSession(page)
  const keyPresses: Promise<unknown>[] = []
  let due = Date.now() + REACH_MS
  for (const key of codes.flatMap((code) => [...code, 'Enter'])) {
    due += KEY_MS
    if (due > Date.now()) await setTimeout(due - Date.now())
    const timestamp = due / 1000
    const text = key === 'Enter' ? '\r' : key
    keyPresses.push(
      keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text, timestamp }),
      keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', key, timestamp }),
    )
  }
  await Promise.all([...keyPresses, setTimeout(REACH_MS)])
  await keyboard.detach()
}
