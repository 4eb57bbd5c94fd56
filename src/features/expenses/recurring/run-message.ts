/*
 * Turns the counts of a processing run into one toast, with failures and waiting expenses listed
 * in its description.
 */
import { formatCount } from '@/foundation/text/plural'
import type { RecurringProcessingResult } from '@/services/expenses/recurring-expense-service'
import type { ToastRequest } from '@/ui/toast'

export const PROCESSING_FAILED = 'Failed to process recurring expenses. Please try again.'

export function runMessage({ processed, created, errors }: RecurringProcessingResult): ToastRequest {
  // What was neither created nor failed is waiting, which counts each error as one template.
  const waitingCount = processed - created - errors.length
  // A copy, so that the push below leaves the run's own errors unchanged.
  const remarks = [...errors]
  if (waitingCount > 0) {
    remarks.push(
      `${formatCount(waitingCount, 'recurring expense is', 'recurring expenses are')} waiting for approval in the calendar.`,
    )
  }
  const description = remarks.join(' ') || undefined
  if (created > 0) {
    const title = `Successfully created ${created} recurring expenses from ${processed} templates.`
    return { variant: errors.length > 0 ? 'warning' : 'success', title, description }
  }
  // Nothing was created here, so any error makes the whole run a failure.
  return errors.length > 0
    ? { variant: 'destructive', title: PROCESSING_FAILED, description }
    : { variant: 'info', title: 'No recurring expenses were due for processing.', description }
}
