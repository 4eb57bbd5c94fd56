import { useCallback, useRef, useState } from 'react'
import { StepUpDialog, type StepUpRequest } from '@/foundation/auth/step-up-dialog'

/** Prompts for a step-up code during a write. The page renders `dialog`. */
export function useStepUpPrompt() {
  const [request, setRequest] = useState<StepUpRequest | null>(null)
  const settle = useRef<((code: string | null) => void) | null>(null)

  const finish = useCallback((code: string | null) => {
    settle.current?.(code)
    settle.current = null
    setRequest(null)
  }, [])

  /** Resolves to the code, or null on cancel. */
  const promptStepUp = useCallback(
    (next: StepUpRequest) =>
      new Promise<string | null>((resolve) => {
        settle.current?.(null)
        settle.current = resolve
        setRequest(next)
      }),
    [],
  )

  return { promptStepUp, dialog: request && <StepUpDialog request={request} onFinish={finish} /> }
}
