import { useId } from 'react'
import { ToggleSwitch } from '@/ui/toggle-switch'

export interface OnlineSwitchProps {
  checked: boolean
  onChange: (checked: boolean) => void
}

export function OnlineSwitch({ checked, onChange }: OnlineSwitchProps) {
  const id = useId()
  return (
    <div className="flex items-center justify-between gap-4">
      <div className="min-w-0">
        <p id={id} className="font-medium text-ink text-sm">
          Enable online
        </p>
        <p id={`${id}-hint`} className="text-ink-faint text-xs">
          Publish this product to your online storefront. On by default.
        </p>
      </div>
      <ToggleSwitch
        aria-labelledby={id}
        aria-describedby={`${id}-hint`}
        checked={checked}
        onCheckedChange={onChange}
      />
    </div>
  )
}
