// @vitest-environment happy-dom
import { useLayoutEffect } from 'react'
import { expect, test } from 'vitest'
import { render } from '@/ui/testing/render'
import { useBarcodeScanner } from './use-barcode-scanner.ts'

const codes: string[] = []

function Till() {
  useBarcodeScanner({ onScan: (code) => codes.push(code), beepOnScan: false })
  // The page is in the document, and no later effect has run.
  useLayoutEffect(() => {
    for (const key of [...'12345678', 'Enter'])
      document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  }, [])
  return null
}

test('a code that is scanned the moment a page shows is heard', async () => {
  await render(<Till />)
  expect(codes).toEqual(['12345678'])
})
