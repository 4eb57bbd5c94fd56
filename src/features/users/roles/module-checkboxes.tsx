import { Checkbox } from '@/ui/checkbox'
import { moduleGranted, PERMISSION_MODULES, toggleModule } from '../permission-modules'

interface ModuleCheckboxesProps {
  value: string[]
  onValueChange: (permissions: string[]) => void
  disabled?: boolean
}

export function ModuleCheckboxes({ value, onValueChange, disabled }: ModuleCheckboxesProps) {
  return (
    <div className="grid gap-x-6 gap-y-3 sm:grid-cols-2">
      {PERMISSION_MODULES.map((module) => (
        <Checkbox
          key={module.id}
          label={module.label}
          hint={module.description}
          disabled={disabled}
          checked={moduleGranted(value, module)}
          onCheckedChange={() => onValueChange(toggleModule(value, module))}
        />
      ))}
    </div>
  )
}
