import { useState } from 'react'
import { useKeyPrefix } from '@/foundation/deployment/use-branding'
import { assistantStorageKey } from '@/services/assistant/assistant-panel'

/** A choice about the panel that this device remembers, where its storage allows. */
export function useStoredFlag(suffix: string) {
  const key = assistantStorageKey(useKeyPrefix(), suffix)
  const [isOn, setUnstored] = useState(() => {
    try {
      return localStorage.getItem(key) === '1'
    } catch {
      return false
    }
  })
  function set(value: boolean): void {
    setUnstored(value)
    try {
      localStorage.setItem(key, value ? '1' : '0')
    } catch {}
  }
  return { isOn, set, setUnstored }
}
