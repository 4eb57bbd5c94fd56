import type { FieldValues } from 'react-hook-form'
import { keepEnter, keepHeldEnter } from '@/shared/forms/keep-enter'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { Button, type ButtonProps } from '@/ui/button'
import { cn } from '@/ui/cn'
import type { DialogProps } from '@/ui/dialog'
import { DraftDialog } from '@/ui/draft-dialog'
import { useLeaveGuard } from '@/ui/use-leave-guard'

export interface FormDialogProps<Input extends FieldValues, Output>
  extends Omit<DialogProps, 'open' | 'onSubmit' | 'footer'> {
  form: ZodForm<Input, Output>
  submitLabel: string
  /** Replaces `submitLabel` during the save: "Saving...". */
  pendingLabel?: string
  submitVariant?: ButtonProps['variant']
  submitDisabled?: boolean
  cancelLabel?: string
  /** Enter in a field doesn't send the form: for what bills or mails somebody before its last field is filled in. */
  sentByButton?: boolean
}

/** A dialog around a `useZodForm`. Mount its owner only while it is open, so that each opening starts afresh. */
export function FormDialog<Input extends FieldValues, Output>({
  form,
  submitLabel,
  pendingLabel = submitLabel,
  submitVariant = 'primary',
  submitDisabled = false,
  cancelLabel = 'Cancel',
  sentByButton = false,
  bodyClassName,
  children,
  ...dialog
}: FormDialogProps<Input, Output>) {
  const { isSubmitting } = form
  // Also where `guarded` lets a click beside the dialog close it, because the form keeps its text.
  useLeaveGuard(form.formState.isDirty)
  return (
    <DraftDialog
      // An owner that says itself when the dialog is guarded keeps the text of a closed one.
      unsaved={dialog.guarded === undefined && form.formState.isDirty}
      isSending={form.isSending}
      // The save may lead to another site, as to sign in there.
      lostByReload={form.formState.isDirty && !isSubmitting}
      guarded={form.formState.isDirty || isSubmitting}
      {...dialog}
      onSubmit={(event) => !submitDisabled && form.submit(event)}
      bodyClassName={cn('flex flex-col gap-4', bodyClassName)}
      footer={
        <>
          <Button disabled={isSubmitting} onClick={dialog.onClose}>
            {cancelLabel}
          </Button>
          <Button type="submit" variant={submitVariant} busy={isSubmitting} disabled={submitDisabled}>
            {isSubmitting ? pendingLabel : submitLabel}
          </Button>
        </>
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it listens to what is typed into the fields. */}
      <div className="contents" onKeyDown={sentByButton ? keepEnter : keepHeldEnter}>
        {children}
      </div>
    </DraftDialog>
  )
}
