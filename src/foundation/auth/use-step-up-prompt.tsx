import { useCallback, useRef, useState } from 'react'
import { StepUpDialog, type StepUpRequest } from '@/foundation/auth/step-up-dialog'

/** Asks for a mailed code in the middle of a change. The page renders `dialog`. */
export function useStepUpPrompt() {
  const [request, setRequest] = useState<StepUpRequest | null>(null)
  const settle = useRef<((code: string | null) => void) | null>(null)

  const finish = useCallback((code: string | null) => {
    settle.current?.(code)
    settle.current = null
    setRequest(null)
  }, [])

  /** Gives the code, or null when the person gives up. */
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
