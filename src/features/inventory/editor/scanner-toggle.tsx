/*
 * Renders an icon button without state of its own: the caller's `isOn` picks the label, sets
 * `aria-pressed`, which brings the pressed colours, and makes the icon pulse unless reduced motion
 * is preferred.
 */
import { ScanBarcode } from 'lucide-react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'

export interface ScannerToggleProps {
  isOn: boolean
  onToggle: () => void
  onLabel: string
  offLabel: string
}

export function ScannerToggle({ isOn, onToggle, onLabel, offLabel }: ScannerToggleProps) {
  return (
    <IconButton
      variant="secondary"
      label={isOn ? onLabel : offLabel}
      aria-pressed={isOn}
      icon={<ScanBarcode className={cn(isOn && 'motion-safe:animate-pulse')} />}
      onClick={onToggle}
      className="aria-pressed:border-success aria-pressed:bg-success-surface aria-pressed:text-success-ink"
    />
  )
}
