/*
 * Draws a checkbox for each scope in the catalog and reports changes as a whole new list. It holds
 * no state: a box changes only once the parent passes the new list back as value.
 */
import { describeGrant } from '@/services/connect/protocol'
import { CONNECT_SCOPE_CATALOG } from '@/services/connect/scope-catalog'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { useFieldLabelId } from '@/ui/field'

interface ScopeChecklistProps {
  value: string[]
  onValueChange: (value: string[]) => void
  /** Whether the application can name an address for webhooks. */
  hasWebhooks?: boolean
}

/** Every scope that an application may ask for, for a `ControlField`. */
export function ScopeChecklist({ value, onValueChange, hasWebhooks }: ScopeChecklistProps) {
  // A ticked scope goes to the end, so the list follows the order of ticking, not that of the
  // catalog. A value that the catalog lacks gets no box but stays in the list.
  return (
    <fieldset aria-labelledby={useFieldLabelId()} className="grid gap-2 sm:grid-cols-2">
      {CONNECT_SCOPE_CATALOG.map((scope) => (
        <Checkbox
          key={scope.value}
          label={scope.label}
          hint={describeGrant(scope.value, scope.description, hasWebhooks)}
          className={cn(
            'rounded-lg border p-2.5',
            value.includes(scope.value) ? 'border-brand-200 bg-brand-50/50' : 'border-line',
          )}
          checked={value.includes(scope.value)}
          onCheckedChange={(checked) =>
            onValueChange(checked ? [...value, scope.value] : value.filter((one) => one !== scope.value))
          }
        />
      ))}
    </fieldset>
  )
}
