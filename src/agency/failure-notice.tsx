import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { Notice } from '@/ui/notice'

/** A write's failure where it happened, in the backend's words. Renders nothing without one. */
export function FailureNotice({ error, fallback }: { error: unknown; fallback: string }) {
  return error ? <Notice tone="danger">{getErrorMessage(error, fallback)}</Notice> : null
}
