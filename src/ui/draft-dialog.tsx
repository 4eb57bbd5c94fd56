import { useRef } from 'react'
import type { ConfirmOptions } from '@/ui/confirm-dialog'
import { Dialog, type DialogProps, hasUnsavedPart } from '@/ui/dialog'
import { MarksRequired } from '@/ui/field'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'

export interface DraftDialogProps extends DialogProps {
  /** Closing would lose something: the cross and Escape ask first, and a slip beside the dialog does nothing. */
  unsaved: boolean
  /** Reloading would lose something: also where the owner keeps the text of a closed dialog. */
  lostByReload?: boolean
  /** Its text is on the way: it can't be changed any more, and closing the dialog doesn't stop that. */
  isSending?: boolean
}

const SENDING_QUESTION: ConfirmOptions = {
  title: 'Close before it has been saved?',
  message: 'It is on its way, and may be saved all the same. Look before you enter it again.',
  confirmLabel: 'Close',
  cancelLabel: 'Wait',
}

/** A dialog in which people write. Its own "Cancel" closes at once, since it says what it does. */
export function DraftDialog({
  unsaved,
  lostByReload = unsaved,
  isSending = false,
  onClose,
  children,
  ...dialog
}: DraftDialogProps) {
  useUnsavedChangesGuard(lostByReload)
  const { confirm, confirmDiscard, dialog: question } = useConfirmDialog()
  const layer = useRef<HTMLDivElement>(null)
  const close = async () => {
    const isSure = isSending
      ? await confirm(SENDING_QUESTION)
      : !(unsaved || hasUnsavedPart(layer.current)) || (await confirmDiscard())
    if (isSure) onClose()
  }
  return (
    <MarksRequired value>
      <Dialog guarded={unsaved} {...dialog} ref={layer} onClose={() => void close()}>
        {children !== undefined && (
          <div className="contents" inert={isSending}>
            {children}
          </div>
        )}
      </Dialog>
      {question}
    </MarksRequired>
  )
}
