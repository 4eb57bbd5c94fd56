/*
 * Offers the active rejection reasons in a select, with a text field for a reason of one's own.
 * The value belongs to the parent, and each change hands back the full choice.
 */
import { useQuery } from '@tanstack/react-query'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'
import { rejectionReasonsQuery } from '../onboarding/onboarding-service'
import { CUSTOM_REASON_VALUE, isTyped, type ReasonChoice } from './item-decisions'

interface ReasonPickerProps {
  value: ReasonChoice
  onValueChange: (value: ReasonChoice) => void
  multiline?: boolean
}

/** A preset or a typed reason. Without the presets, typing still works. */
export function ReasonPicker({ value, onValueChange, multiline }: ReasonPickerProps) {
  // Empty while loading or after a failure.
  const presets = useQuery(rejectionReasonsQuery).data?.filter(({ is_active }) => is_active) ?? []
  // Shared by the one-line and the multiline field, so both behave alike.
  const typed = {
    'aria-label': 'Custom reason',
    placeholder: 'Type a reason (required)',
    value: value.reasonCustom,
    onValueChange: (reasonCustom: string) => onValueChange({ ...value, reasonCustom }),
  }
  // Labels double as option values, so the set drops repeats that couldn't be told apart. The text
  // field also shows before anything is selected.
  return (
    <div className="flex flex-col gap-2">
      <Select
        aria-label="Reason"
        options={[
          { value: '', label: 'Select a reason…' },
          ...[...new Set(presets.map(({ label }) => label))].map((label) => ({ value: label, label })),
          { value: CUSTOM_REASON_VALUE, label: 'Custom reason…' },
        ]}
        value={value.reasonPreset}
        onValueChange={(reasonPreset) => onValueChange({ ...value, reasonPreset })}
      />
      {isTyped(value) && (multiline ? <Textarea rows={3} {...typed} /> : <Input {...typed} />)}
    </div>
  )
}
