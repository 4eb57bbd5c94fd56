import { explainBackendError } from '@/foundation/backend-errors'

export const reasonOf = (error: unknown) => explainBackendError(error).description
