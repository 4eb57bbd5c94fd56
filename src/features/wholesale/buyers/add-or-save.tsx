import { Button } from '@/ui/button'

/** Ends a form that adds to the list above it, or edits one of its rows. */
export function AddOrSave({
  addLabel,
  isEditing,
  isBusy,
  isBlank,
  onCancel,
}: {
  addLabel: string
  isEditing: boolean
  isBusy: boolean
  isBlank: boolean
  onCancel: () => void
}) {
  return (
    <div className="flex gap-2">
      <Button type="submit" variant="primary" disabled={isBusy || isBlank}>
        {isEditing ? 'Save changes' : addLabel}
      </Button>
      {isEditing && (
        <Button disabled={isBusy} onClick={onCancel}>
          Cancel
        </Button>
      )}
    </div>
  )
}
