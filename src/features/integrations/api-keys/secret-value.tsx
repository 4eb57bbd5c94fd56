/*
 * Shows a key or secret masked or in full, with buttons to switch and to copy. The parent owns
 * isShown: a click asks for the change through onShownChange, and the parent can also mask on a
 * timer.
 */
import { Check, Copy, Eye, EyeOff } from 'lucide-react'
import { IconButton } from '@/ui/icon-button'
import { useCopy } from '@/ui/use-copy'

/** How long a new key or secret stands unmasked. */
export const SHOWN_MS = 30_000

interface SecretValueProps {
  text: string
  isShown: boolean
  onShownChange: (isShown: boolean) => void
  labels?: { show: string; hide: string; copy: string }
}

export function SecretValue({
  text,
  isShown,
  onShownChange,
  labels = { show: 'Show', hide: 'Hide', copy: 'Copy' },
}: SecretValueProps) {
  // Copies the full text even while it is masked.
  const { copy, isCopied } = useCopy(text, {
    failure: ['Could not copy', 'Show the value and copy it by hand.'],
  })
  // Masked, a 40-character text shows its first 15 and last 4 characters, so 21 stay hidden. The
  // 20 bullets are fixed and don't tell the length.
  return (
    <div className="flex min-w-0 items-center gap-1">
      <code className="min-w-0 break-all text-xs">
        {isShown ? text : `${text.slice(0, 15)}${'•'.repeat(20)}${text.slice(-4)}`}
      </code>
      <IconButton
        size="sm"
        label={isShown ? labels.hide : labels.show}
        icon={isShown ? <EyeOff /> : <Eye />}
        onClick={() => onShownChange(!isShown)}
      />
      <IconButton
        size="sm"
        label={labels.copy}
        icon={isCopied ? <Check className="text-success-ink" /> : <Copy />}
        onClick={copy}
      />
    </div>
  )
}
