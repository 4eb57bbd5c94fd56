import { useRef } from 'react'
import { Dialog, type DialogProps, hasUnsavedPart } from '@/ui/dialog'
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
  const layer = useRef<HTMLDivElement>(null)
  const close = async () => {
    if (!(unsaved || hasUnsavedPart(layer.current)) || (await confirmDiscard())) onClose()
  }
  return (
    <MarksRequired value>
      <Dialog guarded={unsaved} {...dialog} ref={layer} onClose={() => void close()} />
      {question}
    </MarksRequired>
  )
}
