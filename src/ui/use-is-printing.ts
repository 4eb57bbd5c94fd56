import { useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'

let isPrinting = false
const listeners = new Set<() => void>()

// The sheets are laid out and counted as soon as the event has been handled; media queries change later.
for (const type of ['beforeprint', 'afterprint'])
  globalThis.addEventListener?.(type, () => {
    isPrinting = type === 'beforeprint'
    flushSync(() => {
      for (const listener of listeners) listener()
    })
  })

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const useIsPrinting = () =>
  useSyncExternalStore(
    subscribe,
    () => isPrinting,
    () => false,
  )
