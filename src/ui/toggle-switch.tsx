import { cn } from '@/ui/cn'
import { useFieldControl } from '@/ui/field'
import { Spinner } from '@/ui/spinner'

export interface ToggleSwitchProps {
  checked: boolean
  onCheckedChange: (checked: boolean) => void
  disabled?: boolean
  /** The change is pending: the switch keeps the focus, shows a spinner and ignores clicks. */
  busy?: boolean
  id?: string
  title?: string
  'aria-label'?: string
  'aria-labelledby'?: string
  'aria-describedby'?: string
  className?: string
}

/** Something that is on or off from the moment it is touched; what waits for "Save" is a `Checkbox`. */
export function ToggleSwitch({
  checked,
  onCheckedChange,
  disabled = false,
  busy = false,
  className,
  ...aria
}: ToggleSwitchProps) {
  const { id, 'aria-describedby': describedBy } = useFieldControl(aria)
  return (
    <button
      {...aria}
      id={id}
      aria-describedby={describedBy}
      type="button"
      role="switch"
      aria-checked={checked}
      disabled={disabled}
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      onClick={() => !busy && onCheckedChange(!checked)}
      className={cn(
        'focus-ring relative h-[24px] w-[44px] shrink-0 rounded-full transition-colors duration-150 after:absolute after:-inset-y-[10px] after:inset-x-0 disabled:cursor-not-allowed disabled:opacity-50',
        checked ? 'bg-brand-600' : 'bg-ink-faint/60',
        className,
      )}
    >
      <span
        aria-hidden="true"
        className={cn(
          'absolute top-[2px] left-[2px] grid size-[20px] place-items-center rounded-full bg-white text-brand-600 transition-transform duration-150',
          checked && 'translate-x-[20px]',
        )}
      >
        {busy && <Spinner className="size-[14px]" />}
      </span>
    </button>
  )
}
