import { normalizeBackendError } from '@/foundation/backend-errors'
import { toast } from '@/ui/toast'

export const tellFailure = (title: string, description: string) =>
  toast({ title, description, variant: 'destructive' })

/** The backend's refusals are plain records, not errors. */
export const failureText = (error: unknown, fallback: string) =>
  normalizeBackendError(error).message || fallback
