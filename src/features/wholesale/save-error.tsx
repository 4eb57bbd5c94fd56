import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { refusalText } from '@/shared/wholesale/failure-toast'
import { Notice } from '@/ui/notice'

/** The failure of a dialog's save, shown inside it. */
export function SaveError({ error }: { error: unknown }) {
  return error ? (
    <Notice tone="danger">{refusalText(getErrorMessage(error, 'Could not save.'))}</Notice>
  ) : null
}
