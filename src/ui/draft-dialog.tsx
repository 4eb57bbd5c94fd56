import { Dialog, type DialogProps } from '@/ui/dialog'
import { MarksRequired } from '@/ui/field'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'

export interface DraftDialogProps extends DialogProps {
  /** Closing would lose something: the cross and Escape ask first, and a slip beside the dialog does nothing. */
  unsaved: boolean
  /** The save may lead to another site, as to sign in there. */
  saving?: boolean
}

/** A dialog in which people write. Its own "Cancel" closes at once, since it says what it does. */
export function DraftDialog({ unsaved, saving = false, onClose, ...dialog }: DraftDialogProps) {
  useUnsavedChangesGuard(unsaved && !saving)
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
