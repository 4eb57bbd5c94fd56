import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError } from '@/foundation/backend/edge-functions'
import { toast } from '@/ui/toast'

export const tellFailure = (description: string, title = 'Error') =>
  toast({ title, description, variant: 'destructive' })

/** The backend's own words, whether a table or an edge function refused. */
export const reasonOf = (error: unknown, fallback: string) =>
  (error instanceof EdgeFunctionError && error.rawMessage) || getErrorMessage(error, fallback)

/** Tells of a failure in the same breath and leaves it to the caller. */
export async function toldOnFailure<Result>(work: Promise<Result>, description: string): Promise<Result> {
  try {
    return await work
  } catch (error) {
    tellFailure(description)
    throw error
  }
}
