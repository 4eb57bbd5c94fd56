/*
 * Gives a sync status the tone of its badge; null gets undefined.
 */
import type { Tone } from '@/ui/badge'

const TONES: Record<string, Tone> = {
  success: 'success',
  partial: 'warning',
  failed: 'danger',
  in_progress: 'brand',
}

export const syncStatusTone = (status: string | null) => TONES[status ?? '']
