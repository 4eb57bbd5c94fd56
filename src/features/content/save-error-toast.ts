import { PostgrestError } from '@supabase/postgrest-js'
import type { ToastRequest } from '@/ui/toast'

/** A taken slug is named, since trying again wouldn't help. */
export const saveErrorToast =
  (noun: string) =>
  (error: Error): ToastRequest => ({
    title: `Failed to save ${noun}. Please try again.`,
    description:
      error instanceof PostgrestError && error.message.includes('_slug_key')
        ? `Another ${noun} already has this slug.`
        : undefined,
  })
