import { StatusBadge, type Tone } from '@/ui/badge'

interface StatusSwitchProps {
  status: string
  tone: Tone
  /** Whose status it is, for screen readers. */
  of: string
  disabled?: boolean
  onSwitch: () => void
}

/** A status badge that switches a customer or a gift card on and off. */
export function StatusSwitch({ status, tone, of, disabled, onSwitch }: StatusSwitchProps) {
  return (
    <button
      type="button"
      aria-label={`${status}: switch the status of ${of}`}
      disabled={disabled}
      onClick={onSwitch}
      className="focus-ring tap inline-flex items-center rounded-md enabled:hover:underline disabled:cursor-not-allowed"
    >
      <StatusBadge tone={tone}>{status}</StatusBadge>
    </button>
  )
}
