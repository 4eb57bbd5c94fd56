import { Dialog, type DialogProps } from '@/ui/dialog'
import { MarksRequired } from '@/ui/field'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'

export interface DraftDialogProps extends DialogProps {
  /** Closing would lose something: the cross and Escape ask first, and a slip beside the dialog does nothing. */
  unsaved: boolean
  /** Reloading would lose something: also where the owner keeps the text of a closed dialog. */
  lostByReload?: boolean
}

/** A dialog in which people write. Its own "Cancel" closes at once, since it says what it does. */
export function DraftDialog({ unsaved, lostByReload = unsaved, onClose, ...dialog }: DraftDialogProps) {
  useUnsavedChangesGuard(lostByReload)
  const { confirmDiscard, dialog: question } = useConfirmDialog()
  const close = async () => {
    if (!unsaved || (await confirmDiscard())) onClose()
  }
  return (
    <MarksRequired value>
      <Dialog guarded={unsaved} {...dialog} onClose={() => void close()} />
      {question}
    </MarksRequired>
  )
}
