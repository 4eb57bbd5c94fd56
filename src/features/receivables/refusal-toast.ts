import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import type { ToastRequest } from '@/ui/toast'

/** What a procedure raises in words meant for the user. */
const REFUSALS = ['P0001', '22023', '42501']

/** An error toast that also gives the backend's reason for a refusal, where trying again wouldn't help. */
export const refusalToast =
  (title: string) =>
  (error: Error): ToastRequest => {
    const { code, message } = normalizeBackendError(error)
    const reason = message.replace('insufficient_stock:', 'Not enough stock:')
    return { title, description: code && REFUSALS.includes(code) ? reason : undefined }
  }
