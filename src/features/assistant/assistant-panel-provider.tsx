/*
 * Holds whether the assistant is open and hands that down with the commands that change it. A
 * question or a wish to expand waits in a ref until the panel consumes it, and the tick tells a
 * panel already on screen that something new waits.
 */
import { type ReactNode, useMemo, useRef, useState } from 'react'
import { useKeyPrefix } from '@/foundation/deployment/use-branding'
import {
  AssistantContext,
  assistantStorageKey,
  isAssistantLauncherHidden,
} from '@/services/assistant/assistant-panel'

export function AssistantPanelProvider({ children }: { children: ReactNode }) {
  const keyPrefix = useKeyPrefix()
  const [isOpen, setIsOpen] = useState(false)
  const [isDismissed, setIsDismissed] = useState(false)
  const [prefillTick, setPrefillTick] = useState(0)
  const waiting = useRef<{ prefill: string | null; expand: boolean }>({ prefill: null, expand: false })

  // Built once, as they touch only setters and the ref. Effects that depend on `open` therefore do
  // not run again when the panel opens or closes.
  const commands = useMemo(
    () => ({
      open(prefill?: string, { expanded = false } = {}) {
        if (prefill) waiting.current.prefill = prefill
        if (expanded) waiting.current.expand = true
        // A question with expansion adds 2, a plain open adds 0 and so triggers no new hand-over.
        setPrefillTick((tick) => tick + (prefill ? 1 : 0) + (expanded ? 1 : 0))
        setIsOpen(true)
      },
      close: () => setIsOpen(false),
      toggle: () => setIsOpen((wasOpen) => !wasOpen),
      consumePrefill() {
        const { prefill } = waiting.current
        // Cleared on reading, so a panel mounted later does not receive the same question again.
        waiting.current.prefill = null
        return prefill
      },
      consumeExpandIntent() {
        const { expand } = waiting.current
        waiting.current.expand = false
        return expand
      },
    }),
    [],
  )
  const panel = useMemo(
    () => ({
      ...commands,
      isOpen,
      prefillTick,
      // Read again when the prefix changes: an agency's is known only once its branding has loaded.
      isLauncherHidden: isDismissed || isAssistantLauncherHidden(keyPrefix),
      dismissLauncher() {
        setIsDismissed(true)
        try {
          localStorage.setItem(assistantStorageKey(keyPrefix, 'hidden'), 'true')
        } catch {}
      },
    }),
    [commands, isOpen, prefillTick, isDismissed, keyPrefix],
  )
  return <AssistantContext value={panel}>{children}</AssistantContext>
}
