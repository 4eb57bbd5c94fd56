// @vitest-environment happy-dom
import { useLayoutEffect } from 'react'
import { expect, test } from 'vitest'
import { render } from '@/ui/testing/render'
import { keepUnheardKeys } from './unheard-keys.ts'
import { useBarcodeScanner } from './use-barcode-scanner.ts'

/**
 * Both tests share this list, so the first empties it with splice(0) while reading it.
 */
const codes: string[] = []

const keysOf = (code: string) =>
  [...code, 'Enter'].map((key) => new KeyboardEvent('keydown', { key, bubbles: true }))

function scan(code: string) {
  for (const key of keysOf(code)) document.body.dispatchEvent(key)
}

function Till() {
  useBarcodeScanner({ onScan: (code) => codes.push(code), beepOnScan: false })
  // The page is in the document, and no later effect has run.
  useLayoutEffect(() => {
    // Layout effects of one component run in the order they are declared, so the hook above
    // already listens by now. With a plain effect in the hook, this scan would come too early.
    scan('12345678')
  }, [])
  return null
}

test('a code that is scanned the moment a page shows is heard', async () => {
  await render(<Till />)
  expect(codes.splice(0)).toEqual(['12345678'])
})

test('codes that are scanned while no page listens are heard by the next, once, but nothing that is typed', async () => {
  // Stands for keys pressed before the script ran; keepUnheardKeys takes them over ahead of the
  // two later scans.
  globalThis.merovantEarlyKeys = keysOf('00000001')
  keepUnheardKeys()
  scan('11111111')
  scan('22222222')
  const field = document.body.appendChild(document.createElement('input'))
  // Keys typed into an ordinary input are dropped, so no part of them shows up among the codes.
  for (const key of 'password1') field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  await render(<Till />)
  expect(codes.splice(0)).toEqual(['00000001', '11111111', '22222222', '12345678'])
  await render(<Till />)
  // The first page took the kept codes, so the second must not hear them again.
  expect(codes).not.toContain('11111111')
})
