import { toast } from '@/ui/toast'

/** Tells of a failure in the same breath and leaves it to the caller. */
export async function toldOnFailure<Result>(work: Promise<Result>, description: string): Promise<Result> {
  try {
    return await work
  } catch (error) {
    toast({ title: 'Error', description, variant: 'destructive' })
    throw error
  }
}
