/*
 * Draws one checkbox per permission module and hands the parent the list that results from a
 * click, keeping no state of its own.
 */
import { Checkbox } from '@/ui/checkbox'
import { moduleGranted, modulePartlyGranted, PERMISSION_MODULES, toggleModule } from '../permission-modules'

interface ModuleCheckboxesProps {
  value: string[]
  /**
   * Gets the whole new list, including permissions that belong to no module, and not just the
   * change.
   */
  onValueChange: (permissions: string[]) => void
  /** Of the standard role with this name. */
  standardPermissions?: string[]
  disabled?: boolean
}

export function ModuleCheckboxes({
  value,
  onValueChange,
  standardPermissions,
  disabled,
}: ModuleCheckboxesProps) {
  // The dash is explained only while at least one checkbox shows it.
  const hasParts = PERMISSION_MODULES.some((module) => modulePartlyGranted(value, module))
  return (
    <>
      <div className="grid gap-x-6 gap-y-3 sm:grid-cols-2">
        {PERMISSION_MODULES.map((module) => (
          <Checkbox
            key={module.id}
            label={module.label}
            hint={module.description}
            disabled={disabled}
            checked={moduleGranted(value, module)}
            indeterminate={modulePartlyGranted(value, module)}
            onCheckedChange={() => onValueChange(toggleModule(value, module, standardPermissions))}
          />
        ))}
      </div>
      {hasParts && (
        <p className="text-ink-soft text-sm">
          A dash means a part of the module, such as looking at it without changing anything.
        </p>
      )}
    </>
  )
}
