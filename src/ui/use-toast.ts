/*
 * Gives every caller the same object, so its identity stays stable between renders.
 */
import { toast } from '@/ui/toast'

const TOAST = { toast }

export function useToast() {
  return TOAST
}
