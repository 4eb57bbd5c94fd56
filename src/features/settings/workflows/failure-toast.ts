/*
 * Builds toast text for an error: a fixed title and a description read from it.
 */
import { getErrorMessage } from '@/foundation/backend/backend-errors'

export const failureToast = (title: string) => (error: unknown) => ({
  title,
  description: getErrorMessage(error, 'Please try again.'),
})
