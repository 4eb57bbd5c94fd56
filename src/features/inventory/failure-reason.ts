/*
 * Reduces a caught error to the description that explainBackendError gives for it.
 */
import { explainBackendError } from '@/foundation/backend/backend-errors'

export const reasonOf = (error: unknown) => explainBackendError(error).description
