import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import type { ToastRequest } from '@/ui/toast'

/** An `errorToast` that words the backend's markers by the first of `wordings` in the message, else shows the message. */
export const failureToast =
  (title: string, wordings: Record<string, string> = {}) =>
  (error: unknown): ToastRequest => {
    const message = getEdgeErrorMessage(error, String(error))
    const description = Object.entries(wordings).find(([marker]) => message.includes(marker))?.[1] ?? message
    return { title, description, variant: 'destructive' }
  }
