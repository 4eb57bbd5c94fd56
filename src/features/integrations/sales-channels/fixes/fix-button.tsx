/*
 * Renders the button that hands a preview item to the caller's fix handler, or a dash when the
 * item is absent or not fixable.
 */
import type { ChannelPreviewItem } from '@/services/integrations/sales-channels'
import { Button } from '@/ui/button'
import { isFixableItem } from '../readiness'

interface FixButtonProps {
  item: ChannelPreviewItem | undefined
  onFix: (item: ChannelPreviewItem) => void
}

export function FixButton({ item, onFix }: FixButtonProps) {
  if (!item || !isFixableItem(item)) return '—'
  return (
    <Button size="sm" title="Fix this product's missing fields" onClick={() => onFix(item)}>
      Fix
    </Button>
  )
}
