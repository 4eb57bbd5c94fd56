/*
 * Shows a failure as a toast in the destructive style.
 */
import { toast } from '@/ui/toast'

export const tellFailure = (title: string, description: string) =>
  toast({ title, description, variant: 'destructive' })
