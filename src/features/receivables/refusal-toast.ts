import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import type { ToastRequest } from '@/ui/toast'

/** What a procedure raises in words meant for the user. */
const REFUSALS = ['P0001', '22023', '42501']

/** An error toast that also gives the backend's reason for a refusal, where trying again wouldn't help. */
export const refusalToast =
  (title: string) =>
  (error: Error): ToastRequest => {
    const { code, message } = normalizeBackendError(error)
    // Invoiced goods stay in the stock until they are paid, so a count misses those that the customer has.
    const reason = message.replace(
      /^insufficient_stock: (.*)$/,
      'Not enough stock: $1. If a count took off what the customer has, add it to the stock again first. If the goods are still to come, enter the money like a part payment until then. Bread and the like, which your counts take off as sold or thrown away, belongs in custom rows, or it costs you twice.',
    )
    return { title, description: code && REFUSALS.includes(code) ? reason : undefined }
  }
