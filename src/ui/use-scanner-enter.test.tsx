// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test } from 'vitest'
import { render } from '@/ui/testing/render'
import { useScannerEnter } from '@/ui/use-scanner-enter'

function CodeField() {
  // The old code shows whether a scan replaced the text or was added behind it.
  const [code, setCode] = useState('GC-OLD-1')
  return (
    <input
      data-code
      value={code}
      onChange={(event) => setCode(event.target.value)}
      onKeyDown={useScannerEnter()}
    />
  )
}

/** Keys go behind what the field has, as they do after a second click. */
async function enter(
  text: string,
  msBetweenKeys: number,
  pause = { keysBefore: 0, ms: 0 },
): Promise<{ value: string; isKept: boolean }> {
  const field = document.querySelector('input') as HTMLInputElement
  let isKept = false
  for (const [at, key] of [...text, 'Enter'].entries()) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    // The hook measures gaps by `timeStamp`, so each key gets a made-up one; keys from index
    // `keysBefore` on come `ms` later.
    Object.defineProperty(event, 'timeStamp', {
      value: 10_000 + at * msBetweenKeys + (at < pause.keysBefore ? 0 : pause.ms),
    })
    await act(async () => field.dispatchEvent(event))
    // Enter comes last, so its result is the one returned.
    isKept = event.defaultPrevented
    // A dispatched keydown types nothing. The character is added afterwards, as in a browser,
    // where the handler still sees the text before it.
    if (key !== 'Enter') field.value += key
  }
  return { value: field.value, isKept }
}

// For eight characters the pace must stay below 50 ms: 40 passes, 80 doesn't. Four need less than
// 30 ms, also before Enter.
test.each([
  ['a scanner', 'GC-NEW-2', 4, { value: 'GC-NEW-2', isKept: true }],
  ['a scanner of short codes', '1002', 4, { value: '1002', isKept: true }],
  ['a slow scanner', 'GC-NEW-2', 40, { value: 'GC-NEW-2', isKept: true }],
  ['somebody who types quickly', 'GC-NEW-2', 80, { value: 'GC-OLD-1GC-NEW-2', isKept: false }],
])('%s enters a code', async (_, code, msBetweenKeys, expected) => {
  await render(<CodeField />)
  expect(await enter(code, msBetweenKeys)).toEqual(expected)
})

// The gap of 484 ms is left out of the pace: (10,520 − 10,484) / 10 = 3.6 ms.
test.each([1, 3])('a code is whole though its scanner has paused after %i keys', async (keysBefore) => {
  await render(<CodeField />)
  const entered = await enter('GC202700017', 4, { keysBefore, ms: 480 })
  expect(entered).toEqual({ value: 'GC202700017', isKept: true })
})
