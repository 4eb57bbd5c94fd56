/*
 * Renders a scanner button, with optional text, whose look follows the caller's `isOn`; a click
 * only calls `onToggle`.
 */
import { ScanBarcode } from 'lucide-react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'

export interface ScannerToggleProps {
  isOn: boolean
  onToggle: () => void
  onLabel: string
  offLabel: string
  /** Shows a label beside the icon on wide screens. */
  hasText?: boolean
}

export function ScannerToggle({ isOn, onToggle, onLabel, offLabel, hasText = false }: ScannerToggleProps) {
  // Serves as both tooltip and accessible name, because the text inside may be absent or hidden on
  // small screens, and says only "Scan" or "Scanning".
  const label = isOn ? onLabel : offLabel
  return (
    <Button
      title={label}
      aria-label={label}
      aria-pressed={isOn}
      icon={<ScanBarcode className={cn(isOn && 'motion-safe:animate-pulse')} />}
      onClick={onToggle}
      className="tap px-2.5 aria-pressed:border-success aria-pressed:bg-success-surface aria-pressed:text-success-ink"
    >
      {hasText && <span className="max-sm:hidden">{isOn ? 'Scanning' : 'Scan'}</span>}
    </Button>
  )
}
