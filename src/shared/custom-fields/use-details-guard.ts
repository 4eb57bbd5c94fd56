import { useRef } from 'react'
import type { CustomFieldsPanelHandle } from '@/shared/custom-fields/custom-fields-panel'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

/** For a dialog whose additional details have their own button: asks before what was typed into them is lost. */
export function useDetailsGuard() {
  const details = useRef<CustomFieldsPanelHandle>(null)
  const { confirmDiscard, dialog } = useConfirmDialog()
  const leave = async (next: () => void) => {
    const isSure =
      !details.current?.isChanged() || (await confirmDiscard('Your changes to the additional details'))
    if (isSure) next()
  }
  return { details, leave, dialog }
}
