/*
 * Shows a failed channel request as a toast, and replaces the caller's text where the channel just
 * isn't offered.
 */
import { channelLabel } from '@/services/integrations/sales-channels'
import { toast } from '@/ui/toast'

/** Whether the failure only says that this deployment doesn't offer the channel. */
export function isChannelUnavailableError(error: unknown): boolean {
  // Object() makes an empty object of null or undefined, so this never throws on them. The status
  // may sit on the error or on its `context`.
  const { status, context, message } = Object(error)
  return status === 503 || context?.status === 503 || /not configured|not available/i.test(String(message))
}

export function showChannelFailure(error: Error, provider: string, title: string, description: string) {
  toast(
    isChannelUnavailableError(error)
      ? {
          title: 'Not available yet',
          description: `${channelLabel(provider)} connection isn't available yet on this deployment.`,
        }
      : { variant: 'destructive', title, description },
  )
}
