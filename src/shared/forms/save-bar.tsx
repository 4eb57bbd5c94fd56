import { Button } from '@/ui/button'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'

export interface SaveBarProps {
  /** Of `useZodForm`. */
  form: { formState: { isDirty: boolean }; isSubmitting: boolean; discard: () => void }
  /** The id of the `<form>`, where the bar stands outside of it. */
  formId?: string
  /** For a page that is no `<form>`. */
  onSave?: () => void
  label?: string
  /** What is still missing for a save, if anything is. */
  missing?: string | false
  /** For a page that does more than forget what was typed. */
  onReset?: () => void
}

/**
 * Saves a page of settings. Put it last in the page's outermost box, whose bottom edge it then never leaves: it stays
 * in view. What isn't saved can't be left unasked.
 */
export function SaveBar({
  form,
  formId,
  onSave,
  label = 'Save Changes',
  missing = false,
  onReset = form.discard,
}: SaveBarProps) {
  const { isDirty } = form.formState
  useUnsavedChangesGuard(isDirty)
  useLeaveGuard(isDirty)
  return (
    <div
      data-save-bar
      // The buttons are on the left: the assistant's launcher floats on the right.
      className="sticky bottom-0 z-10 flex items-center gap-2 rounded-xl border border-line bg-surface p-3 shadow-pop print:hidden [fieldset:disabled_&]:hidden"
    >
      <Button
        type={onSave ? 'button' : 'submit'}
        form={formId}
        onClick={onSave}
        variant="primary"
        disabled={!isDirty || missing !== false}
        busy={form.isSubmitting}
      >
        {form.isSubmitting ? 'Saving...' : label}
      </Button>
      <Button disabled={!isDirty || form.isSubmitting} onClick={onReset}>
        Reset
      </Button>
      <p role="status" className="ml-1 font-medium text-sm text-warning-ink">
        {isDirty && (missing || 'Not saved')}
      </p>
    </div>
  )
}
