import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import type { ToastRequest } from '@/ui/toast'

/** The backend's message as people read it: without the marker that begins it. */
export const refusalText = (message: string) =>
  message
    .replace(/^insufficient_stock:/, 'Not enough stock:')
    .replace(/^credit_\w+: (.)/, (_, first: string) => first.toUpperCase())

/** An `errorToast` that words the backend's markers by the first of `wordings` in the message, else shows the message. */
export const failureToast =
  (title: string, wordings: Record<string, string> = {}) =>
  (error: unknown): ToastRequest => {
    const message = getEdgeErrorMessage(error, String(error))
    const description =
      Object.entries(wordings).find(([marker]) => message.includes(marker))?.[1] ?? refusalText(message)
    return { title, description, variant: 'destructive' }
  }
