import type { Page } from '@playwright/test'

const KEY_MS = 4

/** Types codes as a scanner does: every key in a few milliseconds and Enter after each code, however busy this machine is. */
export async function scan(page: Page, ...codes: string[]): Promise<void> {
  const keyboard = await page.context().newCDPSession(page)
  let timestamp = Date.now() / 1000
  const sent = codes
    .flatMap((code) => [...code, 'Enter'])
    .flatMap((key) => {
      timestamp += KEY_MS / 1000
      const text = key === 'Enter' ? '\r' : key
      return [
        keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text, timestamp }),
        keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', key, timestamp }),
      ]
    })
  await Promise.all(sent)
  await keyboard.detach()
}
