import type { ReactNode, RefObject } from 'react'
import type { FieldValues } from 'react-hook-form'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import type { DialogProps } from '@/ui/dialog'
import { DraftDialog } from '@/ui/draft-dialog'
import { toastError } from '@/ui/toast'
import { useScannerEnter } from '@/ui/use-scanner-enter'
import { countErrors, FormAlert } from './form-alert'
import type { TakeCode } from './stock/use-scanner-switch'
import { BeforeSaveContext, ClosingContext, type PendingWork } from './use-before-save'

export interface EditorDialogProps<Input extends FieldValues, Output>
  extends Pick<DialogProps, 'size' | 'title' | 'onClose' | 'children'> {
  form: ZodForm<Input, Output>
  pendingWork: PendingWork
  closing: AbortController
  /** The save has begun, so the dialog can't be closed. */
  submitting: boolean
  submitLabel: string
  pendingLabel: string
  /** Opens what hides the invalid fields. */
  onShowErrors: () => void
  /** Another button, before the submit button. */
  extraButton?: ReactNode
  /** Takes what is scanned into the name, while there is a field for codes. */
  codeTaker?: RefObject<TakeCode | null>
}

/** The frame of both product editors. */
export function EditorDialog<Input extends FieldValues, Output>({
  form,
  pendingWork,
  closing,
  submitting,
  submitLabel,
  pendingLabel,
  onShowErrors,
  extraButton,
  codeTaker,
  onClose,
  children,
  ...dialog
}: EditorDialogProps<Input, Output>) {
  const { isDirty, errors } = form.formState
  const isUnsaved = isDirty || form.isSubmitting
  const onKeyDown = useScannerEnter({
    onStrayCode: (code) => {
      if (!codeTaker?.current?.(code))
        toastError(
          `${code} was scanned into the name`,
          'Click into the field that it belongs in, and scan it again.',
        )
    },
  })
  const close = () => {
    closing.abort()
    onClose()
  }
  return (
    <DraftDialog
      {...dialog}
      ignoresEscape
      // While it is being saved, nothing closes it.
      unsaved={isDirty && !submitting}
      lostByReload={isDirty}
      guarded={isUnsaved}
      onClose={() => !submitting && close()}
      onSubmit={form.submit}
      footer={
        <>
          <FormAlert count={countErrors(errors)} onShow={onShowErrors} />
          <Button disabled={submitting} onClick={close}>
            Cancel
          </Button>
          {extraButton}
          <Button type="submit" variant="primary" busy={form.isSubmitting}>
            {form.isSubmitting ? pendingLabel : submitLabel}
          </Button>
        </>
      }
    >
      <BeforeSaveContext value={pendingWork}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it listens to what is typed into the fields. */}
        <div className="flex flex-col gap-5" inert={form.isSending} onKeyDown={onKeyDown}>
          <ClosingContext value={closing.signal}>{children}</ClosingContext>
        </div>
      </BeforeSaveContext>
    </DraftDialog>
  )
}
