import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { Notice } from '@/ui/notice'

/** The failure of a dialog's save, shown inside it. */
export function SaveError({ error }: { error: unknown }) {
  return error ? <Notice tone="danger">{getErrorMessage(error, 'Could not save.')}</Notice> : null
}
