/*
 * Condenses a channel preview into counts and outstanding settings, and decides which items can be
 * fixed by hand.
 */
import type { ChannelPreview, ChannelPreviewItem } from '@/services/integrations/sales-channels'

export interface ChannelReadiness {
  configIssues: { field?: string; message: string }[]
  ready: number
  rejected: number
  total: number
}

export function summarizeChannelReadiness(preview?: ChannelPreview | null): ChannelReadiness | null {
  if (!preview) return null
  // Keyed by field, or by message when there is no field, so one missing setting reported on 50
  // items is listed once, with the first message.
  const issues = new Map<string, ChannelReadiness['configIssues'][number]>()
  for (const { code, field, message } of preview.items.flatMap(({ errors }) => errors)) {
    if (code === 'config' && !issues.has(field || message)) issues.set(field || message, { field, message })
  }
  return { configIssues: [...issues.values()], ...preview.summary }
}

export const isFixableItem = ({ product_id, variant_id, errors }: ChannelPreviewItem) =>
  Boolean(product_id && variant_id) && errors.some(({ code }) => code === 'required')
